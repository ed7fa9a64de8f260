#include "colour/spaces/GOColorInfoReport.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "foundation/geometry/GGeometry.h"

// How far into a space's PDF object its hash looks.
static constexpr int32_t kHashedLevels = 3;

GOColorInfoReport::GOColorInfoReport(int32_t mode) : keepsValues_(mode == kSpacesAndValues), hashing_(kHashedLevels) {}
GOColorInfoReport::~GOColorInfoReport() = default;

GOColorInfoReport::Entry& GOColorInfoReport::GetEntry(GOColorSpaceResource& space) {
    const int32_t hash = hashing_.Hash(space.GetPDFObject());
    const GToleranceScope exact(0, false);
    const auto [first, last] = byHash_.equal_range(hash);
    for (auto candidate = first; candidate != last; ++candidate) {
        Entry& entry = entries_[candidate->second];
        if (entry.space == &space || entry.space->IsSameSpace(space)) return entry;
    }
    byHash_.emplace(hash, entries_.size());
    entries_.push_back({&space, {}});
    return entries_.back();
}

static bool IsBefore(const GOColorValue& a, const GOColorValue& b) {
    if (a.GetKind() != b.GetKind()) return a.GetKind() < b.GetKind();
    GArray<double> left, right;
    a.GetComponents(left);
    b.GetComponents(right);
    return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end());
}

void GOColorInfoReport::AddColor(const GOColor& color) {
    Entry& entry = GetEntry(*color.GetColorSpace());
    const GOColorValue* value = color.GetValue();
    if (!keepsValues_ || !value) return;
    const auto place =
        std::lower_bound(entry.values.begin(), entry.values.end(), *value,
                         [](const std::unique_ptr<GOColorValue>& a, const GOColorValue& b) { return IsBefore(*a, b); });
    if (place == entry.values.end() || IsBefore(*value, **place)) entry.values.insert(place, value->Clone());
}

bool GOColorInfoReport::NextSpace(Iterator& iterator, GOColorSpaceResource*& space) const {
    if (iterator >= entries_.size()) return false;
    space = entries_[iterator++].space.Get();
    return true;
}
