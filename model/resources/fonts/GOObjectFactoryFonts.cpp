#include <memory>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "fonts/access/programs/GFFontMMType1.h"
#include "fonts/formats/cmaps/GFCMapCID.h"
#include "foundation/GGuards.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOObjectFactoryTables.h"
#include "model/resources/fonts/GOFontManager.h"
#include "model/resources/fonts/GOFontNames.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The object factory's members for fonts: which kind a font dictionary is of, and where its program and CMaps come
// from.

namespace {

GString GetBaseFontName(const GADict& dict, bool stripSubsetPrefix) {
    const GAObject name = dict.Get(GNameKey("BaseFont"));
    if (name.GetType() != GAType::Name) return {};
    GBuffer bytes = name.ToName().GetName();
    if (stripSubsetPrefix) GOStripSubsetPrefix(bytes);
    return GODecodeFontName(bytes);
}

bool IsInstalled(GOObjectFactory& factory, const GString& name, GOFontKind kind) {
    GFFont font;
    return factory.FindInstalledFont(name, kind, font);
}

GOFontKind GetType0Kind(GOObjectFactory& factory, const GADict& dict) {
    const GAObject descendants = dict.Get(GNameKey("DescendantFonts"));
    if (descendants.GetType() == GAType::Array) {
        const GAObject descendant = descendants.ToArray().Get(0);
        const GAObject subtype =
            descendant.GetType() == GAType::Dict ? descendant.ToDict().Get(GNameKey("Subtype")) : GANull();
        if (GAIsName(subtype, "CIDFontType0")) return GOFontKind::Type0CFF;
        if (GAIsName(subtype, "CIDFontType2")) return GOFontKind::Type0TrueType;
    }
    const GString name = GetBaseFontName(dict, false);
    const bool isTrueType = !name.IsEmpty() && !IsInstalled(factory, name, GOFontKind::Type0CFF) &&
                            IsInstalled(factory, name, GOFontKind::Type0TrueType);
    return isTrueType ? GOFontKind::Type0TrueType : GOFontKind::Type0CFF;
}

// By the format of the embedded program. False when that doesn't tell.
bool GetKindOfProgram(const GADict& dict, GOFontKind& kind) {
    const GAObject value = dict.Get(GNameKey("FontDescriptor"));
    if (value.GetType() != GAType::Dict) return false;
    const GADict descriptor = value.ToDict();
    if (descriptor.Has(GNameKey("FontFile2"))) return kind = GOFontKind::TrueType, true;
    if (descriptor.Has(GNameKey("FontFile"))) return kind = GOFontKind::Type1, true;
    const GAObject program = descriptor.Get(GNameKey("FontFile3"));
    if (program.GetType() != GAType::Stream) return false;
    const GAObject format = program.ToStream().GetDict().Get(GNameKey("Subtype"));
    if (GAIsName(format, "Type1C")) return kind = GOFontKind::Type1, true;
    if (GAIsName(format, "CIDFontType0C")) return kind = GOFontKind::Type0CFF, true;
    return false;
}

// By what is installed under the font's name.
GOFontKind GetKindOfInstalled(GOObjectFactory& factory, const GString& name) {
    if (name.IsEmpty() || GOIsStandardFont(name)) return GOFontKind::Type1;
    for (GOFontKind kind : {GOFontKind::Type1, GOFontKind::Type0CFF, GOFontKind::MultipleMaster}) {
        if (IsInstalled(factory, name, kind)) return kind;
    }
    return IsInstalled(factory, name, GOFontKind::TrueType) ? GOFontKind::TrueType : GOFontKind::Type1;
}

bool FindByKind(const GString& name, GOFontKind kind, GFFont& font, const GFDesignCoordinates* coordinates) {
    GFParsedStreamManager& manager = GOFontManager::Get()->GetParsedStreamManager();
    const GFKinds& kinds = GFKinds::Get();
    GFParsedStream found;
    switch (kind) {
        case GOFontKind::MultipleMaster:
            if (!manager.FindMMFont(name, found) || !GFFontMMType1::IsCompatible(found)) return false;
            font = GFFontMMType1(found).CreateInstance(coordinates ? *coordinates : GFDesignCoordinates());
            return true;
        case GOFontKind::Type1:
            if (!manager.Find(name, kinds.fontOTFCFF, found, false) &&
                !manager.Find(name, kinds.fontType1, found, false)) {
                return false;
            }
            break;
        case GOFontKind::Type0CFF:
            if (!manager.Find(name, kinds.fontOTFCFF, found, true)) return false;
            break;
        case GOFontKind::TrueType:
        case GOFontKind::Type0TrueType:
            if (!manager.Find(name, kinds.fontTrueType, found, true)) return false;
            break;
        default:
            return false;
    }
    if (!GFFont::IsCompatible(found)) return false;
    font = GFFont(found);
    return true;
}

// The font of that name, or none.
void FindInCollection(const GFFontCollection& collection, GString wanted, GFFont& font) {
    GFNormalizeFontName(wanted);
    for (int32_t i = 0; i < collection.GetCount(); ++i) {
        const GFFont member = collection.GetFont(i);
        GArray<GString> names;
        member.GetNames(names);
        for (GString& name : names) {
            GFNormalizeFontName(name);
            if (name == wanted) {
                font = member;
                return;
            }
        }
    }
}

// Our own mark on programs whose glyphs may be painted but not taken out.
bool IsRestricted(const GAStream& stream) {
    const GAObject origin = stream.GetDict().Get(GNameKey("TQVM:Origin"));
    return origin.GetType() == GAType::Number && origin.ToNumber().GetInt() == 1;
}

}  // namespace

