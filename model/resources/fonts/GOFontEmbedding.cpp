#include "model/resources/fonts/GOFontEmbedding.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/access/programs/GFFontType1.h"
#include "fonts/formats/encodings/GFEncodingComposite.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GODocument.h"
#include "model/resources/fonts/GOFontEncoding.h"
#include "model/resources/fonts/GOFontNames.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "platform/files/GCopyStream.h"

namespace {

constexpr int32_t kCodes = 256;
constexpr int32_t kShowAndPrint = 1;  // a use of a font

// Writing PDF values.

void PutName(const GADict& dict, const char* key, const GBuffer& name) {
    dict.Put(GNameKey(key), GAName(dict.GetDoc(), name, GAStorage::Direct));
}

void PutNumber(const GADict& dict, const char* key, double value) {
    dict.Put(GNameKey(key), GANumber(dict.GetDoc(), value, GAStorage::Direct));
}

// Shares what is indirect. An empty one when original isn't set.
GADict Copy(const GADict& original, const GADoc& doc) {
    const GADict copy(doc, GAStorage::Indirect);
    GAShallowCloneStrategy sharing;
    if (original.IsSet()) sharing.CloneContents(original, copy, doc);
    return copy;
}

GAStream MakeStream(const GADict& dict, const GBuffer& data) {
    return GAStream(dict.GetDoc(), dict, data, {GAFlateFilterImp::Create(1, 1, 1, 8)}, false);
}

void StripSubsetTag(const GADict& dict, const char* key) {
    const GAObject value = dict.Get(GNameKey(key));
    if (value.GetType() != GAType::Name) return;
    GBuffer name = value.ToName().GetName();
    GOFontResource::StripSubsetPrefix(name);
    if (value.ToName().NotEquals(name)) PutName(dict, key, name);
}

void SetDescriptor(const GADict& described, const GADict& descriptor) {
    described.Put(GNameKey("FontDescriptor"), descriptor);
    StripSubsetTag(described, "BaseFont");
}

void SetDescendant(const GADict& font, const GADict& descendant) {
    const GAArray descendants(font.GetDoc(), GAStorage::Direct);
    descendants.Append(descendant);
    font.Put(GNameKey("DescendantFonts"), descendants);
    StripSubsetTag(font, "BaseFont");
}

// The program.

bool IsTrueType(const GFFont& font) {
    return font.CanBe(GFKinds::Get().fontTrueType);
}

// Variable fonts have their glyphs in a table that PDF doesn't know.
bool IsVariableCFF(const GFFont& font) {
    return GFFontOTFCFF::IsCompatible(font) && !GFHasSfntTable(font.GetImp(), kGFTableCFF);
}

bool MayEmbed(const GOLoadedFont& loaded, GOFontKind kind) {
    const GFFont& font = loaded.font;
    if (loaded.isStandIn || font.IsGlyphAccessRestricted() || !font.IsEmbeddingAllowed(kShowAndPrint)) return false;
    if (kind == GOFontKind::TrueType || kind == GOFontKind::Type0TrueType) return IsTrueType(font);
    return !IsTrueType(font) && !IsVariableCFF(font) && GFIsCIDFont(font) == (kind == GOFontKind::Type0CFF);
}

GBuffer ReadProgram(const GFFont& font) {
    std::unique_ptr<GInStream> stream;
    if (GFFontOTFCFF::IsCompatible(font)) {
        GFFontOTFCFF(font).GetCFFStream(stream);
    } else {
        GNameKey kind;
        font.GetFontProgram(stream, kind);
    }
    GBuffer bytes;
    GReadWholeStream(*stream, bytes);
    return bytes;
}

GADict DescribeProgram(const GADoc& doc, const GFFont& program, const GBuffer& bytes) {
    const GADict dict(doc, GAStorage::Direct);
    if (IsTrueType(program)) {
        PutNumber(dict, "Length1", bytes.GetLength());
    } else if (GFFontType1::IsCompatible(program)) {
        int32_t clear = 0, encrypted = 0, trailer = 0;
        if (!GFFontType1::GetSegmentLengths(*GFOpenBytes(GBuffer(bytes)), clear, encrypted, trailer))
            throw GFException(kGFNotType1);
        PutNumber(dict, "Length1", clear);
        PutNumber(dict, "Length2", encrypted);
        PutNumber(dict, "Length3", trailer);
    } else {
        PutName(dict, "Subtype", GFIsCIDFont(program) ? "CIDFontType0C" : "Type1C");
    }
    return dict;
}

struct Program {
    GAStream stream;
    GFFont font;  // read from the bytes of the stream, as any later reader will have it

