#pragma once

#include <cstdint>
#include <deque>

#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

// The texts in which a language says what it is called.
inline constexpr uint32_t kMessageNameInRomanScript = 921032;
inline constexpr uint32_t kMessageNameInJapaneseScript = 921033;

// Translations come as string-table files (GStringFileReader) in one folder. Their names are a prefix, a version of a
// fixed number of digits, and the id of the language, with the extension "LNG". Without a folder, none are looked for.
struct GLanguageFiles {
    GPathName folder;
    GString prefix;
    int32_t lowestVersion = 0;
    int32_t highestVersion = 0;
    int32_t versionDigits = 0;
    bool listForAvailableLanguages = false;
};
void GSetLanguageFiles(const GLanguageFiles& files);

// The language files that have been read, with what a menu of languages shows.
class GLanguageList {
  public:
    struct Entry {
        GPathName file;
        GString language;
        GString nameInRomanScript;
        GString nameInJapaneseScript;
    };

    static GLanguageList& GetGlobal();
    // Reads the file into the message tables unless that has been done. The entry stays where it is until Clear.
    const Entry& FindOrAdd(const GPathName& file);
    void Clear() { entries_.clear(); }

  private:
    std::deque<Entry> entries_;
};

// Both read a file into the message tables at most once. The second one does nothing unless the files are to be listed.
void GReadLanguageFiles(const GString& language);
void GReadAllLanguageFiles();

// Whether the name is that of a language's file; any language's when the id is empty.
bool GIsLanguageFile(const GPathName& file, const GLanguageFiles& files, const GString& language);
