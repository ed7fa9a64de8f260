#include "report/logging/GrParamDict.h"

#include <string_view>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

GNameKey GrParamDict::GetKey(int32_t id) const {
    if (!compactKeys_) return GNameKey(GBuffer(id));
    constexpr std::string_view kDigits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    GBuffer key;
    for (size_t rest = uint32_t(id); rest > 0 || key.IsEmpty(); rest /= kDigits.size()) {
        key.AppendByte(uint8_t(kDigits[rest % kDigits.size()]));
    }
    return GNameKey(key);
}

void GrParamDict::Put(int32_t id, const GAObject& value) {
    if (value.IsSet()) dict_.Put(GetKey(id), value);
}

bool GrParamDict::Get(int32_t id, GAObject& out) const {
    out = dict_.Get(GetKey(id));
    return !out.IsNull();
}

GAObject GrParamDict::MakeInt(int32_t value) const {
    if (textValues_) return GAString(doc_, GBuffer(value), GAStorage::Direct);
    return GANumber(doc_, value, GAStorage::Direct);
}

GAObject GrParamDict::MakeBool(bool value) const {
    if (textValues_) return MakeInt(value);
    return GABool(doc_, value, GAStorage::Direct);
}

GAObject GrParamDict::MakeIntArray(const GArray<int32_t>& values) const {
    if (textValues_) return {};
    const GAArray array(doc_, GAStorage::Indirect);
    for (int32_t value : values) array.Append(MakeInt(value));
    return array;
}

bool GrParamDict::ReadText(const GAObject& value, GString& out) const {
    GBuffer bytes;
    const bool isText = ReadBytes(value, bytes);
    out = value.GetType() == GAType::String ? value.ToString().GetText() : GString(bytes.GetCString());
    return isText;
}

bool GrParamDict::ReadBytes(const GAObject& value, GBuffer& out) const {
    if (value.GetType() == GAType::String) {
        out = value.ToString().GetBytes();
    } else if (value.GetType() == GAType::Name && !textValues_) {
        out = value.ToName().GetName();
    } else {
        return false;
    }
    return true;
}

bool GrParamDict::ReadInt(const GAObject& value, int32_t& out) const {
    if (!textValues_) {
        out = GAAsInt(value, 0);
        return value.GetType() == GAType::Number;
    }
    GString text;
    if (!ReadText(value, text)) return false;
    out = text.ToLong();
    return true;
}

bool GrParamDict::ReadBool(const GAObject& value, bool& out) const {
    if (!textValues_) {
        out = GAAsBool(value, false);
        return value.GetType() == GAType::Bool;
    }
    GBuffer bytes;
    if (!ReadBytes(value, bytes)) return false;
    out = bytes == "1";
    return true;
}

bool GrParamDict::ReadIntArray(const GAObject& value, GArray<int32_t>& out) const {
    if (textValues_ || value.GetType() != GAType::Array) return false;
    out.RemoveAll();
    const GAArray array = value.ToArray();
    for (int32_t i = 0, number = 0; i < array.GetCount(); ++i) {
        if (!ReadInt(array.Get(i), number)) return false;
        out.Append(number);
    }
    return true;
}
