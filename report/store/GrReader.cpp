#include "report/store/GrReader.h"

#include "pdf/objects/values/GAValues.h"
#include "report/records/GrObjectID.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrReportItemString.h"
#include "report/values/GrCompoundValues.h"
#include "report/values/GrResourceValues.h"
#include "report/values/GrSimpleValues.h"
#include "report/values/GrValueFileInfo.h"
#include "report/values/GrValueGroup.h"

const GrReader& GrReader::Instance() {
    static constexpr GrReader reader;
    return reader;
}

static std::unique_ptr<GrValue> CreateDictionaryValue(GrValueType type) {
    switch (type) {
        case kGrValueStringID:
            return std::make_unique<GrValueStringID>(0);
        case kGrValueRect:
            return std::make_unique<GrValueRect>();
        case kGrValueComparator:
            return std::make_unique<GrValueComparator>(GrValueComparator::kLess);
        case kGrValueTable:
            return std::make_unique<GrValueTable>();
        case kGrValueSize:
            return std::make_unique<GrValueSize>();
        case kGrValueColorSpace:
            return std::make_unique<GrValueColorSpace>();
        case kGrValueObjectInfo:
            return std::make_unique<GrValueObjectInfo>();
        case kGrValueFileInfo:
            return std::make_unique<GrValueFileInfo>();
        case kGrValueWithUnit:
            return std::make_unique<GrValueWithUnit>();
        case kGrValueReportItemString:
            return std::make_unique<GrValueReportItemString>();
        case kGrValueViewingMode:
            return std::make_unique<GrValueViewingMode>();
        case kGrValueInkCoverage:
            return std::make_unique<GrValueInkCoverage>();
        default:
            return std::make_unique<GrValueEmpty>();
    }
}

static std::unique_ptr<GrValue> CreateValue(const GAObject& stored) {
    switch (stored.IsSet() ? stored.GetType() : GAType::Null) {
        case GAType::Bool:
            return std::make_unique<GrValueBool>(false);
        case GAType::Number:
            return std::make_unique<GrValueNumber>(0);
        case GAType::Name:
            return std::make_unique<GrValueBuffer>(GBuffer());
        case GAType::String:
            return std::make_unique<GrValueString>(GString());
        default:
            return CreateDictionaryValue(GrValueTypeFromName(GrGetTypeName(stored)));
    }
}

// A value during which the budget ran out is incomplete, and is dropped as a whole.
std::unique_ptr<GrValue> GrReadValue(const GAObject& stored) {
    if (const GrReadStep step(stored); step) {
        std::unique_ptr<GrValue> value = CreateValue(stored);
        value->ReadFromPDF(stored);
        if (step) return value;
    }
    return std::make_unique<GrValueEmpty>();
}

static std::unique_ptr<GrValueGroup> CreateGroup(GrValueGroupType::Code type) {
    switch (type) {
        case GrValueGroupType::kAll:
            return std::make_unique<GrGroupAll>();
        case GrValueGroupType::kInstances:
            return std::make_unique<GrGroupInstances>();
        case GrValueGroupType::kOne:
            return std::make_unique<GrGroupOne>();
        case GrValueGroupType::kRange:
            return std::make_unique<GrGroupRange>();
        default:
            return std::make_unique<GrGroupEmpty>();
    }
}

std::unique_ptr<GrValueGroup> GrReadValueGroup(const GAObject& stored) {
    if (const GrReadStep step(stored); step) {
        std::unique_ptr<GrValueGroup> group = CreateGroup(GrValueGroupType::FromName(GrGetTypeName(stored)));
        group->ReadFromPDF(stored);
        if (step) return group;
    }
    return std::make_unique<GrGroupEmpty>();
}
