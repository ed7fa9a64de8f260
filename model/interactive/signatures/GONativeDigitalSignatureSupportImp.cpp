#include "model/interactive/signatures/GONativeDigitalSignatureSupportImp.h"

#include <vector>

#include "foundation/containers/GPair.h"
#include "foundation/geometry/GGeometry.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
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

// The work is done through a document object of its own; those of the caller have pages that must hear of it.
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

// Answers whether the page had any.
static bool RemoveWidgets(GOPage& page, const GADict& field) {
    GArray<std::unique_ptr<GOAnnotation>>& annotations = page.GetAnnotations();
    const int32_t count = annotations.GetCount();
    for (int32_t i = count - 1; i >= 0; --i) {
        GOAnnotation& annotation = *annotations[i];
        const GADict& dict = annotation.GetDict();
        const bool belongs = dict == field || dict.Get(GNameKey("Parent")) == field;
        if (belongs && annotation.GetSubtypeKind() == GOAnnotKind::Widget) page.RemoveAnnotation(annotation);
    }
    return annotations.GetCount() < count;
}

void GONativeDigitalSignatureSupportImp::RemoveSignatureField(const GADoc& doc, const GString& partialName) {
    GAArray fields;
    if (!GOGetAcroFormFields(doc, fields)) return;
    const GADict field = FindSignatureDict(fields, partialName);
    if (!field.IsSet()) return;
    std::vector<int32_t> changedPages;
    {
        GODocument document(doc, false);
        document.CheckPermissions(kGOModify);
        // Count is only what the file declares.
        for (int32_t i = 0; const GSharedObject<GOPage> page = FindPage(document, i); ++i) {
            if (RemoveWidgets(*page, field)) changedPages.push_back(i);
        }
        GOObjectFactory::Get()->GetFormManager(doc)->RemoveField(field);
        if (fields.GetCount() == 0) doc.GetCatalog().Remove(GNameKey("AcroForm"));
    }
    for (const int32_t index : changedPages) AnnouncePageChange(doc, index);
    GOSendSignatureMessage(GOSignalDidRemoveSignatureField, field);
}
