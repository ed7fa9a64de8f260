#include "model/interactive/fields/GOInteractiveFormManager.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/GLimits.h"
#include "model/document/GOObjectFactoryTables.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

GOInteractiveFormManager* GOObjectFactory::GetFormManager(const GADoc& doc) {
    auto& managers = tables_->formManagers;
    if (const auto found = managers.find(doc.GetObject()); found != managers.end()) return found->second.Get();
    const auto manager = GMakeShared<GOInteractiveFormManager>(doc);
    return (managers[doc.GetObject()] = manager).Get();
}

GOInteractiveFormField* GOObjectFactory::GetFormField(const GADict& dict) {
    return dict.IsSet() ? GetFormManager(dict.GetDoc())->GetField(dict).Get() : nullptr;
}

GOInteractiveFormManager::GOInteractiveFormManager(const GADoc& doc) : GAObjectCache(doc) {
    Subscribe(GOSignalDidRemoveSignatureField);
}

void GOInteractiveFormManager::OnMessage(int32_t, const GADocDigSignatureMessage& message) {
    if (message.doc == GetDoc()) GetKnown().erase(message.field);
}

void GOInteractiveFormManager::ValidityChanged(bool) {
    for (const auto& [dict, field] : known_) unkeyed_.push_back(field);
    known_.clear();
}

GOInteractiveFormManager::Index& GOInteractiveFormManager::GetKnown() {
    for (; !unkeyed_.empty(); unkeyed_.pop_back()) {
        if (const GADict dict = unkeyed_.back()->GetDict(); dict.IsSet()) known_.emplace(dict, unkeyed_.back());
    }
    return known_;
}

GOInteractiveFormManager::Field GOInteractiveFormManager::GetField(const GADict& dict) {
    return GetField(dict, [&](const GADict& wanted) {
        const int32_t index = GOFindInFields(GetDoc(), wanted, lastFound_);
        if (index >= 0) lastFound_ = index;
        return index;
    });
}

// Goes up to the first field that is known or is none, and makes those below it from the top down. A ring of parents is
// cut where it closes.
GOInteractiveFormManager::Field GOInteractiveFormManager::GetField(const GADict& dict, const Locator& locate) {
    Index& known = GetKnown();
    std::vector<std::pair<GADict, int32_t>> missing;
    Field field;
    for (GADict next = dict; next.IsSet(); next = GAAsDict(next.Get(GNameKey("Parent")))) {
        const int32_t index = locate(next);
        if (index < 0 || std::ranges::any_of(missing, [&](const auto& below) { return below.first == next; })) break;
        if (const auto found = known.find(next); found != known.end()) {
            field = found->second;
            field->dict_.NoteIndex(index);
            break;
        }
        if (next.Get(GNameKey("FT")).GetType() != GAType::Name) break;
        if (std::ssize(missing) == kMaxFieldDepth) throw GAExWrongObjectType();
        missing.emplace_back(next, index);
    }
    for (; !missing.empty(); missing.pop_back()) {
        const auto& [next, index] = missing.back();
        field = GOInteractiveFormField::Create(next, field);
        field->dict_.NoteIndex(index);
        known.emplace(next, field);
    }
    return field;
}

GArray<GOInteractiveFormManager::Field> GOInteractiveFormManager::FindFields(const GBuffer& type,
                                                                             GOWidgetFilter filter) {
    GAArray fields;
    if (!GOGetAcroFormFields(GetDoc(), fields)) return {};
    std::unordered_map<GAObject, int32_t, GAObjectIdentityHash> places;
    for (int32_t i = 0; i < fields.GetCount(); ++i) places.emplace(fields.Get(i), i);
    const Locator locate = [&](const GADict& dict) {
        const auto found = places.find(dict);
        return found == places.end() ? -1 : found->second;
    };
    const auto passes = [&](const GOInteractiveFormField& field) {
        if (filter == GOWidgetFilter::All) return true;
        const bool hasWidgets = field.HasWidgets([&](const GADict& kid) { return locate(kid) >= 0; });
        return filter == (hasWidgets ? GOWidgetFilter::With : GOWidgetFilter::Without);
    };

    GArray<Field> found;
    for (int32_t i = 0; i < fields.GetCount(); ++i) {
        try {
            const Field field = GetField(GAAsDict(fields.Get(i)), locate);
            if (field && field->GetFieldType() == type && passes(*field)) found.Append(field);
        } catch (const GAExWrongObjectType&) {
            // One broken field must not hide the others.
        }
    }
    return found;
}

GSharedObject<GOSignatureField> GOInteractiveFormManager::CreateSignatureField(const GString& partialName,
                                                                               const Field& parent) {
    const auto field = GMakeShared<GOSignatureField>(GetDoc(), parent, partialName);
    GetKnown().emplace(field->GetDict(), field);
    return field;
}

static GAArray GetKids(const GADict& dict) {
    const GAObject kids = dict.IsSet() ? dict.Get(GNameKey("Kids")) : GANull();
    return kids.GetType() == GAType::Array ? kids.ToArray() : GAArray();
}

static void LeaveParent(const GADict& dict) {
    const GADict parent = GAAsDict(dict.Get(GNameKey("Parent")));
    const GAArray siblings = GetKids(parent);
    if (!siblings.IsSet()) return;
    siblings.RemoveObject(dict);
    if (siblings.GetCount() == 0) parent.Remove(GNameKey("Kids"));
}

void GOInteractiveFormManager::RemoveField(const GADict& dict) {
    const GAArray fields = GOGetAcroForm(GetDoc()).ToDict().GetArray(GNameKey("Fields"));
    std::unordered_set<GAObject, GAObjectIdentityHash> removed{dict};
    for (std::vector<GADict> waiting{dict.ToDict()}; !waiting.empty();) {
        const GADict next = waiting.back();
        waiting.pop_back();
        LeaveParent(next);
        GetKnown().erase(next);
        const GAArray kids = GetKids(next);
        if (!kids.IsSet() || kids == fields) continue;
        for (int32_t i = kids.GetCount() - 1; i >= 0; --i) {
            if (const GADict kid = GAAsDict(kids.Get(i)); kid.IsSet() && removed.insert(kid).second)
                waiting.push_back(kid);
            kids.Remove(i);
        }
    }
    for (int32_t i = fields.GetCount() - 1; i >= 0; --i) {
        if (removed.contains(fields.Get(i))) fields.Remove(i);
    }
}
