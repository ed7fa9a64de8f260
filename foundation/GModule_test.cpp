#include "foundation/GModule.h"

#include <gtest/gtest.h>

#include <string>

static std::string events;

static bool Succeed() {
    return events += "+", true;
}
static bool Refuse() {
    return events += "!", false;
}
static bool Throw() {
    throw 1;
}

TEST(GModule, FailedStartStopsWhatWasStarted) {
    const GModule first = {Succeed, [] { events += "1"; }};
    const GModule second = {Succeed, [] { events += "2"; }};
    const GModule refusing = {Refuse, [] { events += "3"; }};
    const GModule throwing = {Throw, [] { events += "3"; }};

    events.clear();
    EXPECT_FALSE(GStartModules(std::initializer_list<GModule>{first, second, refusing, first}.begin(), 4));
    EXPECT_EQ(events, "++!21");
    events.clear();
    EXPECT_THROW(GStartModules(std::initializer_list<GModule>{first, second, throwing}.begin(), 3), int);
    EXPECT_EQ(events, "++21");
}
