#include "pdf/objects/walks/GAProcessingStrategy.h"

#include <algorithm>

bool GAProcessingStrategy::IsVisited(const GAObject& object) const {
    return visited_.contains(GAObjectPair(object));
}

void GAProcessingStrategy::MarkVisited(const GAObject& object) {
    if (first_ || object.IsIndirect()) visited_.emplace(object);
    first_ = false;
}

bool GAPartialProcessingStrategy::ShouldProcessEntry(GNameKey key, const GAObject& value) {
    bool isListed = std::find(keys_.begin(), keys_.end(), key) != keys_.end();
    return isListed == keysInclude_ && (!checkValues_ || ShouldProcess(value));
}
