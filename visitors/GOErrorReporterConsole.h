#pragma once

#include "model/document/errors/GOErrorReporter.h"

// One line on standard output for each message, at once.
class GOErrorReporterConsole : public GOErrorReporter {
  public:
    void Report(const GString& message) override;
};
