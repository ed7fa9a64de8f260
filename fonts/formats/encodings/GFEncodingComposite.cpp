#include "fonts/formats/encodings/GFEncodingComposite.h"

#include <algorithm>
#include <string_view>

#include "fonts/access/finding/GFParsedStreamManager.h"
#include "fonts/access/programs/GFFontTrueType.h"
#include "fonts/formats/encodings/GFCharacters.h"
#include "fonts/formats/encodings/GFEncodingBase.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GString.h"
#include "foundation/text/GUnits16.h"
#include "platform/files/GCopyStream.h"

namespace {

constexpr int32_t kCIDCount = GFCMapCIDImp::kMaxCID + 1;
constexpr char kEmptyName[] = "TesFB-Empty-H";

const char* GetUnicodeCMapPrefix(const std::string& ordering) {
    static constexpr const char* kPrefixes[][2] = {{"GB1", "UniGB-UTF16-"},
                                                   {"Japan1", "UniJIS-UTF16-"},
                                                   {"Japan2", "UniHojo-UTF16-"},
                                                   {"CNS1", "UniCNS-UTF16-"},
                                                   {"Korea1", "UniKS-UTF16-"}};
    for (const auto& [known, prefix] : kPrefixes) {
        if (ordering == known) return prefix;
    }
    return nullptr;
}

// Most TrueType fonts begin with the characters of the Macintosh in their order. Empty for later glyphs.
constexpr int32_t kUsualGlyphCount = 226;
GCharCode GetUsualCharacter(int32_t gid) {
    if (gid < 3 || gid >= kUsualGlyphCount) return GCharCode();
    const GBuffer byte(std::string(1, static_cast<char>(gid < 98 ? gid + 29 : gid + 30)));
    GBuffer unit;
    GFGetMacRomanTTEncoding()->ToUnicode(byte, unit);
    return GCharCode(GUnits16(unit)[0]);
}

// Without one, text can be drawn and read as far as the font knows its characters.
GFCMapUnicode FindCIDToUnicode(GFParsedStreamManager& manager, const std::string& registry,
                               const std::string& ordering) {
    GFCMapUnicode cmap;
    try {
        manager.FindUnicodeCMap((registry + "-" + ordering + "-UCS2").c_str(), cmap);
    } catch (const GFException&) {
    }
    return cmap;
}

// Without one, the font may know the way back as well.
GFCMapCID FindUnicodeToCID(GFParsedStreamManager& manager, const std::string& registry, const std::string& ordering,
                           int32_t writingMode) {
    GFCMapCID cmap;
    const char* prefix = registry == "Adobe" ? GetUnicodeCMapPrefix(ordering) : nullptr;
    try {
        if (prefix) manager.FindCIDCMap((prefix + std::string(writingMode == 1 ? "V" : "H")).c_str(), cmap);
    } catch (const GFException&) {
    }
    return cmap;
}

GCharCode MakeCIDCode(int32_t cid) {
    return GCharCode(static_cast<uint32_t>(cid), 2);
}

}  // namespace

int32_t GFCIDToGIDMap::Load(GInStream& stream) {
    isIdentity_ = false;
    stream.Reset();
    GBuffer part;
    data_.SetLength(0);
    while (data_.GetLength() < 2 * kCIDCount && stream.Read(part, 2 * kCIDCount - data_.GetLength()) > 0) data_ += part;
    return data_.GetLength();
}

std::unique_ptr<GInStream> GFCIDToGIDMap::CreateStream() const {
    return isIdentity_ ? nullptr : std::make_unique<GMemoryInStream>(data_);
}

bool GFCIDToGIDMap::FindGID(int32_t cid, int32_t& gid) const {
    if (cid < 0 || (!isIdentity_ && cid >= data_.GetLength() / 2)) return false;
    gid = isIdentity_ ? cid : data_[2 * cid] << 8 | data_[2 * cid + 1];
    return true;
}

