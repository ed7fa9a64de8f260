#include "report/records/GrRecordType.h"

#include <algorithm>
#include <iterator>

#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrStoredForm.h"

static constexpr const char* kTypeNames[] = {"None",
                                             "Custom",
                                             "Fix",
                                             "Check",
                                             "FontInfo",
                                             "ColorInfo",
                                             "InkInfo",
                                             "ImageInfo",
                                             "OPIInfo",
                                             "ColourRetouchInfo",
                                             "GeneralDocInfo",
                                             "EngineFlavorInfo",
                                             "PageBoxInfo",
                                             "OutputIntentInfo",
                                             "Failure",
                                             "AnticipatedFailure",
                                             "SignOff",
                                             "ColorPageRanges"};
static constexpr const char* kLevelNames[] = {"Unknown", "Ignore", "Caution", "Enforce", "Default"};

GBuffer GrRecordType::Name(int32_t code) {
    return GBuffer::Borrow(kTypeNames[code >= 0 && code < std::ssize(kTypeNames) ? code : kNone]);
}

GrRecordType::Code GrRecordType::FromName(const GBuffer& name) {
    return Code(std::max(GrFindName(kTypeNames, name), 0));
}

GrWarningLevel::GrWarningLevel(const GAObject& stored)
    : GrWarningLevel(stored.GetType() == GAType::Name ? GrFindName(kLevelNames, stored.ToName().GetName()) : kUnknown) {
}

GAObject GrWarningLevel::WriteToPDF(const GADoc& target) const {
    return GAName(target, GNameKey(kLevelNames[code_]), GAStorage::Direct);
}

GrAllowSignOff::GrAllowSignOff(const GAObject& stored) : flag_(GAAsBool(stored, false)) {}

GAObject GrAllowSignOff::WriteToPDF(const GADoc& target) const {
    return GABool(target, flag_, GAStorage::Direct);
}
