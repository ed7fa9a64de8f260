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

bool IsInstalled(GOObjectFactory& factory, const GString& name, GOFontKind kind) {
    GFFont font;
    return factory.FindInstalledFont(name, kind, font);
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
    if (name.IsEmpty() || GOFontResource::IsStandardFont(name)) return GOFontKind::Type1;
    for (GOFontKind kind : {GOFontKind::Type1, GOFontKind::Type0CFF, GOFontKind::MultipleMaster}) {
        if (IsInstalled(factory, name, kind)) return kind;
    }
    GFFont font;
    if (!factory.FindInstalledFont(name, GOFontKind::Type0TrueType, font)) return GOFontKind::Type1;
    const bool isComposite = GOFontResource::NeedsCompositeFont(font, false, GString(), false);
    return isComposite ? GOFontKind::Type0TrueType : GOFontKind::TrueType;
}

bool FindProgram(GOFontKind kind, const GString& name, GFParsedStream& found) {
    GFParsedStreamManager& manager = GOFontManager::Get()->GetParsedStreamManager();
    const GFKinds& kinds = GFKinds::Get();
    switch (kind) {
        case GOFontKind::MultipleMaster:
            return manager.FindMMFont(name, found) && GFFontMMType1::IsCompatible(found);
        case GOFontKind::Type1:
            return manager.Find(name, kinds.fontOTFCFF, found, false) ||
                   manager.Find(name, kinds.fontType1, found, false);
        case GOFontKind::Type0CFF:
            // A Type 1 font for CIDs is embedded as CFF.
            return manager.Find(name, kinds.fontOTFCFF, found, true) ||
                   (manager.Find(name, kinds.fontType1, found, true) && GFFontType1::IsCompatible(found) &&
                    GFFontType1(found).IsCIDFont());
        case GOFontKind::TrueType:
        case GOFontKind::Type0TrueType:
            return manager.Find(name, kinds.fontTrueType, found, true);
        default:
            return false;
    }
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
    if (GAIsName(subtype, "Type0")) return GetType0FontKind(dict);
    if (GAIsName(subtype, "Type1")) return GOFontKind::Type1;
    if (GAIsName(subtype, "MMType1")) return GOFontKind::MultipleMaster;
    if (GAIsName(subtype, "Type3")) return GOFontKind::Type3;
    if (GAIsName(subtype, "TrueType")) return GOFontKind::TrueType;

    if (dict.Has(GNameKey("CharProcs"))) return GOFontKind::Type3;
    if (dict.Has(GNameKey("DescendantFonts"))) return GetType0FontKind(dict);
    GOFontKind kind;
    return GetKindOfProgram(dict, kind) ? kind : GetKindOfInstalled(*this, GOGetFontNameText(dict, true));
}

GOFontKind GOObjectFactory::GetType0FontKind(const GADict& dict) {
    const GAObject descendants = dict.Get(GNameKey("DescendantFonts"));
    if (descendants.GetType() == GAType::Array) {
        const GAObject descendant = descendants.ToArray().Get(0);
        const GAObject subtype =
            descendant.GetType() == GAType::Dict ? descendant.ToDict().Get(GNameKey("Subtype")) : GANull();
        if (GAIsName(subtype, "CIDFontType0")) return GOFontKind::Type0CFF;
        if (GAIsName(subtype, "CIDFontType2")) return GOFontKind::Type0TrueType;
    }
    const GString name = GOGetFontNameText(dict, false);
    const bool isTrueType = !name.IsEmpty() && !IsInstalled(*this, name, GOFontKind::Type0CFF) &&
                            IsInstalled(*this, name, GOFontKind::Type0TrueType);
    return isTrueType ? GOFontKind::Type0TrueType : GOFontKind::Type0CFF;
}

bool GOObjectFactory::FindInstalledFontByKind(GOFontKind kind, const GString& name, GFFont& font,
                                              const GFDesignCoordinates* coordinates) {
    GFParsedStream found;
    if (!FindProgram(kind, name, found)) return false;
    if (kind == GOFontKind::MultipleMaster) {
        found = GFFontMMType1(found).CreateInstance(coordinates ? *coordinates : GFDesignCoordinates());
    }
    if (!GFFont::IsCompatible(found)) return false;
    font = GFFont(found);
    return true;
}

bool GOObjectFactory::FindInstalledFont(const GString& name, GOFontKind kind, GFFont& font, int32_t useKind,
                                        const GFDesignCoordinates* coordinates, bool tryAliases) {
    bool isFound = FindInstalledFontByKind(kind, name, font, coordinates);
    if (!isFound && tryAliases) {
        for (const GString& alias : GOFontResource::GetStandardFontAliasList(name)) {
            if ((isFound = FindInstalledFontByKind(kind, alias, font, coordinates))) break;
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
        if (GFFontMMType1::IsCompatible(program)) program = GFFontMMType1(program).CreateInstance({});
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

void GOObjectFactory::CacheFontProgram(const GAStream& stream, const GFFont& font, const GFFont* installed) {
    Change change(*tables_);
    tables_->fontPrograms.Insert(stream, font, installed ? *installed : GFFont());
}

GAStream GOObjectFactory::FindWrittenFontProgram(const GADoc& doc, const GFFont& installed) {
    const GAObject stream = tables_->fontPrograms.FindCopyOf(installed, doc);
    return stream.IsSet() ? stream.ToStream() : GAStream();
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