    const char* GetKey() const {
        return IsTrueType(font) ? "FontFile2" : GFFontType1::IsCompatible(font) ? "FontFile" : "FontFile3";
    }
};

// Throws 700022 when the bytes that the font gives are no font.
Program WriteProgram(const GADoc& doc, const GFFont& installed) {
    GOObjectFactory& factory = *GOObjectFactory::Get();
    Program program{factory.FindWrittenFontProgram(doc, installed), GFFont()};
    if (program.stream.IsSet()) {
        factory.LoadEmbeddedFontProgram(program.stream, program.font, GString());
        return program;
    }
    const GBuffer bytes = ReadProgram(installed);
    program.font = GFFont(GFParsedStream(*GFOpenBytes(GBuffer(bytes))));
    program.stream = MakeStream(DescribeProgram(doc, program.font, bytes), bytes);
    factory.CacheFontProgram(program.stream, program.font, &installed);
    return program;
}

// The descriptor.

GADict CopyWithoutProgram(const GADict& described) {
    const GADict descriptor = Copy(GOFontDescriptor(described).dict, described.GetDoc());
    for (const char* key : GOFontDescriptor::kProgramKeys) descriptor.Remove(GNameKey(key));
    // These list the glyphs of a subset.
    for (const char* key : {"CharSet", "CIDSet"}) descriptor.Remove(GNameKey(key));
    StripSubsetTag(descriptor, "FontName");
    return descriptor;
}

int32_t GetFlags(const GFFont& font, bool isSymbolic) {
    using Descriptor = GOFontDescriptor;
    return (isSymbolic ? Descriptor::kSymbolic : Descriptor::kNonsymbolic) |
           font.IsFixedPitch() * Descriptor::kFixedPitch | font.IsSerif() * Descriptor::kSerif |
           font.IsScript() * Descriptor::kScript | font.IsItalic() * Descriptor::kItalic |
           font.IsSmallCap() * Descriptor::kSmallCap | font.IsForceBold() * Descriptor::kForceBold;
}

double GetCapHeight(const GFFont& font) {
    int32_t gid = 0;
    return font.GetGIDForGlyphName("H", 0, gid) ? font.GetGlyph(gid).GetBBox().y1 : font.GetAscent();
}

// What the PDF says stays. What it must say and doesn't, the font tells.
GADict MakeDescriptor(const GADict& described, const GFFont& font, const Program& program, bool isSymbolic) {
    const GADict descriptor = CopyWithoutProgram(described);
    const auto lacks = [&](const char* key, GAType type) { return descriptor.Get(GNameKey(key)).GetType() != type; };
    const auto supply = [&](const char* key, double value) {
        if (lacks(key, GAType::Number)) PutNumber(descriptor, key, std::round(value));
    };
    PutName(descriptor, "Type", "FontDescriptor");
    PutName(descriptor, "FontName", GOGetFontName(described, true));
    supply("Flags", GetFlags(font, isSymbolic));
    supply("ItalicAngle", font.GetItalicAngle());
    supply("Ascent", font.GetAscent());
    supply("Descent", font.GetDescent());
    supply("CapHeight", GetCapHeight(font));
    supply("StemV", font.GetStemV());
    if (lacks("FontBBox", GAType::Array)) {
        GRect box;
        font.GetBBox(box);
        descriptor.Put(GNameKey("FontBBox"), GAMakeNumbers(described.GetDoc(), {std::floor(box.x0), std::floor(box.y0),
                                                                                std::ceil(box.x1), std::ceil(box.y1)}));
    }
    descriptor.Put(GNameKey(program.GetKey()), program.stream);
    return descriptor;
}

// Simple fonts.

GCharCode MakeCode(int32_t byte) {
    return GCharCode(static_cast<uint8_t>(byte));
}

GArray<double> MeasureWidths(GFEncodingSimple& encoding) {
    GArray<double> widths;
    for (int32_t code = 0; code < kCodes; ++code) {
        widths.Append(encoding.GetCachedGlyph(static_cast<uint8_t>(code)).GetAdvanceWidth());
    }
    return widths;
}

// In an embedded Type 1 or CFF program a code has the glyph of exactly the name that the PDF gives it, or else that of
// the program's own encoding. Answers the codes that would so lose the glyph that they have now, with its name.
std::map<int32_t, GBuffer> FindMisledCodes(GFEncodingSimple& encoding, const GFFont& program) {
    GArray<int32_t> builtIn;
    program.GetBuiltInEncoding(builtIn);
    std::map<int32_t, GBuffer> misled;
    for (int32_t code = 0; code < kCodes; ++code) {
        int32_t gid = 0;
        std::string drawn, chosen;
        if (!encoding.GetGID(MakeCode(code), gid) || !encoding.GetFontRef().GetGlyphName(gid, 0, drawn)) continue;
        const auto byte = static_cast<uint8_t>(code);
        if (encoding.GetDifferences().Contains(byte) || GOIsNamedEncoding(encoding.GetBaseEncodingName())) {
            GBuffer name;
            encoding.GetGlyphNameOfByte(byte, name);
            chosen = name.GetView();
        } else if (code < builtIn.GetCount() && builtIn[code] >= 0) {
            program.GetGlyphName(builtIn[code], 0, chosen);
        }
        if (chosen != drawn) misled[code] = GBuffer(std::string_view(drawn));
    }
    return misled;
}

// Not set where the one that the PDF has will do.
GADict MakeEncoding(const GADoc& doc, GFEncodingSimple& encoding, const GFFont& program) {
    if (IsTrueType(program)) return {};
    std::map<int32_t, GBuffer> names = FindMisledCodes(encoding, program);
    if (names.empty()) return {};
    for (const auto& [code, name] : encoding.GetDifferences()) names.emplace(code, name);

    const GAArray differences(doc, GAStorage::Direct);
    for (const auto& [code, name] : names) {
        if (!names.contains(code - 1)) differences.Append(GANumber(doc, code, GAStorage::Direct));
        differences.Append(GAName(doc, name, GAStorage::Direct));
    }
    const GADict dict(doc, GAStorage::Direct);
    if (GOIsNamedEncoding(encoding.GetBaseEncodingName()))
        PutName(dict, "BaseEncoding", encoding.GetBaseEncodingName());
    dict.Put(GNameKey("Differences"), differences);
    return dict;
}

// Whether the codes are the font's own, and no Latin encoding.
bool IsSymbolic(const GFEncodingSimple& encoding) {
    const GBuffer& base = encoding.GetBaseEncodingName();
    if (base == "BuiltInEncoding") return IsTrueType(encoding.GetFontRef());
    return base == "SymbolEncoding" || base == "ZapfDingbatsEncoding";
}

// Composite fonts.

// Where the CIDs are the glyph numbers of a font that we don't have, the letters that are drawn are a guess.
bool KnowsItsGlyphs(const GOLoadedFont& loaded, const GFEncodingComposite& encoding) {
    if (encoding.IsEmptyFallback()) return false;
    if (encoding.IsIdentityCollection()) return !loaded.isAlias || encoding.HasToUnicode();
    if (IsTrueType(loaded.font)) return true;
    std::string registry, ordering;
    int32_t supplement = 0;
    if (GFFontType1::IsCompatible(loaded.font)) {
        GFFontType1(loaded.font).GetImp().GetCIDSystemInfo(registry, ordering, supplement);
    } else {
        GFFontCFF(loaded.font).GetImp().GetROS(registry, ordering, supplement);
    }
    return registry == encoding.GetRegistry() && ordering == encoding.GetOrdering();
}

// Up to the last CID that has a glyph; empty when none has.
GBuffer MakeGlyphMap(GFEncodingComposite& encoding) {
    CIDToGIDCreator creator;
    encoding.ForEachCIDToGID(creator);
    return creator.GetData();
}

}  // namespace

