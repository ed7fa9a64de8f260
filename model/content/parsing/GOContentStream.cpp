#include "model/content/parsing/GOContentStream.h"

#include <unordered_set>
#include <vector>

#include "foundation/containers/GArray.h"
#include "model/content/elements/GOContent.h"
#include "model/content/writing/GOContentGenerator.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

GAStream GOWriteContentStream(GOContent& content, GOResourceManager& resources, const GADict& oldDict, bool compress) {
    const GADoc doc = resources.GetDocument();
    GBuffer data;
    {
        GOContentGenerator generator(data, resources);
        content.Accept(generator);
    }
    const GADict dict(doc, GAStorage::Direct);
    GAShallowCloneStrategy sharing;
    oldDict.CopyEntriesTo(dict, sharing);
    for (const char* key : {"Name", "Length", "Filter", "DecodeParms", "F", "FFilter", "FDecodeParms", "Resources"}) {
        dict.Remove(GNameKey(key));
    }
    dict.Put(GNameKey("Resources"), resources.EnsureResourcesDict());
    resources.ClearChanged();
    GArray<GAFilter> filters;
    if (compress) filters.Append(GAFlateFilterImp::Create(1, 1, 1, 8));
    return GAStream(doc, dict, data, filters, false);
}

// Forms and Type 3 fonts are what looks there.
bool GOAreResourcesBorrowed(const GADict& resources) {
    std::unordered_set<GAObject, GAObjectIdentityHash> seen = {resources};
    std::vector<GADict> open = {resources};
    while (!open.empty()) {
        const GADict names = open.back();
        open.pop_back();
        for (const char* category : {"XObject", "Font"}) {
            const GADict entries = GAFindDict(names, category);
            if (!entries.IsSet()) continue;
            GNameKey name;
            GAObject value;
            for (GADictIterator entry(entries); entry.Next(name, value);) {
                const bool isStream = value.GetType() == GAType::Stream;
                if (!isStream && value.GetType() != GAType::Dict) continue;
                const GADict user = isStream ? value.ToStream().GetDict() : value.ToDict();
                const GAObject subtype = user.Get(GNameKey("Subtype"));
                if (subtype.GetType() != GAType::Name) continue;
                if (!subtype.ToName().EqualsText("Form") && !subtype.ToName().EqualsText("Type3")) continue;
                const GADict own = GAFindDict(user, "Resources");
                if (!own.IsSet()) return true;
                if (seen.insert(own).second) open.push_back(own);
            }
        }
    }
    return false;
}
