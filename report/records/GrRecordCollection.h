#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GNonCopyable.h"
#include "pdf/objects/document/GADoc.h"

class GrRecord;
class GrRecordConfiguration;
class GrReportDatabase;

// Who owns records: a database, a document slice in it, or a page slice in that. A change of a record marks its owner
// and those above it, up to the first that doesn't track changes.
class GrRecordCollectionParent : GNonCopyable {
  public:
    explicit GrRecordCollectionParent(GrRecordCollectionParent* upper) : upper_(upper) {}
    virtual ~GrRecordCollectionParent() = default;
    virtual GrReportDatabase& GetReportDatabase() = 0;

    void MarkChanged();
    bool IsChanged() const { return changed_; }
    void SetChanged(bool changed) { changed_ = changed; }
    bool IsTracking() const { return tracking_; }
    void SetTracking(bool tracking) { tracking_ = tracking; }
    // What happens between the two doesn't count as a change.
    void PushChanged() { saved_.push_back(changed_); }
    void PopChanged();

  private:
    GrRecordCollectionParent* const upper_;
    bool changed_ = false;
    bool tracking_ = false;
    std::vector<bool> saved_;
};

// The records of one owner, one for each configuration. Stored as an array of those that have something to say.
class GrRecordCollection : GNonCopyable {
  public:
    explicit GrRecordCollection(GrRecordCollectionParent& parent);
    // Of two records with one configuration the later one counts. Throws what reading a record throws.
    GrRecordCollection(const GAObject& stored, GrRecordCollectionParent& parent);
    ~GrRecordCollection();
    GrRecordCollectionParent& GetParent() const { return parent_; }

    // Made when there is none.
    GrRecord& GetRecord(GrRecordConfiguration& configuration);
    const std::vector<std::unique_ptr<GrRecord>>& GetRecords() const { return records_; }

    // The collection of an earlier run; borrowed, and may be null. Gives every record its base records.
    void SetBase(GrRecordCollection* base);
    GrRecordCollection* GetBase() const { return base_; }
    // Appends the records for a configuration of a later database: this collection's, or else the nearest base's.
    void FindRecords(GrRecordConfiguration& configuration, GArray<GrRecord*>& list) const;

    // Removes duplicate and incomplete IDs. Both pass over records in which nothing was logged since the last Clean: a
    // page may be checked by many, one after the other.
    void Clean();
    void ResolveIDs();
    GAObject WriteToPDF(const GADoc& target);

  private:
    GrRecord& Add(std::unique_ptr<GrRecord> record);
    void Link(GrRecord& record) const;

    GrRecordCollectionParent& parent_;
    std::vector<std::unique_ptr<GrRecord>> records_;
    std::unordered_map<const GrRecordConfiguration*, size_t> places_;
    GrRecordCollection* base_ = nullptr;
};
