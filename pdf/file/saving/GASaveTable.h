#pragma once

#include <vector>

#include "foundation/containers/GHashMap.h"
#include "pdf/objects/values/GAObjectID.h"

class GAXRef;

// What a save knows of an object that it writes.
struct GASaveRecord {
    // Its name in the output.
    GAObjectID newID;
    // Where "n g obj" begins in the output; for a member of an object stream its index there.
    int64_t place = 0;
    // 0 for an object outside object streams.
    uint32_t objectStream = 0;
    // To be written into an object stream.
    bool isCompressed = false;
    // Not written: the file that is appended to has it as it is, or another object takes its place.
    bool isSkipped = false;
    // An equal object may not take its place.
    bool isProtected = false;
    bool keepsNumber = false;
    // Of the object that takes its place.
    GAObjectID mergedInto;
};

// The objects of a save, by their present identifiers, and the numbers they get.
//
// A document that is written in full numbers its objects anew. An appended section leaves the numbers of the file as
// they are, and never gives one away that the file uses: who can't read an object doesn't know what that one needs.
class GASaveTable {
  public:
    using Records = GHashMap<GAObjectID, GASaveRecord>;

    // existing is the cross-reference of the file that is appended to, null for a new file.
    explicit GASaveTable(const GAXRef* existing = nullptr) : existing_(existing) {}

    bool IsIncremental() const { return existing_ != nullptr; }
    Records& GetRecords() { return records_; }
    GASaveRecord* Find(const GAObjectID& id) { return records_.Find(id); }
    const GASaveRecord* Find(const GAObjectID& id) const { return records_.Find(id); }
    GASaveRecord& Add(const GAObjectID& id) { return records_[id]; }

    // References that lead nowhere must not lead to another object.
    void ReserveNumber(uint32_t number) { reserved_[number] = true; }
    // References to a missing object are written as null, but for these: other readers pass over a missing page, and
    // give up the whole tree for a null among its kids.
    void KeepReferencesTo(const GAObjectID& missing) { keptMissing_[missing] = true; }
    // What a reference to a missing object is written as; empty for null.
    GAObjectID GetIDOfMissing(const GAObjectID& missing) const;
    // Names all objects; to be called when it is known which are written.
    void AssignObjectNumbers();
    GAObjectID NextFreeObjectNumber();

    // An object that isn't written keeps its identifier, and so do all without a table.
    static GAObjectID GetNewID(const GASaveTable* table, const GAObjectID& id) {
        const GASaveRecord* const record = table ? table->Find(id) : nullptr;
        return record ? record->newID : id;
    }

  private:
    Records records_;
    const GAXRef* const existing_;
    GHashMap<uint32_t, bool> reserved_;
    GHashMap<GAObjectID, bool> keptMissing_;
    uint32_t lastNumber_ = 0;
};
