#include "model/interactive/GOAnnotationAppearance.h"

#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GNameKey.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOAppearanceContent::GOAppearanceContent(GOAnnotationAppearance* appearance) : GOContent(appearance) {}

GOClone GOAppearanceContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOAppearanceContent>(*this, strategy);
}

void GOAppearanceContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContent&>(*this));
    GOGuardVisit(visitor, [&] { visitor.BeginContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndContent(*this); });
}

void GOAppearanceContent::GetMatrix(GMatrix& matrix) const {
    matrix = GMatrix();
    if (GetOwner()) static_cast<GOAnnotationAppearance*>(GetOwner())->GetMatrix(matrix);
}

GOAnnotationAppearance::GOAnnotationAppearance(const GAStream& stream, char look, const GBuffer& state)
    : stream_(stream), look_(look), state_(state) {}

GOAnnotationAppearance::~GOAnnotationAppearance() = default;

// Kept from the start: after a failure, what was read before it is all there will be.
GOContent* GOAnnotationAppearance::GetContent() {
    if (content_) return content_.get();
    GArray<GAStream> streams;
    streams.Append(stream_);
    content_ = std::make_unique<GOAppearanceContent>(this);
    GOParseToKeep(content_,
                  [&](GOContent& content) { GOContentParser().Parse(streams, *GetResourceManager(), content); });
    return content_.get();
}

GOResourceManager* GOAnnotationAppearance::GetResourceManager() {
    if (resources_) return resources_.get();
    resources_ = GOResourceManager::Create(stream_.GetDict().Get(GNameKey("Resources")), stream_.GetDoc(),
                                           GOProcessingContext::GetLendingPage());
    return resources_.get();
}

void GOAnnotationAppearance::GetInitialGraphicsState(GOGraphicsState& state) {
    state = *GOGraphicsState::GetDefault();
}

// A flat or missing box has no size that could be fitted.
static constexpr double kSmallest = 1e-6;

static GRect ReadRect(const GADict& dict, const char* key) {
    GRect rect;
    try {
        dict.GetArray(GNameKey(key)).GetRect(rect);
    } catch (const GAException&) {
        return {};
    }
    return rect;
}

GMatrix GOAnnotationAppearance::GetContentMatrix() const {
    GMatrix matrix;
    GetMatrix(matrix);
    const GOAnnotation* annotation = GOProcessingContext::GetCurrentAnnotation();
    if (!annotation) return matrix;
    const GRect target = ReadRect(annotation->GetDict(), "Rect");
    GRect box = ReadRect(stream_.GetDict(), "BBox");
    box.Transform(matrix);
    GMatrix fit{1, 0, 0, 1, target.x0, target.y0};
    if (box.GetWidth() > kSmallest && box.GetHeight() > kSmallest) {
        fit.a = target.GetWidth() / box.GetWidth();
        fit.d = target.GetHeight() / box.GetHeight();
        fit.e -= box.x0 * fit.a;
        fit.f -= box.y0 * fit.d;
    }
    return matrix * fit;
}

void GOAnnotationAppearance::Accept(GOVisitor& visitor) {
    if (!visitor.GetProcessingStrategy().WantsClass(GOType::AppearanceContent)) return;
    // What was parsed before a failure is visited all the same.
    GOGuardVisit(visitor, [&] { GetContent()->ThrowFailure(); });
    if (content_) content_->Accept(visitor);
}

void GOAnnotationAppearance::GetMatrix(GMatrix& matrix) const {
    const GAObject value = stream_.GetDict().Get(GNameKey("Matrix"));
    matrix = GMatrix();
    if (value.GetType() == GAType::Array) value.ToArray().GetMatrix(matrix);
}
