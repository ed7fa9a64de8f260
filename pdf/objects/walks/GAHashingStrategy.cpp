#include "pdf/objects/walks/GAHashingStrategy.h"

int32_t GACachingHashingStrategy::Hash(const GAObject& object) {
    if (GetDepth() != _initialDepth && object.IsDirect()) return object.GetImp()->Hash(*this);
    Key key(object, GetDepth());
    if (auto known = _hashes.find(key); known != _hashes.end()) return known->second;
    int32_t hash = object.GetImp()->Hash(*this);
    _hashes.emplace(std::move(key), hash);
    return hash;
}