bool GFCIDToGIDMap::FindCID(int32_t gid, int32_t& cid) const {
    if (isIdentity_) {
        cid = gid;
        return true;
    }
    for (int32_t candidate = 0, found; FindGID(candidate, found); ++candidate) {
        if (found != gid) continue;
        cid = candidate;
        return true;
    }
    return false;
}

GFEncodingComposite::GFEncodingComposite() : cmap_(std::string(kEmptyName)) {}

const GBuffer& GFEncodingComposite::GetName() const {
    static const GBuffer name = GBuffer::Borrow("GFEncodingComposite");
    return name;
}

bool GFEncodingComposite::IsEmptyFallback() const {
    return cmap_.GetName() == kEmptyName;
}

int32_t GFEncodingComposite::TerminatedLength(const void* text) const {
    return cmap_.IsUnicodeBased() ? GUnicodeEncoding::GetGlobal()->TerminatedLength(text)
                                  : GFEncoding::TerminatedLength(text);
}

void GFEncodingComposite::Reset() {
    GFEncoding::Reset();
    cmap_ = GFCMapCID();
    SetCIDSystemInfo("", "", -1);
    cidToGIDMap_.reset();
    glyphsFromText_ = false;
}

void GFEncodingComposite::SetCIDSystemInfo(const std::string& registry, const std::string& ordering,
                                           int32_t supplement) {
    SetCMaps(GFCMapUnicode(), GFCMapCID(), registry, ordering, supplement);
}

void GFEncodingComposite::SetCMaps(const GFCMapUnicode& cidToUnicode, const GFCMapCID& unicodeToCID,
                                   const std::string& registry, const std::string& ordering, int32_t supplement) {
    cidToUnicode_ = cidToUnicode;
    unicodeToCID_ = unicodeToCID;
    registry_ = registry;
    ordering_ = ordering;
    supplement_ = supplement;
}

void GFEncodingComposite::Create(GFParsedStreamManager& manager, const std::string& registry,
                                 const std::string& ordering, int32_t supplement, int32_t writingMode) {
    const GFCMapUnicode cidToUnicode = FindCIDToUnicode(manager, registry, ordering);
    SetCMaps(cidToUnicode, FindUnicodeToCID(manager, registry, ordering, writingMode), registry, ordering, supplement);
}

void GFEncodingComposite::CreateDeferred(GFParsedStreamManager& (*getManager)(), const std::string& registry,
                                         const std::string& ordering, int32_t supplement) {
    SetCIDSystemInfo(registry, ordering, supplement);
    const int32_t mode = GetWritingMode();
    cidToUnicode_ = GFDeferred<GFCMapUnicode>([=] { return FindCIDToUnicode(getManager(), registry, ordering); });
    unicodeToCID_ = GFDeferred<GFCMapCID>([=] { return FindUnicodeToCID(getManager(), registry, ordering, mode); });
}

void GFEncodingComposite::ReadDeferred() const {
    GFEncoding::ReadDeferred();
    cidToUnicode_.Get();
    unicodeToCID_.Get();
}

bool GFEncodingComposite::GetGID(const GCharCode& code, int32_t& gid) {
    int32_t cid = 0;
    return GetCID(code, cid) && GetGIDForCID(cid, gid);
}

bool GFEncodingComposite::GetGIDForCID(int32_t cid, int32_t& gid, bool ignoreMap) {
    if (!HasFont()) return false;
    bool isFound;
    if (cidToGIDMap_ && !ignoreMap) {
        isFound = cidToGIDMap_->FindGID(cid, gid);
    } else {
        isFound = TakesGlyphsFromText() ? FindGIDThroughText(cid, gid) : font_.GetGIDForCID(cid, gid);
    }
    return isFound && gid < font_.GetGlyphCount();
}

int32_t GFEncodingComposite::GetVerticalForm(int32_t gid) const {
    return GetWritingMode() == 1 && IsTrueType() ? GFFontTrueType(font_).GetVerticalGID(gid, 1) : gid;
}

