#include "fonts/formats/cmaps/GFCMapCIDIterator.h"

namespace {

template <class Iterator>
void Advance(std::unique_ptr<Iterator>& iterator) {
    if (!iterator->Next()) iterator.reset();
}

}  // namespace

bool GFCMapCIDSectionIterator::Next() {
    if (index_ >= entries_.size()) return false;
    if (++offset_ <= entries_[index_].extent) return true;
    offset_ = 0;
    return ++index_ < entries_.size();
}

int32_t GFCMapCIDSectionIterator::GetCID() const {
    const auto& entry = entries_[index_];
    return GFCMapCIDImp::GetCIDOf(section_, entry, entry.low + static_cast<uint32_t>(offset_));
}

GFCMapCIDCodeIterator::GFCMapCIDCodeIterator(const GFCMapCID& cmap, bool notdef)
    : ranges_(std::make_unique<GFCMapCIDSectionIterator>(cmap,
                                                         notdef ? GFCMapCIDImp::kNotdefRanges : GFCMapCIDImp::kRanges)),
      singles_(std::make_unique<GFCMapCIDSectionIterator>(cmap,
                                                          notdef ? GFCMapCIDImp::kNotdefChars : GFCMapCIDImp::kChars)) {
    Advance(ranges_);
    Advance(singles_);
    if (GFCMapCID below; cmap.GetUseCMap(below)) {
        parent_ = std::make_unique<GFCMapCIDCodeIterator>(below, notdef);
        Advance(parent_);
    }
}

bool GFCMapCIDCodeIterator::Next() {
    auto* own = ranges_ ? &ranges_ : singles_ ? &singles_ : nullptr;
    if (ranges_ && singles_ && singles_->GetCode() < ranges_->GetCode()) own = &singles_;
    if (!own && !parent_) {
        currentCode_.Clear();
        return false;
    }
    if (parent_ && (!own || parent_->GetCode() < (*own)->GetCode())) {
        currentCode_ = parent_->GetCode();
        Advance(parent_);
        return true;
    }
    currentCode_ = (*own)->GetCode();
    if (parent_ && parent_->GetCode() == currentCode_) Advance(parent_);
    Advance(*own);
    return true;
}
