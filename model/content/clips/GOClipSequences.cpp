#include "model/content/clips/GOClipSequences.h"

#include <algorithm>

#include "model/content/clips/GOClippingGroup.h"

static GOClipSequence MakeSingle(const GOClippingObject& clip) {
    constexpr uint64_t kBase = 0x9E3779B97F4A7C15, kMix = 0xBF58476D1CE4E5B9;
    uint64_t hash = reinterpret_cast<uintptr_t>(&clip) * kMix;
    hash ^= hash >> 31;
    return {1, hash * kMix, kBase};
}

GOClipSequence GOClipSequences::Get(GOClippingObject* clip) {
    if (!clip) return {};
    GOClippingGroup* const group = GOAsPlainGroup(clip);
    if (!group) return MakeSingle(*clip);
    if (const auto known = known_.find(clip); known != known_.end()) return known->second.sequence;
    GOClipSequence sequence;
    for (int32_t i = 0; i < group->GetCount(); ++i) sequence.Append(Get(group->GetAt(i)));
    known_[clip] = {clip, sequence};
    return sequence;
}

bool GOClipSequences::BeginsWith(GOClippingObject* clip, const GOClipSequence& sequence) {
    if (sequence.length == 0) return true;
    return clip && Get(clip).length >= sequence.length && GetFirst(*clip, sequence.length) == sequence;
}

GOClipSequence GOClipSequences::GetFirst(GOClippingObject& clip, int64_t count) {
    const GOClipSequence whole = Get(&clip);
    GOClippingGroup* const group = GOAsPlainGroup(&clip);
    if (whole.length <= count || !group) return whole;
    GOClipSequence first;
    for (int32_t i = 0; first.length < count; ++i) first.Append(GetFirst(*group->GetAt(i), count - first.length));
    return first;
}

void GOClipSequences::CollectRest(GOClippingObject& clip, int64_t skipped,
                                  std::vector<GSharedObject<GOClippingObject>>& rest) {
    GOClippingGroup* const group = GOAsPlainGroup(&clip);
    if (!group) {
        if (skipped <= 0) rest.emplace_back(&clip);
        return;
    }
    for (int32_t i = 0; i < group->GetCount(); ++i) {
        const int64_t length = Get(group->GetAt(i)).length;
        if (length > skipped) CollectRest(*group->GetAt(i), skipped, rest);
        skipped = std::max<int64_t>(skipped - length, 0);
    }
}
