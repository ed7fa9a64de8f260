#include "model/interactive/fields/GOCachedFieldDict.h"

#include "foundation/messages/GException.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

GOCachedFieldDict::GOCachedFieldDict(const GADict& dict) : GAObjectCache(dict.GetDoc()), dict_(dict) {
    if (!IsValid()) ValidityChanged(false);
}

GOCachedFieldDict::GOCachedFieldDict(const GADoc& doc, GAStorage storage) : GAObjectCache(doc), dict_(doc, storage) {
    AppendToFields();
}

void GOCachedFieldDict::AppendToFields() {
    const GAArray fields = GOGetOrCreateAcroFormFields(GetDoc());
    index_ = fields.GetCount();
    fields.Append(dict_);
}

GADict GOCachedFieldDict::Fetch() const {
    GAArray fields;
    return index_ >= 0 && GOGetAcroFormFields(GetDoc(), fields) ? GAAsDict(fields.Get(index_)) : GADict();
}

// It runs inside saves and closes, which a failure to read the form must not break off.
void GOCachedFieldDict::ValidityChanged(bool valid) {
    try {
        if (valid) {
            dict_ = GetDict();
        } else {
            index_ = GOFindInFields(GetDoc(), dict_, index_);
        }
    } catch (const GException&) {
        index_ = -1;
    }
}

void GOCachedFieldDict::ReloadValue() {
    const GADict dict = GetDict();
    if (!dict.IsSet()) return;
    GAObject value = dict.Get(GNameKey("V"));
    if (value.GetType() == GAType::Dict && value.IsIndirect()) value.Reload();
}
