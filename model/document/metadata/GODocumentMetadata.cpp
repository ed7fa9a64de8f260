#include "model/document/metadata/GODocumentMetadata.h"

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GDateTime.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactoryTables.h"
#include "model/document/metadata/GOInfoXMPMapping.h"
#include "pdf/file/reading/GANativeObjectParser.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

GOXMPMetadata* GOObjectFactory::GetXMPMetadata(const GADoc& doc, bool keepEmpty, bool load) {
    auto& packets = tables_->packets;
    if (const auto found = packets.find(doc.GetObject()); found != packets.end()) return found->second.get();
    if (!load) return nullptr;
    auto packet = std::make_unique<GOXMPMetadata>();
    if (!packet->ReadFromDocument(doc) && !keepEmpty) return nullptr;
    return (packets[doc.GetObject()] = std::move(packet)).get();
}

namespace {

constexpr GOInfoXMPMapping kTrapped{"Trapped", kGOXMPPDF, "Trapped", GOXMPKind::Text};

// What is compared of a text, with its accents composed: a packet turns control characters into spaces, and some
// programs end texts with a zero.
std::string GetComparable(GString text) {
    text.MakeUnicode();
    text.Normalize(true);
    std::string plain = GToUTF8(text);
    std::ranges::replace_if(
        plain, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    plain.erase(plain.find_last_not_of(' ') + 1);
    return plain.erase(0, plain.find_first_not_of(' '));
}

// Items are split as texts are, so that "Doe, John; Smith" agrees with the two items that it was joined from.
std::vector<std::string> GetComparable(const GArray<GString>& items) {
    std::vector<std::string> pieces;
    for (GString item : items) {
        item.ReplaceAll(0, "\"", "");
        for (const GString& piece : GOSplitInfoList(item)) {
            if (std::string plain = GetComparable(piece); !plain.empty()) pieces.push_back(std::move(plain));
        }
    }
    return pieces;
}

bool IsSameList(const GString& text, const GArray<GString>& items) {
    return GetComparable(GArray<GString>{text}) == GetComparable(items);
}

bool IsSameValue(GOXMPKind kind, const GString& a, const GString& b) {
    if (kind != GOXMPKind::Date) return GetComparable(a) == GetComparable(b);
    GDateTime first, second;
    return GOParseInfoDate(a, first) && GOParseInfoDate(b, second) && first.Compare(second) == 0;
}

// Whether the packet has the notation of what the dictionary says, with or without its brackets: old printer drivers
// wrote "\376\377\000A" for "A", and "()" for nothing. Others take UTF-8 letter by letter, with its mark or without,
// and may replace the letters that they don't know.
bool IsNotationOf(const GString& info, const GString& value) {
    if (GToUTF8(value).starts_with("ï»¿")) return true;
    GBuffer notation;
    if (value.Encode(notation, GPDFDocEncoding::GetGlobal()) != GEncoding::kExact) return false;
    const GBuffer inBrackets = notation + ")";
    for (const GBuffer& candidate : {notation, GBuffer("(") + inBrackets, GBuffer("(\xEF\xBB\xBF") + inBrackets}) {
        GMemoryInStream input{candidate};
        GANativeObjectParser parser(input);
        try {
            const GAObject object(parser.ParseDirect().Get());
            const bool isText = object.GetType() == GAType::String && parser.IsAtEnd();
            if (isText && GetComparable(object.ToString().GetText()) == GetComparable(info)) return true;
        } catch (const GAException&) {
            // It is no notation.
        }
    }
    return false;
}

bool WasChanged(const GOXMPMetadata& xmp, const GOInfoXMPMapping& row) {
    return xmp.WasChanged(row.space.uri, row.property);
}

}  // namespace

GODocumentMetadata::~GODocumentMetadata() = default;

GOXMPMetadata* GODocumentMetadata::GetXMPMetadata(bool create) {
    GOXMPMetadata* const xmp = GOObjectFactory::Get()->GetXMPMetadata(doc_, create, true);
    if (!xmp) return nullptr;
    xmp->Attach(this, 0);
    if (precedence_ == Precedence::Undecided) ComputeMetadataPrecedence();
    return xmp;
}

const GOXMPMetadata* GODocumentMetadata::GetPrivateXMP() {
    const GAObject source = doc_.GetCatalog().Get(GNameKey("Metadata"));
    if (source == privateSource_) return privateXMP_.get();
    ReleasePrivateXMP();
    if (source.GetType() != GAType::Stream) return nullptr;
    privateXMP_ = std::make_unique<GOXMPMetadata>();
    privateXMP_->ReadFromDocument(doc_);
    privateSource_ = source;
    return privateXMP_.get();
}

GOXMPStatus GODocumentMetadata::GetInfoValueFromXMP(GNameKey key, GString& text) {
    const GOXMPMetadata* const xmp = GetPrivateXMP();
    if (!xmp) return GOXMPStatus::Missing;
    if (key != GNameKey("Author")) return GOReadXMPValue(key, *xmp, text);
    const Row& row = *Row::Find(key).front();
    GArray<GString> authors;
    const GOXMPStatus status = xmp->GetOrderedArray(row.space.uri, row.property, authors);
    if (status == GOXMPStatus::WrongForm) xmp->GetUnorderedArray(row.space.uri, row.property, authors);
    text = GOJoinInfoList(authors);
    return status;
}

void GODocumentMetadata::SetXMPValue(GNameKey key, const GString& text) {
    GOWriteXMPValue(key, *GetXMPMetadata(true), text);
}

bool GODocumentMetadata::SetInfo(GNameKey key, const GString& text) {
    GOXMPMetadata& xmp = *GetXMPMetadata(true);
    bool isInInfo;
    if (key == GNameKey(kTrapped.key)) {
        kTrapped.WriteXMPValue(xmp, text);
        isInInfo = SetTrapped(GBuffer(GToUTF8(text)));
    } else {
        GOWriteXMPValue(key, xmp, text);
        const GArray<GString> authors = key == GNameKey("Author") ? GOSplitInfoList(text) : GArray<GString>();
        isInInfo = SetInfoString(key, authors.IsEmpty() ? text : authors.GetFirst());
    }
    if (!xmp.IsParsed()) {
        SyncInfoAndXMP();
        return isInInfo;
    }
    xmp.WriteToDocument(doc_);
    return isInInfo || !Row::Find(key).empty() || key == GNameKey(kTrapped.key);
}

bool GODocumentMetadata::MayModify() const {
    return doc_.GetImp()->IsWritable() && doc_.GetPermissions() & (kGOAllPermissions | kGOModify);
}

void GODocumentMetadata::OnXMPChanged(GSubject* subject, int32_t aspect) {
    if (aspect == kGOXMPReplaced) precedence_ = Precedence::Undecided;
    if (aspect != kGOXMPWillSerialize || subject != GetXMPMetadata(false) || !MayModify()) return;
    SetXMPValue(GNameKey("MetadataDate"), GString());
    SyncInfoAndXMP();
}

void GODocumentMetadata::ComputeMetadataPrecedence() {
    GDateTime ofXMP, ofInfo;
    GString text;
    if (GetInfoValueFromXMP(GNameKey("MetadataDate"), text) == GOXMPStatus::Found ||
        GetInfoValueFromXMP(GNameKey("ModDate"), text) == GOXMPStatus::Found) {
        GOParseInfoDate(text, ofXMP);
    }
    GOParseInfoDate(GetInfoString(GNameKey("ModDate")).value_or(GString()), ofInfo);
    precedence_ = !GetPrivateXMP() || ofInfo.Compare(ofXMP) > 0 ? Precedence::Info : Precedence::XMP;
}

bool GODocumentMetadata::SyncInfoAndXMP() {
    if (!MayModify()) return false;
    GOXMPMetadata& xmp = *GetXMPMetadata(true);
    bool isChanged = false;
    const auto attempt = [&](auto&& sync) {
        try {
            isChanged |= sync();
        } catch (const GException&) {
            // The value stays on the side that can hold it.
        }
    };
    for (const char* key : {"CreationDate", "Subject", "Creator", "Producer", "ModDate", "Title", "Copyright"}) {
        attempt([&] { return SyncValue(xmp, GNameKey(key)); });
    }
    attempt([&] { return SyncKeywords(xmp); });
    attempt([&] { return SyncAuthor(xmp); });
    attempt([&] { return SyncTrapped(xmp); });
    xmp.ForgetChanges();
    return isChanged;
}

bool GODocumentMetadata::Wins(const GOXMPMetadata& xmp, const Row& row, const std::optional<GString>& info,
                              const GString& value) const {
    if (WasChanged(xmp, row)) return true;
    return (!info || precedence_ == Precedence::XMP) && !IsNotationOf(info.value_or(GString()), value);
}

bool GODocumentMetadata::SyncValue(GOXMPMetadata& xmp, GNameKey key) {
    const Row& row = *Row::Find(key).front();
    const std::optional<GString> info = GetInfoString(key);
    GString value;
    if (row.ReadXMPValue(xmp, value) == GOXMPStatus::Found) {
        if (info && IsSameValue(row.kind, *info, value)) return false;
        if (Wins(xmp, row, info, value)) return SetInfoString(key, value);
    } else if (WasChanged(xmp, row)) {
        return RemoveInfo(key);
    }
    if (GDateTime unused; !info || (row.kind == GOXMPKind::Date && !GOParseInfoDate(*info, unused))) return false;
    row.WriteXMPValue(xmp, *info);
    return true;
}

// The dictionary names the first author, or all of them.
bool GODocumentMetadata::SyncAuthor(GOXMPMetadata& xmp) {
    const GNameKey key("Author");
    const Row& row = *Row::Find(key).front();
    const std::optional<GString> info = GetInfoString(key);
    GArray<GString> authors;
    row.ReadXMPList(xmp, authors);
    if (info && IsSameList(*info, authors)) return false;
    if (!authors.IsEmpty()) {
        if (info && IsSameValue(row.kind, *info, authors.GetFirst())) return false;
        if (Wins(xmp, row, info, authors.GetFirst())) return SetInfoString(key, authors.GetFirst());
    } else if (WasChanged(xmp, row)) {
        return RemoveInfo(key);
    }
    if (!info) return false;
    row.WriteXMPList(xmp, {*info});
    return true;
}

// A packet has them twice, as a bag and as a text, and many programs keep different words in the two. The dictionary
// agrees with the packet when it agrees with either, and then only what is missing is filled in.
bool GODocumentMetadata::SyncKeywords(GOXMPMetadata& xmp) {
    const GNameKey key("Keywords");
    const std::vector<const Row*> rows = Row::Find(key);
    const Row& bagRow = *rows.front();
    const Row& textRow = *rows.back();
    GArray<GString> bag;
    GString text;
    const bool hasBag = bagRow.ReadXMPList(xmp, bag) == GOXMPStatus::Found;
    const bool hasText = textRow.ReadXMPValue(xmp, text) == GOXMPStatus::Found;
    const bool isTextSet = WasChanged(xmp, textRow);
    const bool isSet = isTextSet || WasChanged(xmp, bagRow);
    const std::optional<GString> info = GetInfoString(key);
    if (!hasBag && !hasText && (isSet || !info)) return RemoveInfo(key);

    const bool takesText = hasText && (!hasBag || isTextSet || IsSameList(text, bag));
    const GString value = takesText ? text : GOJoinInfoList(bag);
    const auto saysInfo = [&](bool has, const GArray<GString>& items) { return has && IsSameList(*info, items); };
    const bool agrees = info && (isSet ? saysInfo(true, {value}) : saysInfo(hasBag, bag) || saysInfo(hasText, {text}));
    const bool isNotation = !agrees && !isSet && IsNotationOf(info.value_or(GString()), value);
    if (!info && isNotation) return false;
    const bool infoWins = info && !isSet && (precedence_ == Precedence::Info || isNotation || (!hasBag && !hasText));
    if (!agrees && infoWins) {
        GOWriteXMPValue(key, xmp, *info);
        return true;
    }
    const bool isInfoWritten = !agrees && SetInfoString(key, value);
    const GArray<GString> items = hasBag ? bag : GOSplitInfoList(text);
    if ((hasBag && hasText) || items.IsEmpty()) return isInfoWritten;
    (hasBag ? textRow : bagRow).WriteXMPList(xmp, items);
    return true;
}

bool GODocumentMetadata::SyncTrapped(GOXMPMetadata& xmp) {
    const char* const space = kTrapped.space.uri;
    const std::optional<GBuffer> info = GetTrapped();
    GBuffer value;
    const bool isFound = xmp.GetPropertyUTF8(space, kTrapped.property, value) == GOXMPStatus::Found;
    if (!isFound && !info) return false;
    const bool isSet = WasChanged(xmp, kTrapped);
    const bool xmpWins = isSet || (isFound && (!info || precedence_ == Precedence::XMP));
    const GBuffer winner = xmpWins ? value : *info;
    if (winner.IsEmpty()) {
        xmp.DeleteProperty(space, kTrapped.property);
    } else if (winner != value) {
        xmp.SetPropertyUTF8(space, kTrapped.property, winner);
    } else if (info == winner) {
        return false;
    }
    SetTrapped(winner);
    return true;
}

GADict GODocumentMetadata::GetInfo(bool create) const {
    const GAObject info = doc_.GetInfo();
    return create && info.IsNull() ? doc_.GetOrCreateInfo() : GAAsDict(info);
}

std::optional<GString> GODocumentMetadata::GetInfoString(GNameKey key) const {
    const GADict info = GetInfo(false);
    if (!info.IsSet() || info.Get(key).GetType() != GAType::String) return std::nullopt;
    return info.GetString(key).GetText();
}

bool GODocumentMetadata::SetInfoString(GNameKey key, const GString& text) {
    const GADict info = GetInfo(!text.IsEmpty());
    if (!info.IsSet()) return false;
    if (key == GNameKey("ModDate")) {
        GDateTime date(true);
        GOParseInfoDate(text, date);
        doc_.SetModDate(date);
    } else {
        info.Put(key, GAString(doc_, text, GAStorage::Direct));
    }
    return true;
}

bool GODocumentMetadata::RemoveInfo(GNameKey key) {
    if (!GetInfoString(key)) return false;
    GetInfo(false).Remove(key);
    return true;
}

std::optional<GBuffer> GODocumentMetadata::GetTrapped() const {
    const GADict info = GetInfo(false);
    if (!info.IsSet()) return std::nullopt;
    const GAObject value = info.Get(GNameKey(kTrapped.key));
    if (value.GetType() == GAType::Name) return value.ToName().GetName();
    if (value.GetType() == GAType::String) return GBuffer(GToUTF8(value.ToString().GetText()));
    return std::nullopt;
}

bool GODocumentMetadata::SetTrapped(const GBuffer& value) {
    const GNameKey key(kTrapped.key);
    const GADict info = GetInfo(!value.IsEmpty());
    if (!info.IsSet()) return false;
    value.IsEmpty() ? info.Remove(key) : info.Put(key, GAName(doc_, value, GAStorage::Direct));
    return true;
}
