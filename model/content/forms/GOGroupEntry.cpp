#include "model/content/forms/GOGroupEntry.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

static const GNameKey& GetGroupKey() {
    static const GNameKey key("Group");
    return key;
}

GAObject GOGroupEntry::Get(const char* key) const {
    const GADict group = GAFindDict(owner_, GetGroupKey());
    return group.IsSet() ? group.Get(GNameKey(key)) : GANull();
}

GADict GOGroupEntry::GetOrCreate() const {
    const GADoc doc = owner_.GetDoc();
    GADict group = GAFindDict(owner_, GetGroupKey());
    if (!group.IsSet()) {
        group = GADict(doc, GAStorage::Indirect);
        owner_.Put(GetGroupKey(), group);
    }
    if (!IsTransparency()) group.Put(GNameKey("S"), GAName(doc, GNameKey("Transparency"), GAStorage::Direct));
    return group;
}

bool GOGroupEntry::IsTransparency() const {
    return GAIsName(Get("S"), "Transparency");
}

void GOGroupEntry::Remove() const {
    owner_.Remove(GetGroupKey());
}

GOColorSpaceResource* GOGroupEntry::FindColorSpace() const {
    const GAObject entry = Get("CS");
    GOColorSpaceResource* const space = entry.IsNull() ? nullptr : GOObjectFactory::Get()->GetColorSpace(entry);
    return space && space->IsUniform() ? space : nullptr;
}

void GOGroupEntry::SetColorSpace(const GOColorSpaceResource* space) const {
    if (space) {
        GAObject object = space->GetPDFObject();
        object.CopyToDoc(owner_.GetDoc(), false);
        GetOrCreate().Put(GNameKey("CS"), object);
    } else if (const GADict group = GAFindDict(owner_, GetGroupKey()); group.IsSet()) {
        group.Remove(GNameKey("CS"));
    }
}

bool GOGroupEntry::GetFlag(const char* key) const {
    return GAAsBool(Get(key), false);
}

void GOGroupEntry::SetFlag(const char* key, bool on) const {
    GetOrCreate().Put(GNameKey(key), GABool(owner_.GetDoc(), on, GAStorage::Direct));
}