// The font itself stands in for a missing descendant: it has a name at least.
GADict GOGetDescribedFont(const GADict& font) {
    const GAObject fonts = font.Get(GNameKey("DescendantFonts"));
    const GADict descendant = GAAsDict(fonts.GetType() == GAType::Array ? fonts.ToArray().Get(0) : fonts);
    return descendant.IsSet() ? descendant : font;
}

bool GOHasFontProgram(const GADict& font) {
    const GADict descriptor = GOFontDescriptor(GOGetDescribedFont(font)).dict;
    return descriptor.IsSet() && std::ranges::any_of(GOFontDescriptor::kProgramKeys, [&](const char* key) {
               return descriptor.Get(GNameKey(key)).GetType() == GAType::Stream;
           });
}

bool GOEmbedSimpleFont(const GADict& font, GOFontKind kind, const GOLoadedFont& loaded, GFEncodingSimple& encoding) {
    if (!MayEmbed(loaded, kind) || GOIsSignFontMisencoded(font)) return false;
    const GADoc doc = font.GetDoc();
    GODocument::CheckPermissions(doc, kGOModify);
    const Program program = WriteProgram(doc, loaded.font);
    const GADict descriptor = MakeDescriptor(font, loaded.font, program, IsSymbolic(encoding));
    if (IsSymbolic(encoding)) {
        const int32_t flags = GAAsInt(descriptor.Get(GNameKey("Flags")), 0);
        PutNumber(descriptor, "Flags", (flags & ~GOFontDescriptor::kNonsymbolic) | GOFontDescriptor::kSymbolic);
    }
    const GADict names = MakeEncoding(doc, encoding, program.font);

    if (font.Get(GNameKey("Widths")).GetType() != GAType::Array) {
        font.Put(GNameKey("Widths"), GAMakeNumbers(doc, MeasureWidths(encoding)));
        PutNumber(font, "FirstChar", 0);
        PutNumber(font, "LastChar", kCodes - 1);
    }
    if (names.IsSet()) font.Put(GNameKey("Encoding"), names);
    SetDescriptor(font, descriptor);
    return true;
}

