#include "model/content/parsing/GOContentStream.h"

#include "foundation/containers/GArray.h"
#include "model/content/elements/GOContent.h"
#include "model/content/writing/GOContentGenerator.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/filters/GAFilterImps.h"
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
