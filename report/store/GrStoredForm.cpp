#include "report/store/GrStoredForm.h"

#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"

GADict GrCreateTypedDict(const GADoc& doc, const char* type, GAStorage storage) {
    const GADict dict(doc, storage);
    GrPutName(dict, "Type", type);
    return dict;
}

GAArray GrCreateRect(const GADoc& doc, const GRect& rect) {
    const GAArray array(doc, GAStorage::Direct);
    array.SetRect(rect);
    return array;
}

void GrPutNumber(const GADict& dict, const char* key, double number) {
    dict.Put(GNameKey(key), GANumber(dict.GetDoc(), number, GAStorage::Direct));
}

void GrPutBool(const GADict& dict, const char* key, bool flag) {
    dict.Put(GNameKey(key), GABool(dict.GetDoc(), flag, GAStorage::Direct));
}

void GrPutName(const GADict& dict, const char* key, const char* name) {
    dict.Put(GNameKey(key), GAName(dict.GetDoc(), GNameKey(name), GAStorage::Direct));
}

void GrPutText(const GADict& dict, const char* key, const GString& text) {
    dict.Put(GNameKey(key), GAString(dict.GetDoc(), text, GAStorage::Direct));
}

void GrPutRect(const GADict& dict, const char* key, const GRect& rect) {
    dict.Put(GNameKey(key), GrCreateRect(dict.GetDoc(), rect));
}

const GBuffer& GrGetTypeName(const GAObject& stored) {
    GNameKey name;
    if (stored.IsSet() && stored.GetType() == GAType::Dict) {
        const GAObject type = stored.ToDict().Get(GNameKey("Type"));
        if (type.GetType() == GAType::Name) name = type.ToName().GetKey();
    }
    return name.GetBuffer();
}

int32_t GrReadInt(const GADict& dict, const char* key) {
    return dict.GetNumber(GNameKey(key)).GetInt();
}

GRect GrReadRect(const GADict& dict, const char* key) {
    GRect rect;
    dict.GetArray(GNameKey(key)).GetRect(rect);
    return rect;
}

GString GrReadText(const GAObject& stored) {
    const GrReadStep step(stored);
    return stored.ToString().GetText();
}

int32_t GrFindName(std::span<const char* const> names, const GBuffer& name) {
    for (size_t i = 0; i < names.size(); ++i) {
        if (name == names[i]) return int32_t(i);
    }
    return -1;
}
