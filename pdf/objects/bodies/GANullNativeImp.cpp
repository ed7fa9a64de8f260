#include "pdf/objects/bodies/GANullNativeImp.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/objects/values/GANull.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

GAObjectImp* GANullNativeImp::GetShared() {
    static GANullNativeImp* const shared = [] {
        auto* const null = new GANullNativeImp;
        null->AddRef();
        return null;
    }();
    return shared;
}

bool GANullNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentNull(GANull(this), other);
}

int32_t GANullNativeImp::Hash(GAHashingStrategy& strategy) {
    return GANull(this).Hash(strategy);
}

void GANullNativeImp::Flatten(GATokenStack& tokens) {
    GANull(this).Flatten(tokens);
}

int64_t GANullNativeImp::WriteTo(GOutStream& out, GASaveTable*, const GAStandardSecurityHandler*) {
    return out.Write(" null");
}
