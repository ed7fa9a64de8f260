#include "pdf/objects/bodies/GAStorageCopier.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"

void GAStorageCopier::Visit(GAObjectImp& object) {
    if (!visited_.insert(GAObject(&object)).second) throw GAExWrongObjectType();
}

void GAStorageCopier::CopyContents(const GAObject& source, const GAObject& copy, const GADoc& doc) {
    jobs_.push_back({source, copy});
    if (running_) return;
    // A copier that has thrown isn't used again.
    running_ = true;
    while (!jobs_.empty()) {
        Job next = std::move(jobs_.back());
        jobs_.pop_back();
        Fill(next, doc);
    }
    running_ = false;
}

void GAStorageCopier::Fill(const Job& job, const GADoc& doc) {
    // An inline container may hold values of a file. On the way into a file those have the right storage already.
    const auto copyOf = [&](GAObject value) {
        if (value.IsInline() || !job.source.IsInline()) return value.GetImp()->Copy(*this, doc);
        value.CopyToDoc(doc, false);
        return value;
    };
    if (job.source.GetType() == GAType::Array) {
        GAArray source = job.source.ToArray();
        GAArray copy = job.copy.ToArray();
        for (int32_t i = 0; i < source.GetCount(); ++i) copy.Append(copyOf(source.Get(i)));
        return;
    }
    GADict copy = job.copy.ToDict();
    GADictIterator entries(job.source.ToDict());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) copy.Put(key, copyOf(value));
}
