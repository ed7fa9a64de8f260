#pragma once

#include <cstdint>
#include <iterator>

#include "foundation/text/GString.h"

template <class T>
class GArray;
struct GStringTable;

// The message tables. Every text that the system shows has a number and is looked up in the tables of "Neutral" (texts
// that no language changes), of the current language, and of "enUS".
//
// Each module registers its built-in table when it starts. That costs nothing but remembering where the table lies: no
// text is made until somebody asks for it. Texts that are set one by one, from files of other languages, go before all
// built-in ones of their language. Registering and setting are for the start of the program; look-ups change nothing.

// An id of -1 is the one before plus one.
struct GDefaultString {
    int32_t id;
    const char* text;
};

// Registers a built-in table, which must live as long as the process does, like the name of its encoding. An id that
// the language has already keeps its text. Returns the count. With hex, the texts are spelt in hexadecimal digits.
int32_t GRegisterDefaultStrings(const GString& language, const char* encodingName, const GDefaultString* table,
                                int32_t count, bool hex = false);
// The foundation's own texts.
void GRegisterFoundationStrings();
// Forgets all tables; the current language is "enUS" again.
void GStringTablesTerminate();

// Empty when no table has the text.
GString GGetString(uint32_t id);
bool GFindString(uint32_t id, GString& out);
// From the tables of that language alone.
GString GGetStringForLanguage(const GString& language, uint32_t id);
bool GFindStringForLanguage(const GString& language, uint32_t id, GString& out);

// A language that has no table gets an empty one. Tables live until GStringTablesTerminate.
GStringTable* GGetStringTableForLanguage(const GString& language);
void GSetString(GStringTable* table, uint32_t id, const GString& text);
void GSetString(const GString& language, uint32_t id, const GString& text);
void GSetStringIfAbsent(GStringTable* table, uint32_t id, const GString& text);

// Languages are known by short ids such as "enUS" and "deDE".
void GGetCurrentLanguage(GString& out);
// Whether the language has texts; its files are looked for when it has none yet.
bool GLoadLanguageStringTable(const GString& language);
// Makes a language current that has texts. For any other, "enUS" becomes current and the answer is false.
bool GSetCurrentLanguage(const GString& language);
// The languages that have texts, "enUS" first.
GArray<GString> GGetAvailableLanguages();