bool GFEncodingComposite::FindGIDOfText(const GCharCode& text, int32_t& gid) const {
    int32_t found = 0;
    const uint32_t character = GFGetCharacter(text);
    if (character == 0 || !font_.GetGIDForUnicode(GFMakeFontCode(character), 0, found)) return false;
    gid = GetVerticalForm(found);
    return true;
}

bool GFEncodingComposite::FindTextOfGID(int32_t gid, GCharCode& text) const {
    GCharCode character;
    if (!font_.GetUnicode(gid, 0, character)) return false;
    text = GFMakeUTF16Code(character.GetValue());
    return true;
}

bool GFEncodingComposite::FindGIDThroughText(int32_t cid, int32_t& gid) {
    GCharCode code, text;
    if (IsIdentityCollection()) {
        gid = cid;
        bool isKnown = HasToUnicode() && GetCode(cid, code) && toUnicode_->GetUnicode(code, text);
        if (!isKnown && glyphsFromText_) text = GetUsualCharacter(cid);
        return FindGIDOfText(text, gid) || !glyphsFromText_;
    }
    if (cmap_.IsUnicodeBased()) {
        GArray<GCharCode> codes;
        cmap_.GetCodes(cid, codes);
        for (const GCharCode& unicode : codes) {
            if (FindGIDOfText(unicode, gid)) return true;
        }
        return false;
    }
    return !cidToUnicode_->IsEmpty() && cidToUnicode_->GetUnicode(MakeCIDCode(cid), text) && FindGIDOfText(text, gid);
}

bool GFEncodingComposite::GetGlyphForCID(int32_t cid, GFGlyph& glyph) {
    if (!HasFont()) return false;
    int32_t gid = 0;
    glyph = font_.GetGlyph(GetGIDForCID(cid, gid) ? gid : 0);
    return true;
}

GFGlyph GFEncodingComposite::GetGlyphForCID(int32_t cid) {
    GFGlyph glyph;
    if (!GetGlyphForCID(cid, glyph)) throw GFException(kGFGlyphNotFound);
    return glyph;
}

bool GFEncodingComposite::GetCIDForGID(int32_t gid, int32_t& cid) {
    if (!HasFont()) return false;
    if (cidToGIDMap_) return cidToGIDMap_->FindCID(gid, cid);
    if (!TakesGlyphsFromText()) return font_.GetCIDForGID(gid, cid);
    GCharCode unicode;
    GBuffer code;
    GArray<int32_t> cids;
    if (!font_.GetUnicode(gid, 0, unicode) || !UnicodeToCodeBytes(unicode.GetValue(), code)) return false;
    if (!cmap_.GetCIDs(code, cids) || cids.GetCount() != 1) return false;
    cid = cids[0];
    return true;
}

bool GFEncodingComposite::GetCodeForGID(int32_t gid, GCharCode& code) {
    int32_t cid = 0, found = 0;
    return GetCIDForGID(gid, cid) && GetCode(cid, code) && GetGID(code, found) && found == gid;
}

bool GFEncodingComposite::CIDToUnicode(int32_t cid, GBuffer& utf16) {
    GCharCode code;
    return GetCode(cid, code) && CodeToUnicodeOrReplacement(code, utf16);
}

bool GFEncodingComposite::CodeToUnicode(const GCharCode& code, GBuffer& utf16) {
    int32_t cid = 0, gid = 0;
    GCharCode unicode;
    if (!GetCID(code, cid)) return false;
    if (cmap_.IsUnicodeBased()) {
        unicode = code;
    } else if (!cidToUnicode_->IsEmpty() && cidToUnicode_->GetUnicode(MakeCIDCode(cid), utf16)) {
        return true;
    } else if (!GetGIDForCID(cid, gid) || !FindTextOfGID(gid, unicode)) {
        return false;
    }
    unicode.ToUnicodeBuffer(utf16);
    return true;
}

