#include "model/document/catalog/GOOutputIntent.h"

#include "pdf/objects/values/GAValues.h"

std::vector<GADict> GOGetOutputIntents(const GADoc& doc) {
    std::vector<GADict> intents;
    const GAObject value = doc.GetCatalog().Get(GNameKey("OutputIntents"));
    const GAArray array = value.GetType() == GAType::Array ? value.ToArray() : GAArray();
    for (int32_t i = 0; array.IsSet() && i < array.GetCount(); ++i) {
        if (const GAObject intent = array.Get(i); intent.GetType() == GAType::Dict) intents.push_back(intent.ToDict());
    }
    return intents;
}

GAObject GOOutputIntentGetDestProfile(const GADict& intent) {
    return intent.Get(GNameKey("DestOutputProfile"));
}

bool GOOutputIntentGetSubtype(const GADict& intent, GBuffer& subtype) {
    const GAObject value = intent.Get(GNameKey("S"));
    const bool isName = value.GetType() == GAType::Name;
    subtype = isName ? value.ToName().GetName() : GBuffer();
    return isName;
}
