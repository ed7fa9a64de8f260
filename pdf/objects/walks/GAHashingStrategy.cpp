#include "pdf/objects/walks/GAHashingStrategy.h"

int32_t GACachingHashingStrategy::Hash(const GAObject& object) {
    if (GetDepth() != initialDepth_ && object.IsDirect()) return object.GetImp()->Hash(*this);
    Key key(object, GetDepth());
    if (auto known = hashes_.find(key); known != hashes_.end()) return known->second;
    int32_t hash = object.GetImp()->Hash(*this);
    hashes_.emplace(std::move(key), hash);
    return hash;
}
