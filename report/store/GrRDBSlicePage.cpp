#include "report/store/GrRDBSlicePage.h"

#include "model/content/elements/GOPageContent.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/logging/GrCurrentScope.h"
#include "report/records/GrRecord.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrStoredForm.h"

GrRDBSlicePage::GrRDBSlicePage(GOPage& page, GrRDBSliceDoc& owner)
    : GrRecordCollectionParent(&owner),
      owner_(owner),
      page_(&page),
      pageIndex_(page.GetIndex()),
      records_(std::make_unique<GrRecordCollection>(*this)) {
    SetTracking(true);
}

GrRDBSlicePage::GrRDBSlicePage(const GAObject& stored, GrRDBSliceDoc& owner)
    : GrRecordCollectionParent(&owner), owner_(owner), annotationKinds_(std::in_place) {
    const GrReadStep step(stored);
    const GADict dict = stored.ToDict();
    pageIndex_ = GrReadInt(dict, "PageIndex");
    ReadSignature(dict.Get(GNameKey("Signature")));
    if (const GAObject kinds = dict.Get(GNameKey("AnnotSignature")); kinds.GetType() == GAType::Array) {
        const GrReadStep list(kinds);
        const GAArray array = kinds.ToArray();
        for (int32_t i = 0; i < array.GetCount(); ++i) {
            const GANumber kind = array.GetNumber(i);
            GrReadStep(kind).Require();
            annotationKinds_->Append(kind.GetInt());
        }
    }
    const GAObject records = dict.Get(GNameKey("Records"));
    records_ = std::make_unique<GrRecordCollection>(records.GetType() == GAType::Array ? records : GAObject(), *this);
    SetTracking(true);
}

GrRDBSlicePage::~GrRDBSlicePage() = default;

GrReportDatabase& GrRDBSlicePage::GetReportDatabase() {
    return owner_.GetReportDatabase();
}

void GrRDBSlicePage::SetPageIndex(int32_t index) {
    if (index == pageIndex_) return;
    for (const auto& record : records_->GetRecords()) record->MovePage(GToInt32(int64_t{index} - pageIndex_));
    pageIndex_ = index;
    if (signature_) signature_->SetPageIndex(index);
    ++revision_;
}

// Signing parses the page. So a page isn't signed during a walk, which may hand the content on without keeping it.
bool GrRDBSlicePage::IsBeingWalked() const {
    return page_ && page_ == GOProcessingContext::GetCurrentPage();
}

bool GrRDBSlicePage::HasChangedContent() const {
    return page_ && page_->GetParsedContent() && page_->GetParsedContent()->IsChanged();
}

static uint32_t CountChanges(const GOPage& page) {
    return page.GetParsedContent() ? page.GetParsedContent()->GetChangeCount() : 0;
}

bool GrRDBSlicePage::HasChangedSinceSigning() const {
    return signature_ && page_ && signedChanges_ != CountChanges(*page_);
}

// Empty for a page that was taken away before it could be looked at.
GOPageSignature GrRDBSlicePage::ComputeSignature(GOPage* page) const {
    GOPageSignature signature;
    if (page && !page->GetPageDict().IsDead()) {
        page->ComputeContentSignature(signature, &owner_.GetPageSlices().GetStreamHashes());
    }
    signature.SetPageIndex(pageIndex_);
    return signature;
}

GOPageSignature GrRDBSlicePage::Sign() {
    GOPageSignature signature = ComputeSignature(page_.Get());
    signedChanges_ = page_ ? CountChanges(*page_) : 0;
    showsEdits_ = HasChangedContent();
    return signature;
}

const GOPageSignature& GrRDBSlicePage::GetSignature() {
    if (!signature_) {
        signature_ = Sign();
    } else if (isStale_ && page_) {
        RenewSignature();
    }
    return *signature_;
}

static GArray<int32_t> GetAnnotationKinds(GOPage& page) {
    GArray<int32_t> kinds;
    try {
        for (const auto& annotation : page.GetAnnotations()) kinds.Append(int32_t(annotation->GetSubtypeKind()));
    } catch (const GAException&) {
        // A walk doesn't meet those that can't be read either.
    }
    return kinds;
}

const GArray<int32_t>& GrRDBSlicePage::GetAnnotSignature() {
    if (!annotationKinds_) annotationKinds_ = page_ ? GetAnnotationKinds(*page_) : GArray<int32_t>();
    return *annotationKinds_;
}

