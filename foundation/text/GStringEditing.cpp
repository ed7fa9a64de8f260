// The operations of GString that work on its UTF-16 units.

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"
#include "foundation/text/GUnits16.h"

namespace {

GBuffer ToUnits(const GString& text) {
    return text.EncodeToBuffer(GUnicodeEncoding::GetGlobal());
}

GString FromUnits(const GBuffer& utf16) {
    return GString(utf16, GUnicodeEncoding::GetGlobal(), true);
}

template <class MapByte>
void MapLetters(GString& text, MapByte map) {
    if (text.IsEmpty()) return;
    GBuffer utf16 = ToUnits(text);
    char* data = utf16.GetWritableData();
    GUnits16 units(utf16);
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        uint16_t unit = map(units[i]);
        std::memcpy(data + 2 * i, &unit, 2);
    }
    text.AssignBuffer(utf16, GUnicodeEncoding::GetGlobal(), false);
}

}  // namespace

int32_t GString::GetCharCount() const {
    GBuffer scratch;
    return GetUnits(scratch).GetLength() / 2;
}

int32_t GString::FindChar(uint16_t unit, int32_t from) const {
    GBuffer scratch;
    return GetUnits(scratch).FindUnit16(unit, from);
}

int32_t GString::FindLastChar(uint16_t unit, int32_t limit) const {
    GBuffer scratch;
    GUnits16 units(GetUnits(scratch));
    int32_t i = limit < units.GetCount() ? limit : units.GetCount() - 1;
    while (i >= 0 && units[i] != unit) --i;
    return i < 0 ? -1 : i;
}

int32_t GString::Find(const GString& needle, int32_t from) const {
    GBuffer scratch[2];
    return GetUnits(scratch[0]).Find(needle.GetUnits(scratch[1]), from, true);
}

GString GString::Substring(int32_t index, int32_t count) const {
    GBuffer scratch;
    const GBuffer& utf16 = GetUnits(scratch);
    return FromUnits(utf16.Substring(2 * index, count < 0 || count > utf16.GetLength() / 2 ? -1 : 2 * count));
}

bool GString::ReplaceChar(int32_t from, uint16_t unit, uint16_t newUnit) {
    MakeUnicode();
    int32_t index = bytes_.FindUnit16(unit, from);
    if (index < 0) return false;
    char* data = bytes_.GetWritableData();
    GUnits16 units(bytes_);
    for (; index < units.GetCount(); ++index) {
        if (units[index] == unit) std::memcpy(data + 2 * index, &newUnit, 2);
    }
    return true;
}

bool GString::ReplaceAll(int32_t from, const GString& what, const GString& with) {
    if (what.IsEmpty()) return false;
    MakeUnicode();
    GBuffer needle = ToUnits(what);
    GBuffer replacement = ToUnits(with);
    GBuffer replaced;
    int32_t copied = 0;
    for (int32_t found = bytes_.Find(needle, from, true); found >= 0; found = bytes_.Find(needle, copied / 2, true)) {
        replaced.AppendBytes(bytes_.GetData() + copied, 2 * found - copied);
        replaced += replacement;
        copied = 2 * found + needle.GetLength();
    }
    if (copied == 0) return false;
    replaced.AppendBytes(bytes_.GetData() + copied, bytes_.GetLength() - copied);
    bytes_ = std::move(replaced);
    return true;
}

void GString::InsertChar(int32_t index, uint16_t unit) {
    MakeUnicode();
    if (index >= 0 && index <= bytes_.GetLength() / 2) bytes_.Replace(2 * index, 0, &unit, 2);
}

void GString::Insert(int32_t index, const GString& other) {
    MakeUnicode();
    if (index >= 0 && index <= bytes_.GetLength() / 2) bytes_.ReplaceWithBuffer(2 * index, 0, ToUnits(other));
}

void GString::EraseChars(int32_t index, int32_t count) {
    MakeUnicode();
    int32_t left = bytes_.GetLength() / 2 - index;
    if (index >= 0 && left > 0 && count > 0) bytes_.Erase(2 * index, 2 * (count < left ? count : left));
}

void GString::MakeUpper() {
    MapLetters(*this, [](uint16_t unit) { return unit >= 'a' && unit <= 'z' ? unit - 0x20 : unit; });
}

void GString::MakeLower() {
    MapLetters(*this, [](uint16_t unit) { return unit >= 'A' && unit <= 'Z' ? unit + 0x20 : unit; });
}

void GString::TrimLeft() {
    MakeUnicode();
    GUnits16 units(bytes_);
    int32_t count = 0;
    while (count < units.GetCount() && GIsWhitespace(units[count])) ++count;
    bytes_.Erase(0, 2 * count);
    if (IsEmpty()) Clear();
}

void GString::TrimRight() {
    MakeUnicode();
    GUnits16 units(bytes_);
    int32_t count = units.GetCount();
    while (count > 0 && GIsWhitespace(units[count - 1])) --count;
    bytes_.SetLength(2 * count);
    if (IsEmpty()) Clear();
}

void GString::EscapeText() {
    MakeUnicode();
    GEscapeText16(bytes_);
}

void GString::Join(const GArray<GString>& parts, const GString& separator, GString& out) {
    GString joined;
    for (int32_t i = 0; i < parts.GetCount(); ++i) {
        if (i > 0) joined += separator;
        joined += parts[i];
    }
    out = std::move(joined);
}

void GString::Split(const GString& separator, GArray<GString>& parts, bool keepEmpty) const {
    GBuffer text = ToUnits(*this);
    GBuffer mark = ToUnits(separator);
    parts.RemoveAll();
    int32_t start = 0;
    while (true) {
        int32_t found = mark.IsEmpty() ? -1 : text.Find(mark, start / 2, true);
        int32_t end = found < 0 ? text.GetLength() : 2 * found;
        if (keepEmpty || end > start) parts.Append(FromUnits(text.Substring(start, end - start)));
        if (found < 0) return;
        start = end + mark.GetLength();
    }
}

void GString::SubstituteArgs(const GArray<const GString*>& args) {
    GBuffer text = ToUnits(*this);
    GUnits16 units(text);
    GBuffer result;
    int32_t next = 0;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        const GString* arg = nullptr;
        if (units[i] == '%' && i + 1 < units.GetCount()) {
            uint16_t kind = units[i + 1];
            if (kind >= '1' && kind <= '9' && kind - '0' <= args.GetCount()) arg = args[kind - '1'];
            if (kind == 's' && next < args.GetCount()) arg = args[next++];
        }
        if (arg) {
            result += ToUnits(*arg);
            ++i;
        } else {
            result.AppendUnit16(units[i]);
        }
    }
    *this = FromUnits(result);
}

void GString::Substitute1(const GString& a) {
    SubstituteArgs({&a});
}
void GString::Substitute2(const GString& a, const GString& b) {
    SubstituteArgs({&a, &b});
}
void GString::Substitute3(const GString& a, const GString& b, const GString& c) {
    SubstituteArgs({&a, &b, &c});
}

void GStripLanguageEscape16(GBuffer& utf16) {
    constexpr uint16_t kEscape = 27;
    int32_t first = utf16.FindUnit16(kEscape);
    if (first < 0) return;
    int32_t second = utf16.FindUnit16(kEscape, first + 1);
    if (second >= 0) utf16.Erase(2 * first, 2 * (second - first + 1));
}
