#include "pdf/objects/bodies/GAStorageCopier.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"

void GAStorageCopier::Visit(GAObjectImp& object) {
    if (!_visited.insert(GAObject(&object)).second) throw GAExWrongObjectType();
}

void GAStorageCopier::CopyContents(const GAObject& source, const GAObject& copy, const GADoc& doc) {
    _jobs.push_back({source, copy});
    if (_running) return;
    // A copier that has thrown isn't used again.
    _running = true;
    while (!_jobs.empty()) {
        Job next = std::move(_jobs.back());
        _jobs.pop_back();
        Fill(next, doc);
    }
    _running = false;
}

void GAStorageCopier::Fill(const Job& job, const GADoc& doc) {
    if (job.source.GetType() == GAType::Array) {
        GAArray source = job.source.ToArray();
        GAArray copy = job.copy.ToArray();
        for (int32_t i = 0; i < source.GetCount(); ++i) copy.Append(source.Get(i).GetImp()->Copy(*this, doc));
        return;
    }
    GADict copy = job.copy.ToDict();
    GADictIterator entries(job.source.ToDict());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) copy.Put(key, value.GetImp()->Copy(*this, doc));
}
