#include "visitors/GOVisitorBase.h"

#include "report/logging/GrParamDict.h"
#include "report/store/GrReportDatabase.h"

void GOVisitorDefaultLogging::WriteSettings(GrParamDict& settings) const {
    settings.PutInt(kWarningLevelSetting, GetWarningLevel());
    settings.PutInt(kFailureWarningLevelSetting, GetFailureWarningLevel());
    settings.PutBool(kAllowSignOffSetting, GetAllowSignOff());
}

static bool ReadLevel(const GrParamDict& settings, int32_t id, int32_t& level) {
    return settings.GetInt(id, level) && GrWarningLevel(level).GetCode() == level;
}

void GOVisitorDefaultLogging::ReadSettings(const GrParamDict& settings) {
    if (int32_t level = 0; ReadLevel(settings, kWarningLevelSetting, level)) SetWarningLevel(level);
    if (int32_t level = 0; ReadLevel(settings, kFailureWarningLevelSetting, level)) SetFailureWarningLevel(level);
    if (bool allow = false; settings.GetBool(kAllowSignOffSetting, allow)) SetAllowSignOff(allow);
}

GOVisitorExHandler::GOVisitorExHandler() {
    SetWarningLevel(GrWarningLevel::kEnforce);
    SetFailureWarningLevel(GrWarningLevel::kEnforce);
}

void GOVisitorExHandler::Report(GException& exception) {
    GrReportDatabase* database = GrReportDatabase::Current();
    if (!database || GetFailureWarningLevel() == GrWarningLevel::kIgnore) return;
    try {
        database->LogFailure(*this, exception);
    } catch (...) {
        // There is nobody left to tell.
    }
}
