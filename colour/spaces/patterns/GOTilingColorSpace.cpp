#include "colour/spaces/patterns/GOTilingColorSpace.h"

#include "colour/spaces/GOColorErrors.h"
#include "foundation/memory/GBuffer.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/parsing/GOContentStream.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOTilingPatternContent::GOTilingPatternContent(GOTilingColorSpace& pattern)
    : GOContent(&pattern), colored_(pattern.IsColored()) {}

GOTilingPatternContent::GOTilingPatternContent(const GOTilingPatternContent& other, GOCloneStrategy& strategy)
    : GOContent(other, strategy), colored_(other.colored_) {}

GOClone GOTilingPatternContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOTilingPatternContent>(*this, strategy);
}

void GOTilingPatternContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContent&>(*this));
    GOGuardVisit(visitor, [&] { visitor.BeginTilingPatternContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndTilingPatternContent(*this); });
}

void GOTilingPatternContent::GetGraphicsState(GOGraphicsState& state) const {
    if (GetOwner()) {
        GetOwner()->GetInitialGraphicsState(state);
    } else {
        state = *GOGraphicsState::GetDefault();
    }
}

GOTilingColorSpace::GOTilingColorSpace(const GAObject& stream) : GOPatternResource(stream) {
    UpdateDefaultColorSpaces();
}

GOTilingColorSpace::GOTilingColorSpace(const GOTilingColorSpace& source, GOCloneStrategy& strategy)
    : GOPatternResource(source, strategy), GOContainer(source, strategy) {
    if (source.state_) state_ = std::make_unique<GOGraphicsState>(*source.state_, strategy);
}

// Resources that were added to the pattern go into its stream.
GOTilingColorSpace::~GOTilingColorSpace() {
    content_.reset();
    if (!resources_ || !resources_->IsChanged()) return;
    try {
        const GADict& resources = resources_->EnsureResourcesDict();
        if (resources.GetCount() > 0) GetDict().Put(GNameKey("Resources"), resources);
    } catch (const GException&) {
    }
}

GSharedObject<GOResource> GOTilingColorSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOTilingColorSpace>(*this, strategy);
}

void GOTilingColorSpace::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    if (visitor.GetProcessingStrategy().WantsClass(GOType::TilingPatternContent)) {
        // What was parsed before a failure is visited all the same.
        GOGuardVisit(visitor, [&] { GetContent()->ThrowFailure(); });
        if (content_) GOGuardVisit(visitor, [&] { content_->Accept(visitor); });
    }
    GOGuardVisit(visitor, [&] {
        const GSharedObject<GOColorSpaceResource> written = WriteContent(true);
        if (written) visitor.GetProcessingStrategy().RecordReplacement(*this, *written, false);
    });
}

// A pattern may paint with itself: what it paints has to go before it can.
void GOTilingColorSpace::ResetState() {
    GOPatternResource::ResetState();
    state_.reset();
    content_.reset();
}

void GOTilingColorSpace::GetFamilyName(GBuffer& name) const {
    name = "TilingPattern";
}

GOColorSpaceResource* GOTilingColorSpace::GetBaseSpace() const {
    throw GOSimpleException(kGOTilingWithoutBaseSpace);
}

GADict GOTilingColorSpace::GetDict() const {
    return GetPDFObject().ToStream().GetDict();
}

void GOTilingColorSpace::GetBBox(GRect& box) const {
    try {
        GetDict().GetArray(GNameKey("BBox")).GetRect(box);
    } catch (const GAException&) {
        throw GOSimpleException(kGOTilingBoxMissing);
    }
}

double GOTilingColorSpace::GetStep(const char* key) const {
    return GAAsReal(GetDict().Get(GNameKey(key)), 0);
}

void GOTilingColorSpace::GetMatrix(GMatrix& matrix) const {
    matrix = GMatrix();
    const GAObject entry = GetDict().Get(GNameKey("Matrix"));
    if (entry.GetType() == GAType::Array) entry.ToArray().GetMatrix(matrix);
}

GMatrix GOTilingColorSpace::GetContentMatrix() const {
    GMatrix matrix;
    GetMatrix(matrix);
    return matrix;
}

bool GOTilingColorSpace::IsColored() const {
    return GAAsInt(GetDict().Get(GNameKey("PaintType")), 1) == 1;
}

GOContent* GOTilingColorSpace::GetContent() {
    if (!content_) {
        content_ = std::make_unique<GOTilingPatternContent>(*this);
        const GArray<GAStream> streams{GetPDFObject().ToStream()};
        GOPage* page = GOProcessingContext::GetLendingPage();
        GetResourceManager()->SetParent(page ? page->GetResourceManager() : nullptr);
        GOParseToKeep(content_,
                      [&](GOContent& content) { GOContentParser().Parse(streams, *GetResourceManager(), content); });
        parsed_ = true;
    }
    return content_.get();
}

GSharedObject<GOColorSpaceResource> GOTilingColorSpace::WriteContent(bool compress) {
    if (!content_ || !content_->IsChanged() || !content_->IsComplete()) return {};
    const GADoc doc = GetPDFObject().GetDoc();
    GODocument::CheckPermissions(doc, kGOModify);
    const GAUndoSuspender suspender(doc);
    GOResourceManager resources(doc);
    // Images without a space of their own count on these.
    resources.CopyDefaultSpaces(*GetResourceManager());
    const GAStream stream = GOWriteContentStream(*content_, resources, GetDict(), compress);
    content_.reset();
    return GOObjectFactory::Get()->GetColorSpace(stream);
}

GOResourceManager* GOTilingColorSpace::GetResourceManager() {
    if (resources_) return resources_.get();
    try {
        const GAObject resources = GetDict().Get(GNameKey("Resources"));
        resources_ = GOResourceManager::Create(resources, GetPDFObject().GetDoc(), nullptr);
    } catch (const GAException&) {
        throw GOSimpleException(kGOTilingResourcesNotRead);
    }
    return resources_.get();
}

void GOTilingColorSpace::GetGraphicsState(GOGraphicsState& state) const {
    state = state_ ? *state_ : *GOGraphicsState::GetDefault();
}

void GOTilingColorSpace::ResetGraphicsState(const GOGraphicsState& state) {
    if (parsed_) return;
    state_ = std::make_unique<GOGraphicsState>(state);
    state_->SetMatrix(GMatrix());
    state_->SetClipGroup(nullptr);
    state_->SetSoftMask(nullptr);
    // Whoever is painted with the pattern is transparent, not its cells.
    state_->SetBlendMode("Normal");
    state_->SetFillAlpha(1);
    state_->SetStrokeAlpha(1);
}
