#include <bit>
#include <cmath>
#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/document/GAUndoRecords.h"
#include "pdf/objects/values/GABool.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAString.h"
#include "pdf/objects/walks/GAVisitor.h"

GABool::GABool(GABoolImp* imp) : GAObject(imp->AsObject()) {}
GABool::GABool(const GADoc& doc, bool value, GAStorage storage)
    : GABool(doc.RequireObjectFactory().NewBool(value, storage)) {}
bool GABool::Get() const {
    return RequireImp().AsBool()->Get();
}
int32_t GABool::Hash(GAHashingStrategy&) const {
    return Get() ? 1685418991 : 78634973;
}
void GABool::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Value, *this});
}

GANumber::GANumber(GANumberImp* imp) : GAObject(imp->AsObject()) {}
GANumber::GANumber(const GADoc& doc, double value, GAStorage storage)
    : GANumber(doc.RequireObjectFactory().NewNumber(value, storage)) {}
double GANumber::GetReal() const {
    return RequireImp().AsNumber()->GetReal();
}
bool GANumber::IsInteger() const {
    return RequireImp().AsNumber()->IsInteger();
}

int32_t GANumber::GetInt() const {
    double value = GetReal();
    return value > INT32_MIN - 1.0 && value < INT32_MAX + 1.0 ? static_cast<int32_t>(value) : INT32_MIN;
}

int64_t GANumber::GetInt64() const {
    double value = GetReal();
    return std::fabs(value) < 0x1p63 ? static_cast<int64_t>(value) : INT64_MIN;
}

int32_t GANumber::Hash(GAHashingStrategy&) const {
    double value = GetReal();
    if (value == 0) return 0;
    auto bits = std::bit_cast<uint64_t>(value);
    uint64_t hash = 14695981039346656037u;
    for (int i = 0; i < 8; ++i, bits >>= 8) hash = (hash ^ (bits & 0xFF)) * 1099511628211u;
    return static_cast<int32_t>(hash ^ hash >> 32);
}
void GANumber::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Value, *this});
}

GAName::GAName(GANameImp* imp) : GAObject(imp->AsObject()) {}
GAName::GAName(const GADoc& doc, const GBuffer& name, GAStorage storage) : GAName(doc, GNameKey(name), storage) {}
GAName::GAName(const GADoc& doc, GNameKey name, GAStorage storage)
    : GAName(doc.RequireObjectFactory().NewName(name, storage)) {}
GNameKey GAName::GetKey() const {
    return RequireImp().AsName()->GetKey();
}
const GBuffer& GAName::GetName() const {
    return GetKey().GetBuffer();
}
bool GAName::Equals(const GBuffer& name) const {
    return GetName() == name;
}
bool GAName::EqualsText(const char* name) const {
    return GetName() == name;
}
int32_t GAName::Hash(GAHashingStrategy&) const {
    return GetKey().Hash();
}
void GAName::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Value, *this});
}

void GAName::Escape(const GBuffer& name, GBuffer& out) {
    // Readers take digits of either case. These bytes have always been written in capitals here, all others in small
    // letters; saved files stay comparable that way.
    constexpr std::string_view kSpecial = "\t\n\f\r #%()/<>[]{}";
    out.SetLength(0);
    for (char byte : name.GetView()) {
        bool isSpecial = kSpecial.find(byte) != kSpecial.npos;
        if (!isSpecial && byte > 32 && byte < 127) {
            out.AppendByte(byte);
            continue;
        }
        const char* digits = isSpecial ? "0123456789ABCDEF" : "0123456789abcdef";
        out.AppendByte('#');
        out.AppendByte(digits[static_cast<uint8_t>(byte) >> 4]);
        out.AppendByte(digits[byte & 15]);
    }
}

GAString::GAString(GAStringImp* imp) : GAObject(imp->AsObject()) {}
GAString::GAString(const GADoc& doc, const GBuffer& bytes, GAStorage storage)
    : GAString(doc.RequireObjectFactory().NewString(bytes, storage)) {}
GAString::GAString(const GADoc& doc, const GString& text, GAStorage storage)
    : GAString(doc.RequireObjectFactory().NewTextString(text, storage)) {}
GBuffer GAString::GetBytes() const {
    return PeekBytes();
}
const GBuffer& GAString::PeekBytes() const {
    return RequireImp().AsString()->GetBytes();
}
bool GAString::IsHex() const {
    return RequireImp().AsString()->IsHex();
}

// Without a mark, only a zero byte tells UTF-16 from text with a character that its encoding lacks.
GString GAString::GetText() const {
    const GBuffer& bytes = PeekBytes();
    const std::string_view view = bytes.GetView(), utf8Mark = "\xEF\xBB\xBF";
    GString text;
    if (view.starts_with(utf8Mark) &&
        GString::DecodeDetect(GBuffer(view.substr(utf8Mark.size())), text, {GUTF8Encoding::GetGlobal()})) {
        return text;
    }
    GArray<GEncoding*> candidates{GPDFDocEncoding::GetGlobal()};
    if (GEncoding* shiftJIS = GPlatformEncoding::GetShiftJIS()) candidates.Append(shiftJIS);
    if (view.find('\0') != view.npos) candidates.Append(GUnicodeEncoding::GetGlobal());
    if (!GString::DecodeDetect(bytes, text, candidates)) text.AssignBuffer(bytes, GPDFDocEncoding::GetGlobal(), true);
    return text;
}

void GAString::SetHex(bool hex) const {
    GAUndoManager* undo = IsHex() != hex || IsDead() ? GAGetRecordingUndoManager(*this) : nullptr;
    RequireImp().AsString()->SetHex(hex);
    if (undo) undo->AddRecord(std::make_unique<GAUndoStringHex>(*this, hex));
}

int32_t GAString::Hash(GAHashingStrategy&) const {
    return PeekBytes().Hash() ^ (IsHex() ? 862425349 : 0);
}
void GAString::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Value, *this});
}
