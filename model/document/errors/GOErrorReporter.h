#pragma once

#include <memory>

class GString;

// Where the object model's survivable failures are told. A program installs one before it opens a document.
class GOErrorReporter {
  public:
    virtual ~GOErrorReporter() = default;

    virtual void Report(const GString& message) = 0;

    // Null when none is installed: then nothing is told.
    static GOErrorReporter* Get();
    static void Set(std::unique_ptr<GOErrorReporter> reporter);
};
