#include "foundation/containers/GRangeList.h"

#include <algorithm>
#include <string>

#include "foundation/GGuards.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

namespace {

int64_t CountValues(int64_t start, int64_t end) {
    return end - start + 1;
}

// Reads the items of a filtered text.
class ItemReader {
  public:
    explicit ItemReader(const std::string& text) : next_(text.c_str()) {}

    bool Accept(char c) {
        if (*next_ != c) return false;
        ++next_;
        return true;
    }
    // Leaves the value as it is when there is no number.
    void AcceptNumber(int32_t& value) {
        const char* digits = next_ + (*next_ == '-');
        if (*digits < '0' || *digits > '9') return;
        char* end;
        value = GToInt32(int64_t{std::strtoll(next_, &end, 10)});
        next_ = end;
    }
    const char* GetPosition() const { return next_; }
    bool IsAtEnd() const { return *next_ == '\0'; }

  private:
    const char* next_;
};

void AppendNumber(GString& out, int32_t value, int32_t offset) {
    if (value != GRangeList::kOpenStart && value != GRangeList::kOpenEnd) out += GString(int64_t{value} + offset);
}

}  // namespace

void GRangeList::GetRange(int32_t index, int32_t& start, int32_t& count) const {
    if (index < 0 || index >= GetCount()) return;
    start = ranges_[index].start;
    count = GToInt32(CountValues(start, ranges_[index].end));
}

int32_t GRangeList::GetTotalCount() const {
    int64_t total = 0;
    for (const Range& range : ranges_) total += CountValues(range.start, range.end);
    return GToInt32(total);
}

bool GRangeList::Contains(int32_t value) const {
    auto found = std::partition_point(ranges_.begin(), ranges_.end(), [&](const Range& r) { return r.end < value; });
    return found != ranges_.end() && found->start <= value;
}

int32_t GRangeList::Add(int32_t a, int32_t b) {
    Range added = {std::min(a, b), std::max(a, b)};
    // The ranges that overlap or touch the new one become one with it.
    auto first = std::partition_point(ranges_.begin(), ranges_.end(),
                                      [&](const Range& r) { return int64_t{r.end} + 1 < added.start; });
    auto last =
        std::partition_point(first, ranges_.end(), [&](const Range& r) { return r.start <= int64_t{added.end} + 1; });
    if (first == last) {
        ranges_.insert(first, added);
        return kInserted;
    }
    if (first->start <= added.start && first->end >= added.end) return kUnchanged;
    *first = {std::min(first->start, added.start), std::max(std::prev(last)->end, added.end)};
    ranges_.erase(std::next(first), last);
    return kMerged;
}

int32_t GRangeList::AddCount(int32_t start, int32_t count) {
    if (count == 0) return kUnchanged;
    return Add(start, GToInt32(int64_t{start} + count + (count > 0 ? -1 : 1)));
}

int32_t GRangeList::Parse(const GBuffer& text) {
    std::string filtered;
    for (char c : text.GetView()) {
        if (c == ' ' || c == '\t') continue;
        if (c != '-' && c != ',' && (c < '0' || c > '9')) return kWrongCharacter;
        filtered += c;
    }
    Clear();
    ItemReader reader(filtered);
    do {
        // "5", "-5", "5-7", "5-", "-", "--5" (up to minus five).
        int32_t start = kOpenStart;
        const char* itemStart = reader.GetPosition();
        reader.AcceptNumber(start);
        int32_t end = start;
        if (reader.Accept('-')) {
            end = kOpenEnd;
            reader.AcceptNumber(end);
        } else if (reader.GetPosition() == itemStart) {
            return kSyntaxError;
        }
        if (!reader.IsAtEnd() && *reader.GetPosition() != ',') return kSyntaxError;
        Add(start, end);
    } while (reader.Accept(','));
    return kParsed;
}

int32_t GRangeList::ParseString(const GString& text) {
    return Parse(text.EncodeToBuffer(GASCIIEncoding::GetGlobal()));
}

void GRangeList::ToString(GString& out, int32_t offset, const GString& rangeSeparator,
                          const GString& spanSeparator) const {
    out.Clear();
    for (const Range& range : ranges_) {
        if (&range != &ranges_.front()) out += rangeSeparator;
        AppendNumber(out, range.start, offset);
        if (range.end == range.start) continue;
        out += spanSeparator;
        AppendNumber(out, range.end, offset);
    }
}

void GRangeList::Format(GString& out, int32_t maximum, const GString& extentSeparator, int32_t offset,
                        const GString& rangeSeparator, const GString& spanSeparator) const {
    if (GetCount() <= maximum || ranges_.empty()) return ToString(out, offset, rangeSeparator, spanSeparator);
    GRangeList extent;
    extent.Add(ranges_.front().start, ranges_.back().end);
    extent.ToString(out, offset, rangeSeparator, extentSeparator);
}
