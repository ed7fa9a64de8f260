#include "model/content/parsing/GOContentStream.h"

#include "foundation/containers/GArray.h"
#include "model/content/elements/GOContent.h"
#include "model/content/writing/GOContentGenerator.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GAValues.h"

GAStream GOWriteContentStream(GOContent& content, GOResourceManager& resources, const GADict& oldDict, bool compress) {
    const GADoc doc = resources.GetDocument();
    GBuffer data;
    {
        GOContentGenerator generator(data, resources);
        content.Accept(generator);
    }
    const GADict dict(doc, GAStorage::Direct);
    GNameKey entry;
    GAObject value;
    // Indirect values stay the same objects: a copy of the form's layer would be another layer.
    for (GADictIterator entries(oldDict); entries.Next(entry, value);) {
        if (entry == GNameKey("Resources")) continue;
        value.CopyToDoc(doc, false);
        dict.Put(entry, value);
    }
    for (const char* key : {"Name", "Length", "Filter", "DecodeParms", "F", "FFilter", "FDecodeParms"}) {
        dict.Remove(GNameKey(key));
    }
    dict.Put(GNameKey("Resources"), resources.EnsureResourcesDict());
    resources.ClearChanged();
    GArray<GAFilter> filters;
    if (compress) filters.Append(GAFlateFilterImp::Create(1, 1, 1, 8));
    return GAStream(doc, dict, data, filters, false);
}
