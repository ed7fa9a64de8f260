#include "pdf/objects/walks/GAProcessingStrategy.h"

#include <algorithm>

bool GAProcessingStrategy::IsVisited(const GAObject& object) const {
    return _visited.contains(GAObjectPair(object));
}

void GAProcessingStrategy::MarkVisited(const GAObject& object) {
    if (_first || object.IsIndirect()) _visited.emplace(object);
    _first = false;
}

bool GAPartialProcessingStrategy::ShouldProcessEntry(GNameKey key, const GAObject& value) {
    bool isListed = std::find(_keys.begin(), _keys.end(), key) != _keys.end();
    return isListed == _keysInclude && (!_checkValues || ShouldProcess(value));
}
