#include "pdf/file/saving/GASaveTable.h"

#include "pdf/file/reading/GAXRef.h"

void GASaveTable::AssignObjectNumbers() {
    for (auto& [id, record] : records_) {
        if (record.keepsNumber) {
            record.newID = {id.GetNumber(), id.generation};
        } else if (!record.isSkipped) {
            record.newID = NextFreeObjectNumber();
        }
    }
    for (auto& [id, record] : records_) {
        if (!record.keepsNumber && record.isSkipped) record.newID = Find(record.mergedInto)->newID;
    }
}

GAObjectID GASaveTable::GetIDOfMissing(const GAObjectID& missing) const {
    // The highest number that all readers take. Streams of objects and of hints need numbers too.
    constexpr int32_t kUnused = 8388607;
    if (!keptMissing_.Contains(missing)) return {};
    if (existing_) return missing;
    return records_.GetCount() < kUnused / 2 ? GAObjectID{kUnused, 0} : GAObjectID();
}

GAObjectID GASaveTable::NextFreeObjectNumber() {
    constexpr uint16_t kNeverAgain = 65535;
    for (;;) {
        const uint32_t number = ++lastNumber_;
        if (!existing_) return {number, 0};
        if (reserved_.Contains(number)) continue;
        const uint16_t generation = existing_->GetGeneration(number);
        if (generation != kNeverAgain && !existing_->IsListedInUse({number, generation})) return {number, generation};
    }
}
