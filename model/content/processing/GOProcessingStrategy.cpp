#include "model/content/processing/GOProcessingStrategy.h"

#include "model/document/resources/GOResource.h"
#include "pdf/objects/document/GADoc.h"
#include "visitors/GOVisitor.h"

GSharedObject<GOResource> GOProcessResource(GOResource* resource, bool selected, GOVisitor& visitor) {
    if (!resource) return nullptr;
    GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    struct Reset {
        ~Reset() { strategy.ResetHasReplacements(); }
        GOProcessingStrategy& strategy;
    } reset{strategy};

    const GSharedObject<GOResource> held(resource);
    strategy.ProcessResourceOnce(resource, visitor);
    if (!strategy.HasReplacements()) return nullptr;

    // Recorded for a user that isn't selected too: the visitor sees this resource only once, and a later user that is
    // selected must learn of it.
    GOCloneStrategyReplaceRes replace(strategy.GetReplacementMap(), resource->GetPDFObject().GetDoc());
    GSharedObject<GOResource> replacement = replace.CloneResource(resource);
    strategy.RecordReplacement(*resource, *replacement, false);
    if (!selected) return nullptr;
    strategy.SetReplacementApplied();
    return replacement;
}
