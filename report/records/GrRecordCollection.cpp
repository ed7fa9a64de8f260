#include "report/records/GrRecordCollection.h"

#include "pdf/objects/values/GAValues.h"
#include "report/logging/GrCurrentScope.h"
#include "report/records/GrRecord.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"

void GrRecordCollectionParent::MarkChanged() {
    for (GrRecordCollectionParent* owner = this; owner && owner->tracking_; owner = owner->upper_) {
        owner->changed_ = true;
    }
}

void GrRecordCollectionParent::PopChanged() {
    changed_ = saved_.back();
    saved_.pop_back();
}

GrRecordCollection::GrRecordCollection(GrRecordCollectionParent& parent) : parent_(parent) {}

GrRecordCollection::GrRecordCollection(const GAObject& stored, GrRecordCollectionParent& parent) : parent_(parent) {
    if (!stored.IsSet()) return;
    const GrCurrentScope scope(parent.GetReportDatabase());
    const GrReadStep step(stored);
    const GAArray array = stored.ToArray();
    for (int32_t i = 0; i < array.GetCount(); ++i) Add(std::make_unique<GrRecord>(array.GetDict(i), *this));
}

GrRecordCollection::~GrRecordCollection() = default;

GrRecord& GrRecordCollection::Add(std::unique_ptr<GrRecord> record) {
    const GrRecordConfiguration* configuration = &record->GetConfiguration();
    if (const auto place = places_.find(configuration); place != places_.end()) {
        return *(records_[place->second] = std::move(record));
    }
    records_.push_back(std::move(record));
    places_.emplace(configuration, records_.size() - 1);
    return *records_.back();
}

GrRecord& GrRecordCollection::GetRecord(GrRecordConfiguration& configuration) {
    if (const auto place = places_.find(&configuration); place != places_.end()) return *records_[place->second];
    GrRecord& record = Add(std::make_unique<GrRecord>(configuration, *this));
    Link(record);
    return record;
}

void GrRecordCollection::SetBase(GrRecordCollection* base) {
    base_ = base;
    for (const auto& record : records_) Link(*record);
}

void GrRecordCollection::Link(GrRecord& record) const {
    GArray<GrRecordConfiguration*> equivalents;
    GArray<GrRecord*> found;
    if (base_) record.GetConfiguration().GetBaseEquivalents(equivalents);
    for (GrRecordConfiguration* equivalent : equivalents) base_->FindRecords(*equivalent, found);
    record.SetBaseRecords(found);
}

void GrRecordCollection::FindRecords(GrRecordConfiguration& configuration, GArray<GrRecord*>& list) const {
    const GrConfigurationPool& pool = parent_.GetReportDatabase().GetConfigurationPool();
    for (GArray<GrRecordConfiguration*> waiting{&configuration}; !waiting.IsEmpty();) {
        const GrRecordConfiguration* next = waiting.GetLast();
        waiting.RemoveLast();
        if (!pool.OwnsConfiguration(*next)) {
            GArray<GrRecordConfiguration*> equivalents;
            next->GetBaseEquivalents(equivalents);
            for (GrRecordConfiguration* equivalent : equivalents) waiting.AppendIfAbsent(equivalent);
        } else if (const auto place = places_.find(next); place != places_.end()) {
            list.AppendIfAbsent(records_[place->second].get());
        }
    }
    if (list.IsEmpty() && base_) base_->FindRecords(configuration, list);
}

void GrRecordCollection::Clean() {
    for (const auto& record : records_) {
        if (record->IsSettled()) continue;
        record->RemoveDuplicateIDs();
        record->RemoveIncompleteIDs();
        record->SetSettled();
    }
}

void GrRecordCollection::ResolveIDs() {
    for (const auto& record : records_) {
        if (!record->IsSettled()) record->ResolveIDs();
    }
}

GAObject GrRecordCollection::WriteToPDF(const GADoc& target) {
    const GAArray array(target, GAStorage::Direct);
    for (const auto& record : records_) {
        if (const GAObject stored = record->WriteToPDF(target); !stored.IsNull()) array.Append(stored);
    }
    return array;
}
