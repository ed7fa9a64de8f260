#include "model/content/elements/GOSelectable.h"

#include <gtest/gtest.h>

#include <string>

namespace {

struct Selection : GOSelectable {
    explicit Selection(const std::string& topFirst) {
        for (auto bit = topFirst.rbegin(); bit != topFirst.rend(); ++bit) Push(*bit == '1');
    }
    std::string Top(int count) const {
        std::string text;
        for (Selection rest = *this; count-- > 0; rest.Pop()) text += rest.IsSelected() ? '1' : '0';
        return text;
    }
};

TEST(GOSelectable, CombinesTheTwoTopEntries) {
    struct {
        const char* before;
        const char* op;
        const char* after;
    } cases[] = {
        {"0110", "or", "110"},  {"0110", "and", "010"}, {"1110", "and", "110"},
        {"1110", "xor", "010"}, {"0010", "or", "010"},
    };
    for (const auto& c : cases) {
        Selection selection(c.before);
        const std::string op = c.op;
        op == "or" ? selection.PopOr() : op == "and" ? selection.PopAnd() : selection.PopXor();
        EXPECT_EQ(selection.Top(3), c.after) << c.before << ' ' << op;
    }
}

TEST(GOSelectable, RollsAWindowAndKeepsWhatLiesBelow) {
    Selection selection("10011");
    selection.Roll(3, 1);
    EXPECT_EQ(selection.Top(5), "00111");
}

TEST(GOSelectable, KeepsTheDeepestEntryWhenPopped) {
    Selection selection("1");
    for (int i = 0; i < 31; ++i) selection.Push(false);
    for (int i = 0; i < 33; ++i) selection.Pop();
    EXPECT_TRUE(selection.IsSelected());
}

}  // namespace
