#pragma once

#include <cstdint>
#include <vector>

class GBuffer;
class GString;

// A set of numbers as users type it, "1-3,5,7-", kept in ranges that neither overlap nor touch, in ascending order. An
// open end is written as nothing.
class GRangeList {
  public:
    static constexpr int32_t kOpenStart = -2147483647;
    static constexpr int32_t kOpenEnd = 2147483646;

    void Clear() { ranges_.clear(); }
    int32_t GetCount() const { return static_cast<int32_t>(ranges_.size()); }
    // An index that doesn't exist leaves both as they are. A count beyond the largest int32 is cut to it.
    void GetRange(int32_t index, int32_t& start, int32_t& count) const;
    int32_t GetTotalCount() const;
    bool Contains(int32_t value) const;

    enum AddResult : int32_t { kUnchanged = 0, kInserted = 1, kMerged = 3 };
    // All numbers between the two, in either order.
    int32_t Add(int32_t a, int32_t b);
    // A negative count goes down from start.
    int32_t AddCount(int32_t start, int32_t count);
    int32_t AddValue(int32_t value) { return Add(value, value); }

    // A wrong character leaves the list as it is; after a syntax error it holds what stood before the error.
    enum ParseResult : int32_t { kParsed = 0, kWrongCharacter = 1, kSyntaxError = 2 };
    int32_t Parse(const GBuffer& text);
    int32_t ParseString(const GString& text);

    // offset is added to every number that is written.
    void ToString(GString& out, int32_t offset, const GString& rangeSeparator, const GString& spanSeparator) const;
    // The same, or only the first and last number when there are more than maximum ranges.
    void Format(GString& out, int32_t maximum, const GString& extentSeparator, int32_t offset,
                const GString& rangeSeparator, const GString& spanSeparator) const;

  private:
    struct Range {
        int32_t start;
        int32_t end;
    };
    std::vector<Range> ranges_;
};