void GrRDBSlicePage::RenewSignature() {
    GOPageSignature fresh = Sign();
    isStale_ = false;
    const bool isSame = signature_->Compare(fresh);
    signature_ = std::move(fresh);
    if (GArray<int32_t> kinds = GetAnnotationKinds(*page_); kinds != annotationKinds_) {
        annotationKinds_ = std::move(kinds);
        ++revision_;
    }
    if (isSame) return;
    ++revision_;
    for (const auto& record : records_->GetRecords()) record->RemoveIDsOfSignature();
    SetBase(base_);
}

// However it ends, the page is let go: its document may be about to go.
void GrRDBSlicePage::Unbind() {
    struct Releaser {
        GrRDBSlicePage& slice;
        ~Releaser() {
            if (slice.signature_) slice.signature_->ForgetObjects();
            slice.page_.Reset();
        }
    } releaser{*this};
    Finish();
    GetSignature();
    GetAnnotSignature();
}

void GrRDBSlicePage::UpdatePage(GOPage* page) {
    if (page_ == page) return;
    if (page_) Unbind();
    page_ = page;
    isStale_ = page && signature_;
    if (!isStale_) return;
    if (IsBeingWalked()) {
        SetBase(base_);
    } else {
        RenewSignature();
    }
}

void GrRDBSlicePage::EndWalk() {
    if (HasChangedSinceSigning()) isStale_ = true;
    if (page_ && page_->GetParsedContent()) Finish();
}

// IDs are resolved first: an object that was logged before and after an earlier finish is then one object again.
bool GrRDBSlicePage::Finish() {
    if (IsChanged() && HasChangedSinceSigning()) isStale_ = true;
    if (isStale_) GetSignature();
    if (!IsChanged()) return false;
    GetSignature();
    GetAnnotSignature();
    {
        const GrCurrentScope scope(*this);
        records_->ResolveIDs();
    }
    records_->Clean();
    SetChanged(false);
    ++revision_;
    return true;
}

void GrRDBSlicePage::CompareWith(GOPage& page) {
    showsEdits_ = false;
    GOPageSignature shown = ComputeSignature(&page);
    if (GetSignature().Compare(shown)) return;
    shown.ForgetObjects();
    signature_ = std::move(shown);
    annotationKinds_ = GetAnnotationKinds(page);
    for (const auto& record : records_->GetRecords()) record->RemoveAllIDs();
    ++revision_;
    SetBase(base_);
}

// The base's records lead on to those of its own bases, so the first of the line has to match as well.
bool GrRDBSlicePage::MatchesBase() {
    GrRDBSlicePage* root = base_.Get();
    while (root->base_) root = root->base_.Get();
    const auto matches = [&](const GOPageSignature& own) {
        return root->GetSignature().Compare(own) && base_->GetSignature().Compare(own);
    };
    if ((signature_ && !isStale_) || !IsBeingWalked() || HasChangedContent()) return matches(GetSignature());
    const auto twin = GMakeShared<GOPage>(page_->GetDocument(), page_->GetPageDict(), pageIndex_);
    return matches(ComputeSignature(twin.Get()));
}

bool GrRDBSlicePage::SetBase(GSharedObject<GrRDBSlicePage> base) {
    records_->SetBase(nullptr);
    base_ = std::move(base);
    if (!base_) return true;
    if (!MatchesBase()) return false;
    records_->SetBase(base_->records_.get());
    return true;
}

void GrRDBSlicePage::ReadSignature(const GAObject& stored) {
    const GrReadStep step(stored);
    const GAStream stream = stored.ToStream();
    GBuffer bytes;
    stream.GetData(bytes);
    step.Spend(bytes.GetLength());
    step.Require();
    signature_.emplace(bytes, GAAsInt(stream.GetDict().Get(GNameKey("Version")), 0));
}

GAObject GrRDBSlicePage::WriteSignature(const GADoc& target) {
    GBuffer bytes;
    int32_t version = 0;
    GetSignature().Serialize(bytes, version);
    const GADict dict(target, GAStorage::Direct);
    GrPutNumber(dict, "Version", version);
    return GAStream(target, dict, bytes, {GAFlateFilterImp::Create(1, 1, 1, 8)}, false);
}

GAObject GrRDBSlicePage::WriteToPDF(const GADoc& target) {
    Finish();
    const GADict dict = GrCreateTypedDict(target, "PageSlice", GAStorage::Indirect);
    GrPutNumber(dict, "PageIndex", pageIndex_);
    dict.Put(GNameKey("Signature"), WriteSignature(target));
    const GAArray kinds(target, GAStorage::Direct);
    for (int32_t kind : GetAnnotSignature()) kinds.Append(GANumber(target, kind, GAStorage::Direct));
    dict.Put(GNameKey("AnnotSignature"), kinds);
    const GrCurrentScope scope(*this);
    dict.Put(GNameKey("Records"), records_->WriteToPDF(target));
    return dict;
}
