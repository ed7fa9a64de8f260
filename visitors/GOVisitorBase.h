#pragma once

#include "model/content/processing/GOProcessingStrategyDefault.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "report/logging/GrDefaultLogging.h"
#include "visitors/GOVDefault.h"

class GrParamDict;

// The logging of a visitor: a check without a number, unless the visitor says otherwise.
class GOVisitorDefaultLogging : public GrDefaultLogging {
  public:
    // The settings of every visitor. The ids up to kLastReservedSetting are kept for this class.
    enum Setting : int32_t {
        kWarningLevelSetting = 100000,
        kFailureWarningLevelSetting,
        kAllowSignOffSetting,
        kLastReservedSetting = 100008,
    };

    int32_t GetActionID() const override { return 0; }
    int32_t GetRecordType() const override { return GrRecordType::kCheck; }

    virtual void WriteSettings(GrParamDict& settings) const;
    // What is missing, or is no level, stays as it is.
    virtual void ReadSettings(const GrParamDict& settings);
};

// What checking visitors meet belongs into a report, not onto the console: they pass over objects that fail, and log
// the failures in the current database, if there is one.
class GOVisitorExHandler : public GODefaultExHandler, public GOVisitorDefaultLogging {
  public:
    GOVisitorExHandler();

    // Never throws. With the failure level "Ignore" it is silent.
    void Report(GException& exception) override;

    int32_t GetRecordType() const override { return GrRecordType::kFailure; }
    // That of the visitor in which things fail.
    int32_t GetActionID() const override { return actionID_; }
    void SetActionID(int32_t id) { actionID_ = id; }

  private:
    int32_t actionID_ = 0;
};

// The base of visitors that look at many objects: it has a strategy, which wants nothing until it is told what, logs
// what it is told to, and goes on after failures.
class GOVisitorBase : public GOVDefault, public GOVisitorDefaultLogging {
  public:
    GOProcessingStrategyDefault& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override {
        handler_.SetActionID(GetActionID());
        return handler_;
    }
    GrDefaultLogging& GetFailureLogging() { return handler_; }

  private:
    GOProcessingStrategyDefault strategy_;
    GOVisitorExHandler handler_;
};
