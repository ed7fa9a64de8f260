#include "foundation/text/GUniqueID.h"

#include <atomic>

void GNewUniqueID(GUniqueID& id) {
    static std::atomic<int32_t> next = 0;
    id.value_ = next++;
}
