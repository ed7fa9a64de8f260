#pragma once

#include <memory>

#include "fonts/formats/cmaps/GFCMapCID.h"

// A walk over the codes of one section of a CMap, in ascending order. Next comes before the first look.
class GFCMapCIDIteratorInterface {
  public:
    virtual ~GFCMapCIDIteratorInterface() = default;

    virtual bool Next() = 0;
    virtual GCharCode GetCode() const = 0;
    virtual int32_t GetCID() const = 0;
};

class GFCMapCIDSectionIterator : public GFCMapCIDIteratorInterface {
  public:
    GFCMapCIDSectionIterator(const GFCMapCID& cmap, GFCMapCIDImp::Section section)
        : cmap_(cmap), section_(section), entries_(cmap.GetImp().GetTable(section).GetEntries()) {}

    bool Next() override;
    GCharCode GetCode() const override { return GFCodeOfKey(entries_[index_].low + static_cast<uint32_t>(offset_)); }
    int32_t GetCID() const override;

  private:
    GFCMapCID cmap_;  // keeps the entries alive
    GFCMapCIDImp::Section section_;
    const std::vector<GFCMapCIDImp::Table::Entry>& entries_;
    size_t index_ = 0;
    int64_t offset_ = -1;
};

struct GFCMapCIDSingleIterator : GFCMapCIDSectionIterator {
    explicit GFCMapCIDSingleIterator(const GFCMapCID& cmap) : GFCMapCIDSectionIterator(cmap, GFCMapCIDImp::kChars) {}
};
struct GFCMapCIDRangeIterator : GFCMapCIDSectionIterator {
    explicit GFCMapCIDRangeIterator(const GFCMapCID& cmap) : GFCMapCIDSectionIterator(cmap, GFCMapCIDImp::kRanges) {}
};
struct GFCMapCIDSingleNDIterator : GFCMapCIDSectionIterator {
    explicit GFCMapCIDSingleNDIterator(const GFCMapCID& cmap)
        : GFCMapCIDSectionIterator(cmap, GFCMapCIDImp::kNotdefChars) {}
};
struct GFCMapCIDRangeNDIterator : GFCMapCIDSectionIterator {
    explicit GFCMapCIDRangeNDIterator(const GFCMapCID& cmap)
        : GFCMapCIDSectionIterator(cmap, GFCMapCIDImp::kNotdefRanges) {}
};

// A walk over all codes of a CMap and of those below it, in ascending order. A CMap's own code hides that of its
// parent; a code that has both a single entry and a range comes twice.
class GFCMapCIDCodeIterator {
  public:
    // notdef: the codes of the notdef sections, instead of the others.
    GFCMapCIDCodeIterator(const GFCMapCID& cmap, bool notdef);

    bool Next();
    const GCharCode& GetCode() const { return currentCode_; }

  private:
    std::unique_ptr<GFCMapCIDIteratorInterface> ranges_;  // null at the end, like the next two
    std::unique_ptr<GFCMapCIDIteratorInterface> singles_;
    std::unique_ptr<GFCMapCIDCodeIterator> parent_;
    GCharCode currentCode_;
};
