#include "pdf/objects/values/GAIndirectEntry.h"

#include <vector>

#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

void GAMakeEntryIndirect(const GADict& holder, GNameKey key) {
    const GADict direct = GAAsDict(holder.Get(key));
    if (!direct.IsSet() || direct.IsIndirect()) return;
    std::vector<GNameKey> keys;
    GADictIterator entries(direct);
    for (GNameKey own; entries.NextKey(own);) keys.push_back(own);
    const GADict object(holder.GetDoc(), GAStorage::Indirect);
    for (const GNameKey own : keys) {
        const GAObject value = direct.Get(own);
        direct.Remove(own);
        object.Put(own, value);
    }
    holder.Put(key, object);
}
