#include "foundation/messages/GStringTables.h"

#include <algorithm>
#include <list>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/messages/GLanguageFiles.h"
#include "foundation/text/GHexText.h"

struct GBuiltInStrings {
    const char* encodingName;
    const GDefaultString* strings;
    int32_t count;
    bool isHex;

    const char* Find(uint32_t id) const {
        uint32_t current = UINT32_MAX;
        for (int32_t i = 0; i < count; ++i) {
            current = strings[i].id == -1 ? current + 1 : static_cast<uint32_t>(strings[i].id);
            if (current == id) return strings[i].text;
        }
        return nullptr;
    }
    GString MakeText(const char* text) const {
        GBuffer bytes;
        if (isHex) {
            GHexDecodeText(text, static_cast<int32_t>(std::strlen(text)), bytes);
        } else {
            bytes = text;
            GConvertLineEnds(bytes);
        }
        return GString(bytes, GGetEncodingByName(GBuffer::Borrow(encodingName)), true);
    }
};

struct GStringTable {
    explicit GStringTable(const GString& language) : name(language) {}

    GString name;
    std::vector<GBuiltInStrings> builtIn;
    GHashMap<uint32_t, GString> texts;

    bool Find(uint32_t id, GString& out) const {
        if (const GString* text = texts.Find(id)) {
            out = *text;
            return true;
        }
        for (const GBuiltInStrings& table : builtIn) {
            if (const char* text = table.Find(id)) {
                out = table.MakeText(text);
                return true;
            }
        }
        return false;
    }
};

namespace {

const char* const kEnglish = "enUS";
const char* const kNeutral = "Neutral";

struct Registry {
    std::list<GStringTable> languages;  // in the order in which they came; a handful
    GString current = kEnglish;

    GStringTable* Find(const GString& name) {
        auto found =
            std::find_if(languages.begin(), languages.end(), [&](const GStringTable& l) { return l.name == name; });
        return found == languages.end() ? nullptr : &*found;
    }
    GStringTable& GetOrAdd(const GString& name) {
        GStringTable* found = Find(name);
        return found ? *found : languages.emplace_back(name);
    }
};

Registry& GetRegistry() {
    static auto* registry = new Registry;
    return *registry;
}

}  // namespace

int32_t GRegisterDefaultStrings(const GString& language, const char* encodingName, const GDefaultString* table,
                                int32_t count, bool hex) {
    std::vector<GBuiltInStrings>& tables = GetRegistry().GetOrAdd(language).builtIn;
    // A module that starts again brings its table again.
    bool isKnown = std::any_of(tables.begin(), tables.end(), [&](const auto& known) { return known.strings == table; });
    if (!isKnown) tables.push_back({encodingName, table, count, hex});
    return count;
}

void GStringTablesTerminate() {
    GetRegistry() = Registry();
    GSetLanguageFiles({});
}

bool GFindString(uint32_t id, GString& out) {
    Registry& registry = GetRegistry();
    for (const GString& language : {GString(kNeutral), registry.current, GString(kEnglish)}) {
        const GStringTable* found = registry.Find(language);
        if (found && found->Find(id, out)) return true;
    }
    out.Clear();
    return false;
}

GString GGetString(uint32_t id) {
    GString text;
    GFindString(id, text);
    return text;
}

bool GFindStringForLanguage(const GString& language, uint32_t id, GString& out) {
    if (GLoadLanguageStringTable(language) && GetRegistry().Find(language)->Find(id, out)) return true;
    out.Clear();
    return false;
}

GString GGetStringForLanguage(const GString& language, uint32_t id) {
    GString text;
    GFindStringForLanguage(language, id, text);
    return text;
}

GStringTable* GGetStringTableForLanguage(const GString& language) {
    return &GetRegistry().GetOrAdd(language);
}

void GSetString(GStringTable* table, uint32_t id, const GString& text) {
    table->texts.Put(id, text);
}

void GSetString(const GString& language, uint32_t id, const GString& text) {
    GSetString(GGetStringTableForLanguage(language), id, text);
}

void GSetStringIfAbsent(GStringTable* table, uint32_t id, const GString& text) {
    GString known;
    if (!table->Find(id, known)) GSetString(table, id, text);
}

void GGetCurrentLanguage(GString& out) {
    out = GetRegistry().current;
}

bool GSetCurrentLanguage(const GString& language) {
    bool hasTexts = GLoadLanguageStringTable(language);
    GetRegistry().current = hasTexts ? language : GString(kEnglish);
    return hasTexts;
}

bool GLoadLanguageStringTable(const GString& language) {
    if (!GetRegistry().Find(language)) GReadLanguageFiles(language);
    return GetRegistry().Find(language);
}

GArray<GString> GGetAvailableLanguages() {
    GReadAllLanguageFiles();
    GArray<GString> names{kEnglish};
    for (const GStringTable& language : GetRegistry().languages) {
        if (language.name != kNeutral) names.AppendIfAbsent(language.name);
    }
    return names;
}
