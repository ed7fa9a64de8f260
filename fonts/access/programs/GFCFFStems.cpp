// A CFF font begins with a header, a list of names and a list of font dictionaries, one after the other. A dictionary
// is a row of numbers, each run of them followed by the operator that they belong to; it says where in the data further
// parts lie. The stems stand in a "private" dictionary: the font's own, or that of the first font of its array.

#include <array>

#include "fonts/access/programs/GFFontCFF.h"
#include "foundation/GGuards.h"
#include "foundation/memory/GBuffer.h"

namespace {

enum Operator : int32_t {
    kStandardHW = 10,
    kStandardVW = 11,
    kPrivate = 18,
    kEscape = 12,  // the next byte counts too
    kForceBold = 0x0C0E,
    kFontArray = 0x0C24,
};

// A part of the data. Beyond its end there are zeros.
struct Span {
    const uint8_t* data = nullptr;
    int64_t length = 0;

    uint32_t Get(int64_t at, int32_t size) const {
        uint32_t value = 0;
        for (int64_t i = at; i < at + size; ++i) value = value << 8 | (i >= 0 && i < length ? data[i] : 0);
        return value;
    }
    Span Cut(int64_t from, int64_t count) const {
        if (from < 0 || count < 0 || from > length || count > length - from) return {};
        return {data + from, count};
    }
};

// A list of parts: their count, the size of its offsets, the offsets, counted from the byte before the data.
struct Index {
    Span first;
    int64_t end = 0;  // where the list ends

    Index(Span all, int64_t at) {
        const int64_t count = all.Get(at, 2);
        const int32_t size = GToInt32(int64_t{all.Get(at + 2, 1)} & 7);
        const int64_t base = at + 3 + (count + 1) * size - 1;
        end = at + 2;
        if (count == 0) return;
        const int64_t start = all.Get(at + 3, size);
        first = all.Cut(base + start, int64_t{all.Get(at + 3 + size, size)} - start);
        end = base + all.Get(at + 3 + count * size, size);
    }
};

double ReadReal(Span dictionary, int64_t& at) {
    constexpr std::string_view kDigits = "0123456789.EE -";
    std::string text;
    for (bool isOpen = true; isOpen && at < dictionary.length; ++at) {
        for (const int32_t digit : {dictionary.data[at] >> 4, dictionary.data[at] & 15}) {
            if (digit == 15) isOpen = false;
            if (!isOpen) break;
            text += kDigits[static_cast<size_t>(digit)];
            if (digit == 12) text += '-';
        }
    }
    return GBuffer::Borrow(text.data(), GToInt32(static_cast<int64_t>(text.size()))).ToDouble();
}

double ReadNumber(Span dictionary, int64_t& at) {
    const int32_t lead = dictionary.data[at++];
    const auto take = [&](int32_t size) {
        at += size;
        return dictionary.Get(at - size, size);
    };
    if (lead == 28) return static_cast<int16_t>(take(2));
    if (lead == 29) return static_cast<int32_t>(take(4));
    if (lead == 30) return ReadReal(dictionary, at);
    if (lead <= 246) return lead - 139;
    if (lead <= 250) return (lead - 247) * 256 + static_cast<int32_t>(take(1)) + 108;
    return -(lead - 251) * 256 - static_cast<int32_t>(take(1)) - 108;
}

// The first two numbers of an operator; zeros when it is missing.
std::array<double, 2> Find(Span dictionary, int32_t wanted) {
    std::array<double, 2> numbers = {};
    size_t count = 0;
    for (int64_t at = 0; at < dictionary.length;) {
        constexpr uint8_t kFirstNumber = 28;
        if (dictionary.data[at] >= kFirstNumber) {
            const double number = ReadNumber(dictionary, at);
            if (count < numbers.size()) numbers[count] = number;
            ++count;
            continue;
        }
        int32_t found = dictionary.data[at++];
        if (found == kEscape) found = found << 8 | static_cast<int32_t>(dictionary.Get(at++, 1));
        if (found == wanted) return numbers;
        numbers = {};
        count = 0;
    }
    return {};
}

Span GetPrivate(Span all, Span font) {
    const auto [size, offset] = Find(font, kPrivate);
    return all.Cut(GToInt32(offset), GToInt32(size));
}

}  // namespace

GFCFFStems GFReadCFFStems(const GBuffer& cff) {
    const Span all = {cff.GetBytes(), cff.GetLength()};
    const Index names(all, all.Get(2, 1));
    const Span font = Index(all, names.end).first;
    const Span own = GetPrivate(all, font);
    GFCFFStems stems = {Find(own, kStandardHW)[0], Find(own, kStandardVW)[0], Find(own, kForceBold)[0] != 0};
    if (const int32_t array = GToInt32(Find(font, kFontArray)[0])) {
        const Span part = GetPrivate(all, Index(all, array).first);
        if (stems.horizontal == 0) stems.horizontal = Find(part, kStandardHW)[0];
        if (stems.vertical == 0) stems.vertical = Find(part, kStandardVW)[0];
    }
    return stems;
}
