#include "pdf/file/reading/GAStreamEnds.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/GGuards.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GPartialInStream.h"

namespace {

std::optional<int64_t> Measure(GAStreamEnds& ends, const std::string& file, int64_t start,
                               std::optional<int64_t> stated) {
    const GBuffer bytes = GBuffer::Borrow(file.data(), static_cast<int32_t>(file.size()));
    GPartialInStream data(std::make_unique<GMemoryInStream>(bytes), start, -1);
    return ends.Measure(data, stated);
}

TEST(GAStreamEnds, TheKeywordDecidesWhereItIsNotBehindTheLength) {
    const struct {
        std::string file;
        std::optional<int64_t> stated, length;
    } cases[] = {
        {"abc" + std::string(100, ' ') + "endstream", 3, 3},
        {"abc\n\nendstream", 1, 4},
        {"abcendstream", 9, 3},
        {"\nendstream", {}, 0},
        {std::string(2045, 'x') + "endstream", 5, 2045},
        {"abcdef", 2, 2},
        {"abcdef", 9, 6},
        {"abcdef", {}, {}},
    };
    for (const auto& [file, stated, length] : cases) {
        GAStreamEnds ends;
        EXPECT_EQ(Measure(ends, file, 0, stated), length) << file;
    }
}

TEST(GAStreamEnds, ManySearchesReadTheFileOnce) {
    const std::string file = std::string(100000, 'x') + "endstream" + std::string(100000, 'x');
    const GWorkBudget budget(0, 2 * std::ssize(file), 0);
    GAStreamEnds ends;
    for (int64_t i = 0; i < 200; ++i) {
        const int64_t start = i * 77 % 200 * 1000 + 100;
        EXPECT_EQ(Measure(ends, file, start, 1), start < 100000 ? 100000 - start : 1);
    }
}

}  // namespace
