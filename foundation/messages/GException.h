#pragma once

#include <cstdint>
#include <memory>
#include <new>

class GLocalizedString;
class GString;

// The foundation's codes that others raise too. Each has a text in the message tables.
enum GFoundationError : int32_t {
    kErrorGeneral = 2450,
    kErrorOutOfMemory = 2451,
    kErrorInvalidData = 2452,  // data to decode
    kErrorUnexpectedEnd = 2453,
    kErrorFileRead = 2454,
    kErrorZLib = 2455,
    kErrorJPEG = 2456,
    kErrorPredictorTag = 2457,
    kErrorTIFF = 2458,
    kErrorAborted = 2459,
    kErrorFileOpen = 2460,
    kErrorJPX = 2461,
    kErrorInvalidDataToEncode = 2462,
    kErrorAESKeyLength = 2463,
    kErrorFileWrite = 2464,
    kErrorMutexLock = 40202,
    kErrorMutexUnlock = 40203,
    kErrorMutexCreate = 40204,
};

// Base of all failures: a code, whose text stands in the message tables, and what the thread was doing, taken from its
// innermost GExceptionContext when the exception is made.
class GException {
  public:
    explicit GException(int32_t code);
    GException(const GException&) = default;
    GException& operator=(const GException&) = default;
    virtual ~GException();

    int32_t GetCode() const { return code_; }
    // The text of the code; GetFullMessage puts the context and ": " before it.
    virtual GLocalizedString GetMessage() const;
    virtual GLocalizedString GetFullMessage() const;
    // Both in the current language.
    GString GetMessageText() const;
    GString GetFullMessageText() const;

  private:
    int32_t code_;
    std::shared_ptr<const GLocalizedString> context_;  // null without one
};

// A failure whose code says everything.
class GSimpleException : public GException {
  public:
    using GException::GException;
};

// A failure with a text of its own.
class GCustomException : public GException {
  public:
    explicit GCustomException(int32_t code) : GException(code) {}
    GCustomException(int32_t code, const GString& text);
    GLocalizedString GetMessage() const override;

  private:
    std::shared_ptr<const GString> text_;
};

class GMemoryException : public GException, public std::bad_alloc {
  public:
    GMemoryException() : GException(kErrorOutOfMemory) {}
};

// The user cancelled the job. Those who report failures and go on let this one pass.
class GAbortException : public GException {
  public:
    GAbortException() : GException(kErrorAborted) {}
};
