#pragma once

#include "model/content/processing/GOProcessingStrategyDefault.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "visitors/GOVDefault.h"

// What checking visitors meet belongs into a report, not onto the console: they pass over objects that fail.
class GOVisitorExHandler : public GODefaultExHandler {
  public:
    void Report(GException&) override {}
};

// The base of visitors that look at many objects: it has a strategy, which wants nothing until it is told what, and
// goes on after failures.
class GOVisitorBase : public GOVDefault {
  public:
    GOProcessingStrategyDefault& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }

  private:
    GOProcessingStrategyDefault strategy_;
    GOVisitorExHandler handler_;
};