GOFontKind GOObjectFactory::GetFontKind(const GADict& dict) {
    const GAObject subtype = dict.Get(GNameKey("Subtype"));
    if (GAIsName(subtype, "Type0")) return GetType0Kind(*this, dict);
    if (GAIsName(subtype, "Type1")) return GOFontKind::Type1;
    if (GAIsName(subtype, "MMType1")) return GOFontKind::MultipleMaster;
    if (GAIsName(subtype, "Type3")) return GOFontKind::Type3;
    if (GAIsName(subtype, "TrueType")) return GOFontKind::TrueType;

    if (dict.Has(GNameKey("CharProcs"))) return GOFontKind::Type3;
    if (dict.Has(GNameKey("DescendantFonts"))) return GetType0Kind(*this, dict);
    GOFontKind kind;
    return GetKindOfProgram(dict, kind) ? kind : GetKindOfInstalled(*this, GetBaseFontName(dict, true));
}

bool GOObjectFactory::FindInstalledFont(const GString& name, GOFontKind kind, GFFont& font, int32_t useKind,
                                        const GFDesignCoordinates* coordinates, bool tryAliases) {
    bool isFound = FindByKind(name, kind, font, coordinates);
    if (!isFound && tryAliases) {
        for (const GString& alias : GOGetFontAliases(name)) {
            if ((isFound = FindByKind(alias, kind, font, coordinates))) break;
        }
    }
    if (isFound && (useKind == 0 || font.IsEmbeddingAllowed(useKind))) return true;
    font = GFFont();
    return false;
}

void GOObjectFactory::LoadEmbeddedFontProgram(const GAStream& stream, GFFont& font, const GString& name) {
    const GFParsedStream* cached = tables_->fontPrograms.Find(stream);
    if (!cached) {
        const std::unique_ptr<GInStream> data = stream.GetStream(true);
        GFParsedStream program(*data);
        if (GFFont::IsCompatible(program) && IsRestricted(stream)) program = GFFont(program, true);
        Change change(*tables_);
        tables_->fontPrograms.Insert(stream, program);
        cached = tables_->fontPrograms.Find(stream);
    }
    const GFParsedStream program = *cached;
    if (GFFont::IsCompatible(program)) {
        font = GFFont(program);
    } else if (GFFontCollection::IsCompatible(program)) {
        FindInCollection(GFFontCollection(program), name, font);
    }
}

void GOObjectFactory::CacheFontProgram(const GAStream& stream, const GFFont& font) {
    Change change(*tables_);
    tables_->fontPrograms.Insert(stream, font);
}

bool GOObjectFactory::FindCMapByName(const GString& name, GFCMapCID& cmap) {
    return GOFontManager::Get()->GetParsedStreamManager().FindCIDCMap(name, cmap);
}

// A CMap may build on another one, which is embedded too or known by its name. Failures are kept like successes: what
// failed once isn't tried again.
bool GOObjectFactory::LoadEmbeddedCMap(const GAObject& object, GFCMapCID& cmap) {
    cmap = GFCMapCID();
    if (const GFParsedStream* cached = tables_->cmaps.Find(object)) {
        cmap = GFCMapCID(*cached);
        return !cmap.IsEmpty();
    }
    const Making making(*tables_, object);
    if (!making) return false;
    if (object.GetType() == GAType::Name) {
        if (!FindCMapByName(GString(object.ToName().GetName().GetCString()), cmap)) cmap = GFCMapCID();
    } else if (object.GetType() == GAType::Stream) {
        if (!ReadCMap(object.ToStream(), cmap)) cmap = GFCMapCID();
    }
    tables_->cmaps.Insert(object, cmap);
    return !cmap.IsEmpty();
}

bool GOObjectFactory::ReadCMap(const GAStream& stream, GFCMapCID& cmap) {
    const std::unique_ptr<GInStream> data = stream.GetStream(true);
    const GFParsedStream parsed(*data);
    if (parsed.IsEmpty() || !GFCMapCID::IsCompatible(parsed)) return false;
    cmap = GFCMapCID(parsed);
    const GAObject base = stream.GetDict().Get(GNameKey("UseCMap"));
    GFCMapCID parent;
    std::string name;
    if (base.IsNull()) {
        if (!cmap.GetUseCMapName(name)) return true;
        if (!FindCMapByName(GString(name.c_str()), parent)) return false;
    } else if (!LoadEmbeddedCMap(base, parent)) {
        return false;
    }
    cmap.UseCMap(parent);
    return true;
}

void GOObjectFactory::TouchFontResource(GOFontResource& font) {
    Change change(*tables_);
    tables_->loadedFonts.Touch(font);
}
