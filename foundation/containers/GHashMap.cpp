#include "foundation/containers/GHashMap.h"

#include <algorithm>
#include <iterator>

int32_t GHashCapacity(int32_t n) {
    static constexpr int32_t kCapacities[] = {
        7,     13,    23,    41,    67,    89,    127,    173,    263,    307,     389,     467,    587,   751,
        937,   1091,  1367,  1709,  2131,  2663,  3329,   4177,   5471,   8219,    10949,   13691,  16433, 19181,
        21911, 27407, 32887, 38371, 43853, 87701, 175433, 350843, 701653, 1403309, 2806597, 5613217};
    const int32_t* found = std::lower_bound(std::begin(kCapacities), std::end(kCapacities), n);
    if (found != std::end(kCapacities)) return *found;
    int64_t capacity = kCapacities[std::size(kCapacities) - 1];
    while (capacity < n) capacity *= 2;
    return static_cast<int32_t>(std::min<int64_t>(capacity, INT32_MAX));
}
