#include "pdf/file/repair/GAFoundSections.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Object = GARawObjectReader::Object;

Object MakeDict(GARawObjectReader::Key key, int64_t value) {
    Object dict;
    dict.hasDict = true;
    dict.values[key] = {GASyntaxToken::Integer, value, ""};
    return dict;
}
const Object kPlain = MakeDict(GARawObjectReader::kLength, 0);

TEST(GAFoundSections, LaterSectionsAreNewer) {
    GAFoundSections tables, streams;
    for (const int64_t offset : {100, 200, 300}) {
        tables.AddTable(offset);
        tables.AddTrailer(offset + 10, offset == 200 ? MakeDict(GARawObjectReader::kRoot, 1) : kPlain);
        streams.AddXRefStream(offset, kPlain);
    }
    EXPECT_THAT(tables.GetNewestFirst(), ElementsAre(300, 200, 100));
    EXPECT_THAT(streams.GetNewestFirst(), ElementsAre(300, 200, 100));
    EXPECT_EQ(tables.GetTrailer(300), 210) << "the only one with a catalog";
    EXPECT_EQ(streams.GetTrailer(100), 100);
    EXPECT_EQ(GAFoundSections().GetTrailer(0), -1);
    // The first one of a linearised file is read first, and nothing goes without the second.
    streams.SetLinearized();
    EXPECT_THAT(streams.GetNewestFirst(), ElementsAre(300, 100, 200));
    GAFoundSections half;
    half.AddTable(100);
    half.SetLinearized();
    EXPECT_THAT(half.GetNewestFirst(), IsEmpty());
}

TEST(GAFoundSections, StreamsBelongToTheTablesThatNameThem) {
    GAFoundSections sections;
    sections.AddXRefStream(100, kPlain);
    sections.AddTable(200);
    sections.AddTrailer(210, MakeDict(GARawObjectReader::kXRefStm, 95));
    sections.AddTable(400);
    sections.AddTrailer(410, MakeDict(GARawObjectReader::kXRefStm, 295));
    EXPECT_THAT(sections.GetNewestFirst(), IsEmpty()) << "the second stream is missing";
    sections.AddXRefStream(300, kPlain);
    EXPECT_THAT(sections.GetNewestFirst(), ElementsAre(400, 300, 200, 100));
}

}  // namespace
