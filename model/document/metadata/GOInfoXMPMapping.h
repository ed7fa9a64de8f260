#pragma once

#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/text/GNameKey.h"
#include "foundation/text/GString.h"
#include "model/document/metadata/GOXMPMetadata.h"

// Which property of an XMP packet says what an entry of the information dictionary says, and how values get across.

enum class GOXMPKind : int32_t { Date = 0, Languages = 1, OrderedArray = 2, Text = 3, UnorderedArray = 4 };

struct GOInfoXMPMapping {
    const char* key;
    GOXMPNamespace space;
    const char* property;
    GOXMPKind kind;

    // The rows of a key: none for most, two for Keywords.
    static std::vector<const GOInfoXMPMapping*> Find(GNameKey key);
    // Author and Keywords, whose texts are lists.
    static bool IsList(GNameKey key);

    // An array of either kind is read. A text is a list with commas, anything else a single item.
    GOXMPStatus ReadXMPList(const GOXMPMetadata& xmp, GArray<GString>& items) const;
    void WriteXMPList(GOXMPMetadata& xmp, const GArray<GString>& items) const;
    // The items of arrays are joined, and split, with commas. Of languages, x-default alone is written.
    GOXMPStatus ReadXMPValue(const GOXMPMetadata& xmp, GString& text) const;
    void WriteXMPValue(GOXMPMetadata& xmp, const GString& text) const;
};

// The value of the key's first row that has one.
GOXMPStatus GOReadXMPValue(GNameKey key, const GOXMPMetadata& xmp, GString& text);
// Into all rows of the key. The texts of Author and Keywords are split first.
void GOWriteXMPValue(GNameKey key, GOXMPMetadata& xmp, const GString& text);

// Items end at a comma or a semicolon that stands outside double quotes; two of these quotes stand for one. They are
// trimmed, and empty ones left out. Throws 1119504 for more than a packet may hold.
GArray<GString> GOSplitInfoList(const GString& text);
// With commas, and with quotes where the way back needs them.
GString GOJoinInfoList(const GArray<GString>& items);