bool GOEmbedCompositeFont(const GADict& font, GOFontKind kind, const GOLoadedFont& loaded,
                          GFEncodingComposite& encoding) {
    const GADict original = GOGetDescribedFont(font);
    if (original == font || !MayEmbed(loaded, kind) || !KnowsItsGlyphs(loaded, encoding)) return false;
    const bool needsMap = IsTrueType(loaded.font);
    const GBuffer map = needsMap ? MakeGlyphMap(encoding) : GBuffer();
    if (needsMap && map.IsEmpty()) return false;

    const GADoc doc = font.GetDoc();
    GODocument::CheckPermissions(doc, kGOModify);
    const GADict descendant = Copy(original, doc);
    SetDescriptor(descendant, MakeDescriptor(original, loaded.font, WriteProgram(doc, loaded.font), true));
    descendant.Remove(GNameKey("CIDToGIDMap"));
    if (needsMap) descendant.Put(GNameKey("CIDToGIDMap"), MakeStream(GADict(doc, GAStorage::Direct), map));
    SetDescendant(font, descendant);
    return true;
}

bool GONamesItsCharacters(const GADict& font, GOFontKind kind) {
    // Every viewer has the standard fonts, with the encodings that are built into them.
    const bool isStandard = GOFontResource::IsStandardFont(GOGetFontNameText(font, false));
    if (font.Get(GNameKey("Encoding")).IsNull() && !isStandard) return false;
    GFEncodingSimple encoding;
    GOBuildEncoding(font, kind == GOFontKind::TrueType, GOLoadedFont(), encoding);
    GFCMapUnicode toUnicode;
    const bool hasToUnicode = encoding.GetToUnicode(toUnicode);
    encoding.ClearToUnicode();
    for (int32_t byte = 0; byte < kCodes; ++byte) {
        const GCharCode code = MakeCode(byte);
        GBuffer named, told;
        const bool isNamed = encoding.CodeToUnicode(code, named);
        const GBuffer* const name = encoding.GetDifferences().Find(static_cast<uint8_t>(byte));
        if (name && !(*name == ".notdef") && !(isNamed && GUnicodeEncoding::FindUnicode(*name))) return false;
        if (isNamed && hasToUnicode && toUnicode.GetUnicode(code, told) && !encoding.Writes(told, code)) return false;
    }
    return true;
}

void GORemoveFontProgram(const GADict& font) {
    GODocument::CheckPermissions(font.GetDoc(), kGOModify);
    const GADict described = GOGetDescribedFont(font);
    if (described == font) return SetDescriptor(font, CopyWithoutProgram(font));
    const GADict descendant = Copy(described, font.GetDoc());
    SetDescriptor(descendant, CopyWithoutProgram(described));
    descendant.Remove(GNameKey("CIDToGIDMap"));  // viewers would take it for that of the font that they choose
    SetDescendant(font, descendant);
}
