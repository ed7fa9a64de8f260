#include "model/interactive/fields/GOAcroForm.h"

#include <algorithm>

#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

GADict GOGetAcroForm(const GADoc& doc) {
    return doc.GetObjectFactory() ? GAAsDict(doc.GetCatalog().Get(GNameKey("AcroForm"))) : GADict();
}

static GADict GetOrCreateAcroForm(const GADoc& doc) {
    if (const GADict form = GOGetAcroForm(doc); form.IsSet()) return form;
    const GADict form(doc, GAStorage::Indirect);
    doc.GetCatalog().Put(GNameKey("AcroForm"), form);
    return form;
}

bool GOGetAcroFormFields(const GADoc& doc, GAArray& fields) {
    const GADict form = GOGetAcroForm(doc);
    if (!form.IsSet()) return false;
    const GAObject entry = form.Get(GNameKey("Fields"));
    if (entry.GetType() != GAType::Array) return false;
    fields = entry.ToArray();
    return true;
}

GAArray GOGetOrCreateAcroFormFields(const GADoc& doc) {
    GAArray fields;
    if (GOGetAcroFormFields(doc, fields)) return fields;
    fields = GAArray(doc, GAStorage::Indirect);
    GetOrCreateAcroForm(doc).Put(GNameKey("Fields"), fields);
    return fields;
}

int32_t GOFindInFields(const GADoc& doc, const GAObject& dict, int32_t near) {
    GAArray fields;
    if (!dict.IsSet() || !GOGetAcroFormFields(doc, fields)) return -1;
    const int32_t count = fields.GetCount();
    const int32_t start = std::clamp(near, 0, count);
    for (int32_t up = start, down = start - 1; up < count || down >= 0; ++up, --down) {
        if (up < count && fields.Get(up) == dict) return up;
        if (down >= 0 && fields.Get(down) == dict) return down;
    }
    return -1;
}

bool GOIsTopLevelField(const GADict& dict) {
    return dict.IsSet() && GOFindInFields(dict.GetDoc(), dict, INT32_MAX) >= 0;
}

GADict GOGetFieldKey(const GADict& dict) {
    if (GAArray fields; !GOGetAcroFormFields(dict.GetDoc(), fields) || GOIsTopLevelField(dict)) return dict;
    const GADict parent = GAAsDict(dict.Get(GNameKey("Parent")));
    return parent.IsSet() ? parent : dict;
}

void GOAddKid(const GADict& parent, const GADict& kid) {
    const GNameKey kids("Kids");
    if (parent.Get(kids).IsNull()) parent.Put(kids, GAArray(parent.GetDoc(), GAStorage::Indirect));
    parent.GetArray(kids).Append(kid);
    kid.Put(GNameKey("Parent"), parent);
}

int32_t GOGetSigFlags(const GADoc& doc) {
    const GADict form = GOGetAcroForm(doc);
    return form.IsSet() ? GAAsInt(form.Get(GNameKey("SigFlags")), 0) : 0;
}

void GOSetSigFlags(const GADoc& doc, int32_t flags) {
    GetOrCreateAcroForm(doc).Put(GNameKey("SigFlags"), GANumber(doc, flags, GAStorage::Direct));
}
