#include "pdf/file/saving/GASaveTable.h"

#include "pdf/file/reading/GAXRef.h"

void GASaveTable::AssignObjectNumbers() {
    for (auto& [id, record] : _records) {
        if (record.keepsNumber) {
            record.newID = {id.GetNumber(), id.generation};
        } else if (!record.isSkipped) {
            record.newID = NextFreeObjectNumber();
        }
    }
    for (auto& [id, record] : _records) {
        if (!record.keepsNumber && record.isSkipped) record.newID = Find(record.mergedInto)->newID;
    }
}

GAObjectID GASaveTable::NextFreeObjectNumber() {
    constexpr uint16_t kNeverAgain = 65535;
    for (;;) {
        const uint32_t number = ++_lastNumber;
        if (!_existing) return {number, 0};
        if (_reserved.Contains(number)) continue;
        const uint16_t generation = _existing->GetGeneration(number);
        if (generation != kNeverAgain && !_existing->IsListedInUse({number, generation})) return {number, generation};
    }
}
