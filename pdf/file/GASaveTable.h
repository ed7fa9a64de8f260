#pragma once

#include "foundation/GHashMap.h"
#include "pdf/objects/GAObjectID.h"

// What a save knows of an object that it writes.
struct GASaveRecord {
    // Its name in the output.
    GAObjectID newID;
};

// The objects of a save, by their present identifiers.
class GASaveTable {
  public:
    const GASaveRecord* Find(const GAObjectID& id) const { return _records.Find(id); }
    GASaveRecord& Add(const GAObjectID& id) { return _records[id]; }

    // An object that isn't written keeps its identifier, and so do all without a table.
    static GAObjectID GetNewID(const GASaveTable* table, const GAObjectID& id) {
        const GASaveRecord* const record = table ? table->Find(id) : nullptr;
        return record ? record->newID : id;
    }

  private:
    GHashMap<GAObjectID, GASaveRecord> _records;
};
