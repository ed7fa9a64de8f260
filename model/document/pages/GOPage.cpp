#include "model/document/pages/GOPage.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GLimits.h"
#include "foundation/signals/GProgress.h"
#include "foundation/signals/GSignal.h"
#include "model/content/elements/GOPageContent.h"
#include "model/content/forms/GOGroupEntry.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/processing/GOProcessOnceContent.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/GODocument.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/errors/GOHandles.h"
#include "model/document/pages/GOPageImp.h"
#include "model/document/pages/GOPageTree.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReportDatabase.h"
#include "visitors/GOPageSignature.h"
#include "visitors/GOVisitGuard.h"

GOPage::GOPage(GODocument& document, const GADict& dict, int32_t index)
    : index_(index), dict_(dict), document_(document.GetLink()) {
    UpdateDefaultColorSpaces();
}

// Only a page's place in the tree goes on the record: viewing modes change the page itself off it, and have to find the
// same page after a redo.
static GADict MakeBlankPage(const GADoc& doc, const GRect& mediaBox) {
    const GAUndoSuspender suspender(doc);
    const GADict dict(doc, GAStorage::Indirect);
    const GAArray box(doc, GAStorage::Direct);
    box.SetRect(mediaBox);
    dict.Put(GNameKey("Type"), GAName(doc, GNameKey("Page"), GAStorage::Direct));
    dict.Put(GNameKey("Resources"), GADict(doc, GAStorage::Direct));
    dict.Put(GOPage::GetBoxKey(GOBox::Media), box);
    return dict;
}

GOPage::GOPage(GODocument& document, const GRect& mediaBox)
    : GOPage(document, MakeBlankPage(document.GetGADoc(), mediaBox), -1) {}

GOPage::GOPage(const GOPage& source, GOCloneStrategy& strategy)
    : GOObject(source),
      GRefCount(),
      GOContainer(source, strategy),
      GOTransparencyGroup(),
      index_(-1),
      dict_(source.dict_),
      document_(source.document_) {}

GOPage::~GOPage() = default;

GOClone GOPage::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOPage>(*this, strategy);
}

GODocument& GOPage::GetDocument() const {
    const std::shared_ptr<GODocument> document = document_.lock();
    GOCheckAlive(document ? dict_ : GADict());
    return *document;
}

// The null object unless the page is in that mode and keeps the entry there.
GAObject GOPage::GetViewModeEntry(const char* mode, const char* key) const {
    const GADict modes = GetViewModeDict();
    if (!modes.IsSet() || !modes.Has(GNameKey(mode))) return {};
    return modes.Get(GNameKey(key));
}

// A box that isn't four numbers counts as absent.
static bool ReadRect(const GAObject& value, GRect& rect) {
    if (value.GetType() != GAType::Array) return false;
    try {
        value.ToArray().GetRect(rect);
        return true;
    } catch (const GAException&) {
        return false;
    }
}

const GNameKey& GOPage::GetBoxKey(GOBox box) {
    static const GNameKey media("MediaBox"), crop("CropBox"), art("ArtBox"), trim("TrimBox"), bleed("BleedBox");
    switch (box) {
        case GOBox::Crop:
            return crop;
        case GOBox::Art:
            return art;
        case GOBox::Trim:
            return trim;
        case GOBox::Bleed:
            return bleed;
        default:
            return media;
    }
}

static bool IsInherited(GOBox box) {
    return box == GOBox::Media || box == GOBox::Crop;
}

bool GOPage::HasBoxInTree(GOBox box) const {
    const GNameKey& key = GetBoxKey(box);
    if (!IsInherited(box)) return dict_.Get(key).GetType() == GAType::Array;
    return GOFindInheritedEntry(dict_, key, GAType::Array).GetType() == GAType::Array;
}

// Only the media box and the crop box are inherited. What is missing is taken to be as large as the next larger box.
GRect GOPage::ReadBox(GOBox box) const {
    const GNameKey& key = GetBoxKey(box);
    GRect rect;
    GADict node = dict_;
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (ReadRect(node.Get(key), rect)) return rect;
        if (!IsInherited(box)) break;
        node = GOGetPageTreeParent(node);
    }
    if (box == GOBox::Media) return {};
    return GetBox(GOPageBoxFallback().GetFallback(box), false, GOPageSpace::User);
}

