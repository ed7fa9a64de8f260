#include "pdf/file/reading/GAXRefTable.h"

#include <algorithm>

#include "foundation/GLimits.h"

void GAXRefTable::Add(uint32_t number, const Statement& statement) {
    if (number > static_cast<uint32_t>(kMaxObjectNumber)) return;
    maxNumber_ = std::max(maxNumber_, number);
    const size_t page = number / kPageSize;
    if (page >= pages_.size()) pages_.resize(page + 1);
    if (!pages_[page]) pages_[page] = std::make_unique<Page>();
    Entry& first = (*pages_[page])[number % kPageSize];

    const uint16_t generation = statement.compressed ? 0 : statement.generation;
    first.highestGeneration = std::max(first.highestGeneration, generation);
    const bool isFirst = !first.Has(kDefined) || first.GetGeneration() == generation;
    Entry& entry = isFirst ? first : further_[{number, generation}];
    if (entry.Has(kDefined)) return;

    entry.offset = statement.offset;
    entry.listedGeneration = statement.generation;
    entry.flags |= kDefined | (statement.inUse ? kInUse : 0) | (statement.compressed ? kCompressed : 0) |
                   (statement.fromStream ? kFromStream : 0);
    // Neither the head of the list of free objects nor a number that is used up comes back.
    if (generation != 65535 && number != 0) NoteReuse(first, generation, statement.inUse);
}

// A number that the newest section has free comes back with the highest generation that any section leaves to it.
void GAXRefTable::NoteReuse(Entry& entry, uint16_t generation, bool inUse) {
    if (!entry.Has(kReusable)) {
        entry.flags |= kReusable | (inUse ? kNewestInUse : 0);
        entry.reuseGeneration = generation;
    } else if (!entry.Has(kNewestInUse)) {
        const uint16_t next = static_cast<uint16_t>(generation + (inUse ? 1 : 0));
        entry.reuseGeneration = std::max(entry.reuseGeneration, next);
    }
}

const GAXRefTable::Entry* GAXRefTable::FindNumber(uint32_t number) const {
    const size_t page = number / kPageSize;
    if (page >= pages_.size() || !pages_[page]) return nullptr;
    const Entry& entry = (*pages_[page])[number % kPageSize];
    return entry.Has(kDefined) ? &entry : nullptr;
}

const GAXRefTable::Entry* GAXRefTable::Find(uint32_t number, uint16_t generation) const {
    const Entry* const first = FindNumber(number);
    if (!first || first->GetGeneration() == generation) return first;
    const auto further = further_.find({number, generation});
    return further == further_.end() ? nullptr : &further->second;
}
