#include "report/values/GrValue.h"

#include <algorithm>

#include "report/store/GrReadStep.h"
#include "report/store/GrStoredForm.h"

static constexpr const char* kTypeNames[] = {
    "Empty", "Number",     "String",  "StringID", "Bool",     "Buffer",           "Rect",        "Comparator", "Table",
    "Size",  "ColorSpace", "ObjInfo", "FileInfo", "WithUnit", "ReportItemString", "ViewingMode", "InkCoverage"};

const char* GrValueTypeName(GrValueType type) {
    return kTypeNames[type];
}

GrValueType GrValueTypeFromName(const GBuffer& name) {
    return GrValueType(std::max(GrFindName(kTypeNames, name), 0));
}

bool GrValueKey::operator()(const GrValue* a, const GrValue* b) const {
    if (a->Equals(*b)) return true;
    GrReadStep::SpendCollision();
    return false;
}
