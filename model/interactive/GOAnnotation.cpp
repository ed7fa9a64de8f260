#include "model/interactive/GOAnnotation.h"

#include "foundation/GMatrix.h"
#include "foundation/GNameKey.h"
#include "model/content/GOProcessingContext.h"
#include "model/content/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/interactive/GOAnnotationAppearance.h"
#include "pdf/objects/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOAnnotation::GOAnnotation(const GADict& dict) : dict_(dict) {}
GOAnnotation::~GOAnnotation() = default;

std::unique_ptr<GOObject> GOAnnotation::Clone(GOCloneStrategy& strategy) const {
    GAObject copy = dict_;
    strategy.ClonePDFObject(copy);
    return GOObjectFactory::Get()->CreateAnnotation(copy.ToDict());
}

void GOAnnotation::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    if (visitor.GetProcessingStrategy().WantsClass(GOType::AppearanceContent)) {
        GOGuardVisit(visitor, [&] { LoadAppearances(); });
    }
    for (const std::unique_ptr<GOAnnotationAppearance>& appearance : appearances_) {
        GOGuardVisit(visitor, [&] { appearance->Accept(visitor); });
    }
    GOGuardVisit(visitor, [&] { visitor.VisitAnnotation(*this); });
}

const GBuffer& GOAnnotation::GetSubtype() const {
    return dict_.GetName(GNameKey("Subtype")).GetName();
}

void GOAnnotation::GetRect(GRect& rect) const {
    dict_.GetArray(GNameKey("Rect")).GetRect(rect);
}

// The looks in rest, under the pointer and when pressed: each a stream, or one stream for each state.
void GOAnnotation::LoadAppearances() {
    if (std::exchange(appearancesLoaded_, true)) return;
    const GAObject looks = dict_.Get(GNameKey("AP"));
    if (looks.GetType() != GAType::Dict) return;
    for (const char* look : {"N", "R", "D"}) {
        const GAObject entry = looks.ToDict().Get(GNameKey(look));
        if (entry.GetType() == GAType::Stream) {
            appearances_.push_back(std::make_unique<GOAnnotationAppearance>(entry.ToStream(), look[0], GBuffer()));
        }
        if (entry.GetType() != GAType::Dict) continue;
        GNameKey state;
        GAObject stream;
        for (GADictIterator states(entry.ToDict()); states.Next(state, stream);) {
            if (stream.GetType() != GAType::Stream) continue;
            appearances_.push_back(
                std::make_unique<GOAnnotationAppearance>(stream.ToStream(), look[0], state.GetBuffer()));
        }
    }
}

std::unique_ptr<GOAnnotation> GOObjectFactory::CreateAnnotation(const GADict& dict) {
    auto annotation = std::make_unique<GOAnnotation>(dict);
    annotation->GetSubtype();
    return annotation;
}
