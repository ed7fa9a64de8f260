#include "raster/paths/RegionBuilder.h"

#include <algorithm>

namespace GraphicsTools {

void RegionBuilder::FinishBand(int32_t top, int32_t bottom) {
    const size_t above = rows_.empty() ? 0 : static_cast<size_t>(rows_.back().firstSpan);
    const auto first = spans_.begin() + static_cast<ptrdiff_t>(finished_);
    if (std::equal(first, spans_.end(), spans_.begin() + static_cast<ptrdiff_t>(above), first)) {
        spans_.resize(finished_);
    } else {
        rows_.push_back({top, static_cast<int32_t>(finished_)});
        finished_ = spans_.size();
    }
    bottom_ = bottom;
}

RessPtr RegionBuilder::Take() {
    if (spans_.empty()) return nullptr;
    const int32_t end = static_cast<int32_t>(finished_);
    if (rows_.back().firstSpan != end) rows_.push_back({bottom_, end});
    finished_ = 0;
    if (spans_.size() == 1) {
        const RessBounds box{spans_[0].x0, rows_.front().y, spans_[0].x1, rows_.back().y};
        rows_.clear(), spans_.clear();
        return MakeRectRegion(box);
    }
    return RessPtr(new Private::RessImpl_MRess(std::exchange(rows_, {}), std::exchange(spans_, {})));
}

}  // namespace GraphicsTools
