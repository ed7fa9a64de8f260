#pragma once

#include <cstdint>

#include "foundation/messages/GException.h"

// The texts stand in GAException.cpp.
enum GAErrorCode : int32_t {
    kGAErrorWrongObjectType = 1000000,
    kGAErrorDirectObjectHasNoID = 1000101,
    kGAErrorNoDocument = 1000102,
    kGAErrorHasContainer = 1000103,
    kGAErrorReadOnlyDocument = 1000104,
    kGAErrorNoOffsetOfDirectObject = 1000106,
    kGAErrorNoOffsetOfNewObject = 1000107,
    kGAErrorNoXRef = 1000108,
    kGAErrorXRefEntry = 1000109,
    kGAErrorParser = 1000110,
    kGAErrorAppendToReadOnlyFile = 1000111,
    kGAErrorTargetNotWritable = 1000112,
    kGAErrorNoTrailer = 1000113,
    kGAErrorCorruptXRef = 1000114,
    kGAErrorNoVersion = 1000115,
    kGAErrorExternalFile = 1000116,
    kGAErrorURLFile = 1000117,
    kGAErrorEmbeddedFile = 1000118,
    kGAErrorSecurityHandler = 1000119,
    kGAErrorNoHeader = 1000120,
    kGAErrorEncryptionVersion = 1000121,
    kGAErrorEncryptionRevision = 1000122,
    kGAErrorPassword = 1000123,
    kGAErrorEncryptDict = 1000124,
    kGAErrorNoRightToChangePassword = 1000126,
    kGAErrorCannotOpenDocument = 1000127,
    kGAErrorStreamLength = 1001025,
    // Contexts of a parser error. The arguments are number, generation and offset, or the offset alone.
    kGAContextInvalidObject = 1000300,
    kGAContextInvalidTrailer = 1000301,
};

// The failures of PDF objects and files.
class GAException : public GException {
  public:
    explicit GAException(int32_t code) : GException(code) {}
};

class GASimpleException : public GAException {
  public:
    explicit GASimpleException(int32_t code) : GAException(code) {}
};

class GAExWrongObjectType : public GAException {
  public:
    GAExWrongObjectType() : GAException(kGAErrorWrongObjectType) {}
};

class GAExLowLevel : public GAException {
  public:
    explicit GAExLowLevel(int32_t code) : GAException(code) {}
};

// Thrown by the objects that belong to a file.
class GAExLowLevelNative : public GAExLowLevel {
  public:
    explicit GAExLowLevelNative(int32_t code) : GAExLowLevel(code) {}
};

// The texts of the codes above, without those of filters and parser.
void GARegisterObjectLayerMessages();

// Sorts a caught exception by kind.
class GAExceptionHandler {
  public:
    virtual ~GAExceptionHandler() = default;

    // Call it inside a catch block. What isn't a GAException comes out of it again.
    virtual void HandleException();
    virtual void OnException(GAException& exception) = 0;
    virtual void OnWrongObjectType(GAExWrongObjectType& exception) = 0;
    virtual void OnLowLevelException(GAExLowLevel& exception) = 0;
    virtual void OnSimpleException(GASimpleException& exception) = 0;

    // The message tables of the whole layer, parser and filters included.
    static void RegisterMessages();
};
