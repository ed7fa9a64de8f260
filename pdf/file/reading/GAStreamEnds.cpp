#include "pdf/file/reading/GAStreamEnds.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

namespace {

constexpr std::string_view kKeyword = "endstream";
constexpr auto kKeywordLength = static_cast<int64_t>(kKeyword.size());

std::string ReadAt(GInStream& data, int64_t position, int32_t count) {
    GBuffer bytes;
    data.Reset();
    if (data.Skip(position) < position || data.Read(bytes, count) <= 0) return {};
    return std::string(bytes.GetView());
}

bool IsKeywordAt(GInStream& data, int64_t position) {
    constexpr std::string_view kWhite("\0\t\n\f\r ", 6);
    constexpr int32_t kUsualEnd = 32;
    for (const int32_t count : {kUsualEnd, kMaxSpaceBehindStream}) {
        const std::string text = ReadAt(data, position, count);
        const size_t word = std::min(text.find_first_not_of(kWhite), text.size());
        if (text.size() - word >= kKeyword.size()) return text.compare(word, kKeyword.size(), kKeyword) == 0;
    }
    return false;
}

int64_t DropLineEnd(GInStream& data, int64_t length) {
    const auto count = static_cast<int32_t>(std::min<int64_t>(length, 2));
    const std::string end = ReadAt(data, length - count, count);
    return length - (end == "\r\n" ? 2 : end.ends_with('\n') || end.ends_with('\r') ? 1 : 0);
}

}  // namespace

std::optional<int64_t> GAStreamEnds::Measure(GInStream& data, std::optional<int64_t> stated) {
    if (stated && IsKeywordAt(data, *stated)) return stated;
    data.Reset();
    const int64_t rest = data.Skip(INT64_MAX / 2);
    if (const int64_t keyword = FindKeyword(data, rest)) return DropLineEnd(data, rest - keyword);
    if (stated) return std::min(*stated, rest);
    return std::nullopt;
}

int64_t GAStreamEnds::FindKeyword(GInStream& data, int64_t from) {
    constexpr int64_t kLargestBlock = 65536;
    auto& [next, known] = *std::prev(searched_.upper_bound(from));
    for (int64_t place = from, block = 1024; place > known; place -= block) {
        block = std::min({block * 2, kLargestBlock, place - known});
        GWorkBudget::SpendDecodedBytes(block);
        // With the rest of a keyword that begins in the block.
        const size_t found =
            ReadAt(data, from - place, static_cast<int32_t>(block + kKeywordLength - 1)).find(kKeyword);
        if (found == std::string::npos) continue;
        const int64_t keyword = place - static_cast<int64_t>(found);
        searched_[keyword] = from;
        return keyword;
    }
    known = std::max(known, from);
    return next;
}
