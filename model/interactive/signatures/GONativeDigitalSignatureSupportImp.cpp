#include "model/interactive/signatures/GONativeDigitalSignatureSupportImp.h"

#include <set>
#include <unordered_map>

#include "foundation/containers/GPair.h"
#include "foundation/geometry/GGeometry.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "model/interactive/GOAnnotKinds.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The fields' coming and going. Signing stands in GOSigning.cpp.

bool GODigitalSignatureSupportImp::IsFieldNamed(const GAObject& object, const GString& partialName) {
    const GADict dict = GAAsDict(object);
    if (!dict.IsSet()) return false;
    const GAObject name = dict.Get(GNameKey("T"));
    return name.GetType() == GAType::String && name.ToString().GetText() == partialName;
}

// The work is done behind the back of the caller's document objects, whose pages must hear of it.
static void AnnouncePageChange(const GADoc& doc, int32_t index) {
    GSignal<GPair<GADoc, long>>::Get(GASignalDidChangePage).Send({doc, index});
}

static GSharedObject<GOPage> FindPage(GODocument& document, int32_t index) {
    try {
        return document.GetPage(index);
    } catch (const GOSimpleException& failure) {
        if (failure.GetCode() != kGOPageNotAcquired) throw;
        return nullptr;
    }
}

void GONativeDigitalSignatureSupportImp::AddSignatureField(const GADoc& doc, const GString& partialName,
                                                           int32_t pageIndex, const std::array<int32_t, 4>& rect,
                                                           const GADict& appearance) {
    GADict dict;
    {
        GODocument document(doc, false);
        const GSharedObject<GOPage> page = FindPage(document, pageIndex);
        if (!page) return;
        document.CheckPermissions(kGOModify);
        auto widget = std::make_unique<GOAnnotWidget>(
            doc, GRect{double(rect[0]), double(rect[1]), double(rect[2]), double(rect[3])});
        if (GAObject looks = appearance; looks.IsSet()) {
            looks.CopyToDoc(doc, false);
            widget->SetAppearanceDict(looks.ToDict());
        }
        widget->SetField(GOObjectFactory::Get()->GetFormManager(doc)->CreateSignatureField(partialName, nullptr), true);
        dict = widget->GetDict();
        page->AddAnnotation(std::move(widget));
    }
    AnnouncePageChange(doc, pageIndex);
    GOSendSignatureMessage(GOSignalDidAddSignatureField, dict);
}

static GADict FindSignatureDict(const GAArray& fields, const GString& partialName) {
    for (int32_t i = fields.GetCount() - 1; i >= 0; --i) {
        const GADict dict = GAAsDict(fields.Get(i));
        const bool isNamed = GODigitalSignatureSupportImp::IsFieldNamed(dict, partialName);
        if (isNamed && GAIsName(dict.Get(GNameKey("FT")), "Sig")) return dict;
    }
    return {};
}

// Answers whether there were any.
static bool RemoveWidgets(const GAArray& annotations, const GADict& field) {
    const int32_t count = annotations.GetCount();
    for (int32_t i = count - 1; i >= 0; --i) {
        const GADict dict = GAAsDict(annotations.Get(i));
        const bool belongs = dict.IsSet() && (dict == field || dict.Get(GNameKey("Parent")) == field);
        if (belongs && GAIsName(dict.Get(GNameKey("Subtype")), "Widget")) annotations.Remove(i);
    }
    return annotations.GetCount() < count;
}

// Answers the places of the pages that had any. It goes by the tree's leaves: wrong counts hide pages from those who
// ask by index, or make billions of a few.
static std::set<int32_t> RemoveWidgetsFromPages(const GADoc& doc, const GADict& field) {
    const GNameKey key("Annots");
    const GADict root = GAFindDict(doc.GetCatalog(), "Pages");
    if (!root.IsSet()) return {};
    GOPagePlaces places(root);
    std::set<int32_t> changed;
    // Pages may share one array.
    std::unordered_map<GAObject, bool, GAObjectIdentityHash> hadWidgets;
    for (const GADict& page : GOGetAllPages(root)) {
        const GAObject annotations = page.Get(key);
        if (annotations.GetType() != GAType::Array) continue;
        const auto [had, isNew] = hadWidgets.try_emplace(annotations);
        if (isNew) had->second = RemoveWidgets(annotations.ToArray(), field);
        if (!had->second) continue;
        if (annotations.ToArray().GetCount() == 0) page.Remove(key);
        if (const int32_t place = places.Find(page); place >= 0) changed.insert(place);
    }
    return changed;
}

void GONativeDigitalSignatureSupportImp::RemoveSignatureField(const GADoc& doc, const GString& partialName) {
    GAArray fields;
    if (!GOGetAcroFormFields(doc, fields)) return;
    const GADict field = FindSignatureDict(fields, partialName);
    if (!field.IsSet()) return;
    GODocument::CheckPermissions(doc, kGOModify);
    const std::set<int32_t> changedPages = RemoveWidgetsFromPages(doc, field);
    GOObjectFactory::Get()->GetFormManager(doc)->RemoveField(field);
    if (fields.GetCount() == 0) doc.GetCatalog().Remove(GNameKey("AcroForm"));
    for (const int32_t index : changedPages) AnnouncePageChange(doc, index);
    GOSendSignatureMessage(GOSignalDidRemoveSignatureField, field);
}
