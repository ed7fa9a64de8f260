#pragma once

#include <cstdint>

#include "foundation/messages/GException.h"

// The failures of PDF objects and files. The codes and their texts stand in GAException.cpp.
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
    GAExWrongObjectType() : GAException(1000000) {}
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