bool GFEncodingComposite::IsCharacterTold(const GCharCode& code) {
    int32_t cid = 0;
    GCharCode text;
    return cmap_.IsUnicodeBased() || (HasToUnicode() && toUnicode_->GetUnicode(code, text)) ||
           (!cidToUnicode_->IsEmpty() && GetCID(code, cid) && cidToUnicode_->GetUnicode(MakeCIDCode(cid), text));
}

bool GFEncodingComposite::UnicodeToCode(uint32_t unicode, GBuffer& bytes) {
    const GCharCode character = GFMakeUTF16Code(unicode);
    GBuffer utf16;
    character.ToUnicodeBuffer(utf16);
    GCharCode code;
    int32_t cid = 0;
    const auto writes = [&] { return Writes(utf16, code); };
    const bool isFound =
        (cmap_.IsUnicodeBased() && GetCID(code = character, cid) && writes()) ||
        (!unicodeToCID_->IsEmpty() && unicodeToCID_->GetCID(character, cid) && GetCode(cid, code) && writes()) ||
        (FindCodeOfCharacterGlyph(character, code) && writes()) || FindCodeOfVariant(character, utf16, code);
    if (!isFound) return false;
    code.ToBuffer(bytes);
    return true;
}

// Unlike GetCIDForGID, which asks for a code of the character, and so would come back to the question.
bool GFEncodingComposite::FindCodeOfCharacterGlyph(const GCharCode& character, GCharCode& code) {
    int32_t gid = 0, cid = 0;
    if (!HasFont() || !FindGIDOfText(character, gid)) return false;
    GCharCode unicode;
    if (cidToGIDMap_) {
        if (!cidToGIDMap_->FindCID(gid, cid)) return false;
    } else if (!TakesGlyphsFromText()) {
        if (!font_.GetCIDForGID(gid, cid)) return false;
    } else if (!IsIdentityCollection()) {
        if (unicodeToCID_->IsEmpty() || !FindTextOfGID(gid, unicode) || !unicodeToCID_->GetCID(unicode, cid))
            return false;
    } else if (!glyphsFromText_) {
        cid = gid;
    } else {
        // The numbers are those of the font that is missing.
        for (int32_t found = -1; !FindGIDThroughText(cid, found) || found != gid;) {
            if (++cid == kUsualGlyphCount) return false;
        }
    }
    return GetCode(cid, code);
}

// Collections have Latin letters twice, and a CMap may use those of the other width.
bool GFEncodingComposite::FindCodeOfVariant(const GCharCode& character, const GBuffer& utf16, GCharCode& code) {
    GArray<GCharCode> cids;
    if (!cidToUnicode_->IsEmpty()) cidToUnicode_->GetImp().GetCodes(character, cids);
    return std::any_of(cids.begin(), cids.end(), [&](const GCharCode& cid) {
        return GetCode(static_cast<int32_t>(cid.GetValue()), code) && Writes(utf16, code);
    });
}

bool GFEncodingComposite::CodeToGlyphName(const GCharCode& code, GBuffer& name) {
    GBuffer utf16;
    return CodeToUnicodeOrReplacement(code, utf16) && utf16.GetLength() == 2 &&
           ChooseGlyphName(GUnits16(utf16)[0], name);
}

void GFEncodingComposite::GlyphNameToCode(const GBuffer& name, GCharCode& code) {
    code.Clear();
    uint16_t unicode = GUnicodeEncoding::FindUnicode(name);
    if (!unicode) return;
    GBuffer bytes;
    UnicodeToCodeBytes(unicode, bytes);
    GetSingleCode(bytes, code);
}

bool GFEncodingComposite::GetReplacementCode(GCharCode& code) {
    const GCharCode question(uint16_t{'?'});
    int32_t cid = 0;
    GBuffer bytes;
    if (cmap_.IsUnicodeBased()) {
        code = question;
    } else if (!unicodeToCID_->IsEmpty() && unicodeToCID_->GetCID(question, cid) && GetCode(cid, code)) {
        return true;
    } else if (!HasToUnicode() || !toUnicode_->GetCode('?', bytes) || !GetSingleCode(bytes, code)) {
        code = GCharCode(0, 2);
    }
    return true;
}

