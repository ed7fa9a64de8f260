#include "model/content/GOProcStrategyGenerator.h"

#include "model/content/GOClippingObject.h"
#include "model/content/GOSoftMaskDict.h"

GOProcStrategyGenerator::GOProcStrategyGenerator() = default;
GOProcStrategyGenerator::~GOProcStrategyGenerator() = default;

GSharedObject<GOClippingObject> GOProcStrategyGenerator::ProcessClipGroupOnce(GOClippingObject* clip,
                                                                              GOVisitor& visitor) {
    clip->Accept(visitor);
    return clip;
}

void GOProcStrategyGenerator::ProcessSoftMaskOnce(GOSoftMaskDict& mask, GOVisitor&) {
    if (masks_.emplace(&mask, &mask).second) mask.WriteBack();
}
