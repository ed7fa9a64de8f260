#pragma once

#include <string>
#include <unordered_set>

#include "model/document/errors/GOErrorReporter.h"

// One line on standard output for each message, at once and only once: a page may use one damaged shading thousands of
// times, and a host that reads the lines when the program has ended would find it waiting at a full pipe.
class GOErrorReporterConsole : public GOErrorReporter {
  public:
    void Report(const GString& message) override;

  private:
    std::unordered_set<std::string> printed_;
};
