#pragma once

#include <cstdint>

#include "foundation/GArray.h"
#include "foundation/GString.h"
#include "platform/GPathName.h"

// Languages are known by short ids such as "enUS" and "deDE".

void GGetCurrentLanguage(GString& out);
// Makes a language current that has texts. For any other, "enUS" becomes current and the answer is false.
bool GSetCurrentLanguage(const GString& language);
// The languages that have texts, "enUS" first, then those of further language files.
GArray<GString> GGetAvailableLanguages();

// Translations come as string-table files (GStringFileReader) named PREFIX, a version of fixed length, and the language
// id, with the extension "LNG". A language's files are read the first time that it is asked for. Without a folder, none
// are looked for.
struct GLanguageFiles {
    GPathName folder;
    GString prefix;
    int32_t lowestVersion = 0;
    int32_t highestVersion = 0;
    int32_t versionDigits = 0;
    bool listForAvailableLanguages = false;
};
void GSetLanguageFiles(const GLanguageFiles& files);
bool GIsLanguageFile(const GPathName& file, const GLanguageFiles& files, const GString& language);
// Whether the language has texts, once its files have been read.
bool GLoadLanguageStringTable(const GString& language);
