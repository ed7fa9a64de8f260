#include "pdf/objects/values/GALenientReading.h"

#include "foundation/containers/GArray.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAValues.h"

static bool IsOfType(const GAObject& value, GAType type) {
    return value.IsSet() && value.GetType() == type;
}

bool GAIsName(const GAObject& value, const char* name) {
    return IsOfType(value, GAType::Name) && value.ToName().EqualsText(name);
}
GADict GAAsDict(const GAObject& value) {
    return IsOfType(value, GAType::Dict) ? value.ToDict() : GADict();
}
GADict GAFindDict(const GADict& dict, const GNameKey& key) {
    return dict.IsSet() ? GAAsDict(dict.Get(key)) : GADict();
}

GADict GAFindDict(const GADict& dict, const char* key) {
    return GAFindDict(dict, GNameKey(key));
}

bool GAAsBool(const GAObject& value, bool otherwise) {
    return IsOfType(value, GAType::Bool) ? value.ToBool().Get() : otherwise;
}
int32_t GAAsInt(const GAObject& value, int32_t otherwise) {
    return IsOfType(value, GAType::Number) ? value.ToNumber().GetInt() : otherwise;
}
double GAAsReal(const GAObject& value, double otherwise) {
    return IsOfType(value, GAType::Number) ? value.ToNumber().GetReal() : otherwise;
}

GADict GAGetDictOf(const GAObject& value) {
    return value.GetType() == GAType::Stream ? value.ToStream().GetDict() : value.ToDict();
}

GAArray GAMakeNumbers(const GADoc& doc, const GArray<double>& numbers) {
    const GAArray array(doc, GAStorage::Direct);
    for (double number : numbers) array.Append(GANumber(doc, number, GAStorage::Direct));
    return array;
}