GRect GOPage::GetBox(GOBox box, bool clipToMediaBox, GOPageSpace space) const {
    GOCheckAlive(dict_);
    GRect rect;
    const GAObject own = box == GOBox::Crop ? GetViewModeEntry("UsingAltCropBox", "CropBox") : GAObject();
    if (!own.IsSet()) {
        rect = ReadBox(box);
    } else if (!ReadRect(own, rect)) {
        rect = ReadBox(GOBox::Media);
    }
    if (clipToMediaBox && box != GOBox::Media) {
        const GRect media = ReadBox(GOBox::Media);
        rect = {std::max(rect.x0, media.x0), std::max(rect.y0, media.y0), std::min(rect.x1, media.x1),
                std::min(rect.y1, media.y1)};
        if (rect.x0 > rect.x1 || rect.y0 > rect.y1) rect = {};
    }
    if (space == GOPageSpace::Page) rect.Transform(GetPageMatrix());
    return rect;
}

GMatrix GOPage::GetPageMatrix() const {
    return GOComputePageMatrix(*this, GetRotate(), GetUserUnit());
}

double GOPage::GetUserUnit() const {
    return std::max(GAAsReal(dict_.Get(GNameKey("UserUnit")), 1), 1.0);
}

int32_t GOPage::GetRotate() const {
    GOCheckAlive(dict_);
    const GAObject rotate = GOFindInheritedEntry(dict_, GNameKey("Rotate"), GAType::Number);
    if (rotate.GetType() != GAType::Number) return 0;
    // What is no angle turns nothing.
    const double degrees = rotate.ToNumber().GetReal();
    return std::abs(degrees) < INT32_MAX ? int32_t(degrees) : 0;
}

// What the page's own resources lack is looked for in those of the nodes above it, nearest first.
GOResourceManager* GOPage::GetResourceManager() {
    if (resources_) return resources_.get();
    const GADoc& doc = GetDocument().GetGADoc();
    const GNameKey key("Resources");
    const GAObject own = GetViewModeEntry("UsingAltContents", "Resources");
    resources_ = GOResourceManager::Create(own.IsSet() ? own : dict_.Get(key), doc, nullptr);

    GOResourceManager* lowest = resources_.get();
    std::unordered_set<GAObject, GAObjectIdentityHash> seen = {dict_};
    GADict node = GOGetPageTreeParent(dict_);
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth && seen.insert(node).second; ++depth) {
        if (const GAObject inherited = node.Get(key); inherited.GetType() == GAType::Dict) {
            auto parent = std::make_unique<GOResourceManager>(inherited.ToDict());
            GOResourceManager* next = parent.get();
            lowest->SetOwnedParent(std::move(parent));
            lowest = next;
        }
        node = GOGetPageTreeParent(node);
    }
    return resources_.get();
}

void GOPage::GetInitialGraphicsState(GOGraphicsState& state) {
    state = *GOGraphicsState::GetDefault();
}

void GOPage::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    GOGuardVisit(visitor, [&] {
        GProgressStep step(0.05);
        visitor.BeginPage(*this);
    });
    static constexpr GOTypeMask contents = GOTypeMask(GOType::ContentObjects) | GOType::Resources | GOType::Contents;
    if (visitor.GetProcessingStrategy().WantsClass(contents)) {
        GProgressStep step(0.85);
        AcceptContent(visitor);
    }
    {
        GProgressStep step(0.05);
        AcceptAnnotations(visitor);
    }
    GOGuardVisit(visitor, [&] {
        GProgressStep step(0.05);
        visitor.EndPage(*this);
    });
    if (GrReportDatabase* database = GrReportDatabase::Current()) {
        GOGuardVisit(visitor, [&] { database->EndWalk(visitor, *this); });
    }
}

// A failed parse leaves what was read before it, which is visited like any other content: it is what the page shows.
void GOPage::AcceptContent(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().GetStreamContent() && !content_) {
        GOGuardVisit(visitor, [&] { StreamContentOnce(visitor); });
        return;
    }
    GOGuardVisit(visitor, [&] { GetContent()->ThrowFailure(); });
    if (content_) GOGuardVisit(visitor, [&] { content_->Accept(visitor); });
}

void GOPage::AcceptAnnotations(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { GetAnnotations(); });
    if (!annotations_) return;
    for (GArray<std::unique_ptr<GOAnnotation>>::Iterator annotation(*annotations_); annotation.Next();) {
        GOGuardVisit(visitor, [&] { (*annotation)->Accept(visitor); });
    }
}

// References to streams that the file lacks are common in the array.
void GOPage::CollectContentStreams(GArray<GAStream>& streams) const {
    GOCheckAlive(dict_);
    const GAObject own = GetViewModeEntry("UsingAltContents", "Contents");
    const GAObject contents = own.IsSet() ? own : dict_.Get(GNameKey("Contents"));
    if (contents.GetType() == GAType::Stream) streams.Append(contents.ToStream());
    if (contents.GetType() != GAType::Array) return;
    const GAArray parts = contents.ToArray();
    for (int32_t i = 0; i < parts.GetCount(); ++i) {
        const GAObject part = parts.Get(i);
        if (part.GetType() == GAType::Stream) streams.Append(part.ToStream());
    }
}