// A CMap to Unicode doesn't tell a character from its vertical form.
void GFEncodingComposite::AdjustCodes(GBuffer& bytes) {
    GArray<GCharCode> codes;
    if (!cidToGIDMap_ || GetWritingMode() != 1 || !HasFont() || !IsTrueType() || !SplitCodes(bytes, codes)) return;
    for (GCharCode& code : codes) {
        int32_t gid = 0;
        GCharCode vertical;
        if (GetGID(code, gid) && GetVerticalForm(gid) != gid && GetCodeForGID(GetVerticalForm(gid), vertical)) {
            code = vertical;
        }
    }
    bytes.SetLength(0);
    AppendCodes(codes, bytes);
}

bool GFEncodingComposite::HasSharedCollection() const {
    static constexpr std::string_view kShared[] = {"GB1", "CNS1", "Japan1", "Japan2", "Korea1", "KR"};
    return registry_ == "Adobe" && std::ranges::find(kShared, ordering_) != std::end(kShared);
}

bool GFEncodingComposite::FindCodeOfSameCID(const GCharCode& code, GFEncodingComposite& source, GCharCode& own) {
    int32_t cid = 0, ownCID = 0;
    if (!source.GetCID(code, cid)) return false;
    if (GetCID(code, ownCID) && ownCID == cid) {
        own = code;
    } else if (!GetCode(cid, own)) {
        return false;
    }
    GBuffer utf16;
    return source.FindUnicode(code, utf16) ? Writes(utf16, own) : CheckGlyph(own) != 2;
}

int32_t GFEncodingComposite::ReEncodeFrom(const GBuffer& in, GFEncoding& sourceEncoding, GBuffer& out) {
    auto& source = static_cast<GFEncodingComposite&>(sourceEncoding);
    if (!HasSharedCollection() || source.registry_ != registry_ || source.ordering_ != ordering_) {
        return ReEncodeThroughUnicode(in, &source, out);
    }
    GArray<GCharCode> codes;
    if (!source.SplitCodes(in, codes)) return kFailed;
    out.SetLength(0);
    int32_t status = kExact;
    for (const GCharCode& code : codes) {
        if (GCharCode own; FindCodeOfSameCID(code, source, own)) {
            AppendCode(own, out);
            continue;
        }
        GBuffer bytes, converted;
        code.ToBuffer(bytes);
        int32_t converting = ReEncodeThroughUnicode(bytes, &source, converted);
        if (converting == kFailed) return kFailed;
        if (converting != kExact) status = kSubstituted;
        out += converted;
    }
    return status;
}

void GFEncodingComposite::ForEachCIDToGID(CIDGIDProcessor& processor) {
    GetFontRef();
    for (int32_t cid = 0; cid < kCIDCount; ++cid) {
        int32_t gid = 0;
        if (GetGIDForCID(cid, gid) && gid != 0) processor.Process(cid, gid);
    }
}

void GFEncodingComposite::BuildCIDToGIDMap() {
    if (cidToGIDMap_ || !HasFont()) return;
    if (IsIdentityCollection()) return SetCIDToGIDMap(std::make_unique<GFCIDToGIDMap>());
    CIDToGIDCreator creator;
    creator.Process(GFCMapCIDImp::kMaxCID, 0);  // every CID has an entry
    ForEachCIDToGID(creator);
    SetCIDToGIDMap(std::make_unique<GFCIDToGIDMap>(creator.GetData()));
}

void CIDToGIDCreator::Process(int32_t cid, int32_t gid) {
    while (data_.GetLength() < 2 * (cid + 1)) data_.AppendByte(0);
    char* const entry = data_.GetWritableData() + 2 * cid;
    entry[0] = static_cast<char>(gid >> 8);
    entry[1] = static_cast<char>(gid);
}
