#include "fonts/formats/cmaps/GFCMapUnicode.h"

#include "fonts/formats/encodings/GFCharacters.h"
#include "foundation/encodings/GUnicodeEncoding.h"

void GFCMapUnicodeImp::Add(Table& table, const GCharCode& low, const GCharCode& high, const GBuffer& text) {
    if (texts_.GetLength() >= kMaxCMapTextBytes) throw GFException(kGFCMapNotSupported);
    table.Add(GFMakeCodeKey(low), GFMakeCodeKey(high), {texts_.GetLength(), text.GetLength()});
    texts_ += text;
    ownCodes_.Clear();
}

void GFCMapUnicodeImp::AddMapping(const GCharCode& code, const GBuffer& text) {
    Add(codes_, code, code, text);
}

void GFCMapUnicodeImp::AddRange(const GCharCode& low, const GCharCode& high, const GBuffer& text) {
    Add(ranges_, low, high, text);
}

bool GFCMapUnicodeImp::FindText(const GCharCode& code, GBuffer& text) const {
    GFCodeKey key = GFMakeCodeKey(code);
    const Table::Entry* entry = codes_.Find(key);
    if (!entry) entry = ranges_.Find(key);
    if (!entry) {
        const GFCMapImp* parent = GetUseCMap();
        return parent && static_cast<const GFCMapUnicodeImp*>(parent)->FindText(code, text);
    }
    text.AssignBytes(texts_.GetData() + entry->value.offset, entry->value.length);
    auto offset = static_cast<int32_t>(entry->GetOffset(key));
    if (offset != 0 && entry->value.length <= 4) {
        GCharCode first;
        first.Assign(text);
        (first += offset).ToBuffer(text);
    }
    return true;
}

bool GFCMapUnicodeImp::GetUnicode(const GCharCode& code, GBuffer& utf16) const {
    GBuffer text;
    if (!FindText(code, text)) return false;
    utf16.SetLength(0);
    for (int32_t i = 0; i + 1 < text.GetLength(); i += 2) {
        utf16.AppendUnit16(static_cast<uint16_t>(text[i] << 8 | text[i + 1]));
    }
    return true;
}

bool GFCMapUnicodeImp::GetUnicode(const GCharCode& code, GCharCode& text) const {
    GBuffer bytes;
    if (!FindText(code, bytes) || bytes.GetLength() > 255) return false;
    text.Assign(bytes);
    return true;
}

void GFCMapUnicodeImp::CollectCodes(const Table& table, const GCharCode& text, GArray<GCharCode>& codes) const {
    for (const Table::Entry& entry : table.GetEntries()) {
        if (entry.value.length != text.GetLength()) continue;
        GCharCode first;
        first.Assign(texts_.GetData() + entry.value.offset, entry.value.length);
        if (text.GetLength() <= 4) first += static_cast<int32_t>(entry.skipped);
        if (first == text) {
            codes.Append(GFCodeOfKey(entry.low));
        } else if (text.GetLength() <= 4 && first < text && text.GetValue() - first.GetValue() <= entry.extent) {
            codes.Append(GFCodeOfKey(entry.low + (text.GetValue() - first.GetValue())));
        }
    }
}

const GArray<GCharCode>& GFCMapUnicodeImp::FindOwnCodes(const GCharCode& text) const {
    if (const GArray<GCharCode>* known = ownCodes_.Find(text)) return *known;
    GArray<GCharCode> codes;
    CollectCodes(codes_, text, codes);
    CollectCodes(ranges_, text, codes);
    return ownCodes_[text] = std::move(codes);
}

bool GFCMapUnicodeImp::GetCodes(const GCharCode& text, GArray<GCharCode>& codes) const {
    codes.RemoveAll();
    for (const GFCMapImp* cmap = this; cmap; cmap = cmap->GetUseCMap()) {
        codes.AppendRange(static_cast<const GFCMapUnicodeImp*>(cmap)->FindOwnCodes(text));
    }
    std::sort(codes.begin(), codes.end());
    return !codes.IsEmpty();
}

bool GFCMapUnicodeImp::GetCode(uint32_t unicode, GBuffer& code, const Accept& accept) const {
    GArray<GCharCode> codes;
    GCharCode text = GFMakeUTF16Code(unicode);
    int32_t tried = 0;
    // Stand-ins of stand-ins are rare; nothing has more than two.
    for (int32_t step = 0; step < 4; ++step) {
        GetCodes(text, codes);
        for (const GCharCode& candidate : codes) {
            GCharCode meant;
            if (!GetUnicode(candidate, meant) || !(meant == text)) continue;
            candidate.ToBuffer(code);
            if (!accept || accept(code)) return true;
            if (++tried == kMaxCodesOfCharacter) return false;
        }
        if (!GUnicodeEncoding::GetGlobal()->GetAlias(text, text)) return false;
    }
    return false;
}

bool GFCMapUnicodeImp::HasSameTexts(const Table& a, const GFCMapUnicodeImp& other, const Table& b) const {
    auto isSame = [&](const Table::Entry& mine, const Table::Entry& theirs) {
        return mine.low == theirs.low && mine.extent == theirs.extent && mine.skipped == theirs.skipped &&
               mine.value.length == theirs.value.length &&
               std::memcmp(texts_.GetData() + mine.value.offset, other.texts_.GetData() + theirs.value.offset,
                           mine.value.length) == 0;
    };
    return std::equal(a.GetEntries().begin(), a.GetEntries().end(), b.GetEntries().begin(), b.GetEntries().end(),
                      isSame);
}

bool GFCMapUnicodeImp::IsSameSource(const GFParsedStreamImp& other) const {
    if (!other.IsKindOf(GFKinds::Get().cmapUnicode)) return false;
    auto& cmap = static_cast<const GFCMapUnicodeImp&>(other);
    return IsSameHeader(cmap) && HasSameTexts(ranges_, cmap, cmap.ranges_) && HasSameTexts(codes_, cmap, cmap.codes_);
}