GOContent* GOPage::GetContent() {
    if (content_) return content_.get();
    // Forms without resources take those of the current page.
    const GOProcessingScope scope(*this);
    GArray<GAStream> streams;
    CollectContentStreams(streams);
    content_ = std::make_unique<GOPageContent>(this);
    if (streams.IsEmpty()) return content_.get();
    GOParseToKeep(content_,
                  [&](GOContent& content) { GOContentParser().Parse(streams, *GetResourceManager(), content); });
    return content_.get();
}

void GOPage::StreamContentOnce(GOVisitor& visitor) {
    GArray<GAStream> streams;
    CollectContentStreams(streams);
    if (streams.IsEmpty()) return;
    GOProcessOnceContent content(*this, visitor);
    GOContentParser().Parse(streams, *GetResourceManager(), content);
    content.ThrowFailure();
}

GArray<std::unique_ptr<GOAnnotation>>& GOPage::GetAnnotations() {
    if (annotations_) return *annotations_;
    GOCheckAlive(dict_);
    annotations_ = std::make_unique<GArray<std::unique_ptr<GOAnnotation>>>();
    const GAObject annots = dict_.Get(GNameKey("Annots"));
    if (annots.GetType() != GAType::Array) return *annotations_;
    const GAArray array = annots.ToArray();
    for (int32_t i = 0; i < array.GetCount(); ++i) {
        const GAObject dict = array.Get(i);
        if (dict.GetType() != GAType::Dict) continue;
        try {
            std::unique_ptr<GOAnnotation> annotation = GOObjectFactory::Get()->CreateAnnotation(dict.ToDict());
            annotation->SetPage(this);
            annotations_->Append(std::move(annotation));
        } catch (const GAException&) {
            // Without a subtype it can't be told what it is.
        }
    }
    return *annotations_;
}

void GOPage::RefreshAnnotations() {
    auto old = std::move(annotations_);
    if (!old) return;
    std::unordered_map<GAObject, std::unique_ptr<GOAnnotation>*, GAObjectIdentityHash> kept;
    for (std::unique_ptr<GOAnnotation>& annotation : *old) kept.emplace(annotation->GetDict(), &annotation);
    for (std::unique_ptr<GOAnnotation>& annotation : GetAnnotations()) {
        if (const auto entry = kept.extract(annotation->GetDict())) annotation.swap(*entry.mapped());
    }
    // Callers may hold the list itself.
    old->Swap(*annotations_);
    annotations_ = std::move(old);
}

void GOPage::ComputeContentSignature(GOPageSignature& signature, GOStreamHashes* streams) {
    const GOEmptyProcessingScope apart;
    GOProcessingScope scope(GetDocument());
    const GProgressStep step(0);
    GOVPageSignatureGenerator generator(signature, streams);
    Accept(generator);
}

void GOPage::NotifyChanged() {
    GSignal<GSharedObject<GOPage>>::Get(GOSignalPageChanged).Send(this);
}

bool GOPage::IsTransparencyGroup() const {
    return GOGroupEntry(dict_).IsTransparency();
}

void GOPage::RemoveTransparencyGroup() {
    if (!IsTransparencyGroup()) return;
    GetDocument().CheckPermissions(kGOModify);
    GOGroupEntry(dict_).Remove();
    blendColorSpace_.Reset();
}

GOColorSpaceResource* GOPage::GetBlendColorSpace() {
    try {
        if (!blendColorSpace_) blendColorSpace_ = GOGroupEntry(dict_).FindColorSpace();
    } catch (const GAException&) {
    }
    return blendColorSpace_.Get();
}

void GOPage::SetBlendColorSpace(GOColorSpaceResource* space) {
    GetDocument().CheckPermissions(kGOModify);
    try {
        GOGroupEntry(dict_).SetColorSpace(space);
    } catch (const GAException&) {
        throw GOSimpleException(kGOBlendSpaceNotSet);
    }
    blendColorSpace_ = space;
}

bool GOPage::GetKnockout() const {
    return GOGroupEntry(dict_).GetFlag(GOGroupEntry::kKnockout);
}

void GOPage::SetKnockout(bool knockout) {
    GetDocument().CheckPermissions(kGOModify);
    GOGroupEntry(dict_).SetFlag(GOGroupEntry::kKnockout, knockout);
}

bool GOPage::GetIsolated() const {
    return GOGroupEntry(dict_).GetFlag(GOGroupEntry::kIsolated);
}

void GOPage::SetIsolated(bool isolated) {
    GetDocument().CheckPermissions(kGOModify);
    GOGroupEntry(dict_).SetFlag(GOGroupEntry::kIsolated, isolated);
}
