#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GDateTime.h"
#include "model/document/GODocument.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/errors/GOException.h"
#include "model/document/metadata/GODocumentMetadata.h"
#include "model/interactive/signatures/GOSignatureRequest.h"
#include "pdf/objects/document/GAUndoManager.h"

// Saving, and what a document says about itself. Only programs that call something here link the XMP toolkit.

GODocumentMetadata& GODocument::GetMetadata() {
    if (!metadata_) metadata_ = std::make_unique<GODocumentMetadata>(doc_);
    return *metadata_;
}

GOXMPMetadata* GODocument::GetXMPMetadata(bool create) {
    return GetMetadata().GetXMPMetadata(create);
}

const GOXMPMetadata* GODocument::GetPrivateXMP() {
    return GetMetadata().GetPrivateXMP();
}

GOXMPStatus GODocument::GetInfoValueFromXMP(GNameKey key, GString& text) {
    return GetMetadata().GetInfoValueFromXMP(key, text);
}

void GODocument::SetXMPValue(GNameKey key, const GString& text) {
    GetMetadata().SetXMPValue(key, text);
}

void GODocument::SetInfo(GNameKey key, const GString& text) {
    CheckPermissions(kGOModify);
    if (!GetMetadata().SetInfo(key, text)) throw GAExWrongObjectType();
}

bool GODocument::SyncInfoAndXMP() {
    return GetMetadata().SyncInfoAndXMP();
}

bool GODocument::IsPDFVT() {
    GString version;
    GetInfoValueFromXMP(GNameKey("GTS_PDFVTVersion"), version);
    return version == "PDF/VT-1" || version == "PDF/VT-2";
}

void GODocument::SetSignatureRequest(const GOSignatureRequest& request) {
    signatureRequest_ = std::make_shared<const GOSignatureRequest>(request);
}

// Damage that a step meets in the document is no reason not to save it as it is.
template <class Step>
static void PassOverDamage(Step&& step) {
    try {
        step();
    } catch (const GAExWrongObjectType&) {
    }
}

// Without a packet the PDF layer stamps the information dictionary itself.
void GODocument::StampMetadata() {
    if (!GetMetadata().MayModify() || !GetXMPMetadata(false)) return;
    GBuffer date;
    GDateTime(true).FormatPDF(date);
    const GString now(date.GetCString());
    const bool isPDFVT = IsPDFVT();
    if (isPDFVT) PassOverDamage([&] { DemoteDPartMetadata(); });
    // Recorded, the dates would cost what can be redone, for nothing if the save fails.
    const GAUndoSuspender suspender(doc_);
    if (isPDFVT) SetXMPValue(GNameKey("GTS_PDFVTModDate"), now);
    GetMetadata().SetInfo(GNameKey("ModDate"), now);
}

void GODocument::Save(const GADocSaveParams& params) {
    GSignal<GPair<GODocument*, const GADocSaveParams*>>::Get(GOSignalDocumentWillSave).Send({this, &params});
    PassOverDamage([&] { RefreshPageCount(); });
    GSignal<GODocument*>::Get(GOSignalDocumentWillChange).Send(this);
    const std::shared_ptr<const GOSignatureRequest> request = std::move(signatureRequest_);
    StampMetadata();
    ResetDerivedState(true);
    if (request) {
        GetImp().SaveAndSign(params, *request);
    } else {
        doc_.Save(params);
    }
    GSignal<GODocument*>::Get(GOSignalDocumentDidChange).Send(this);
}
