#include "model/content/paths/GOSubPathEditable.h"

#include <gtest/gtest.h>

#include <sstream>

#include "model/document/GTestDocument.h"

namespace {

std::string Print(const GOSubPath& subPath) {
    std::ostringstream out;
    for (GPathDataIterator record(subPath.GetPathData()); record.Next();) {
        const auto opcode = int32_t(record.GetOpcode());
        const GPoint points[] = {record.GetPoint(), record.GetPoint2(), record.GetPoint3()};
        for (int32_t i = 0; i < GGetPathNumberCount(uint8_t(opcode)) / 2; ++i) {
            out << points[i].x << ',' << points[i].y << ' ';
        }
        out << "?mRlcvyh"[opcode] << ' ';
    }
    return out.str();
}

// From what Print gives.
GOSubPathEditable Parse(const std::string& text) {
    GOSubPath subPath;
    std::istringstream in(text);
    std::vector<GPoint> p;
    for (std::string word; in >> word;) {
        if (const size_t comma = word.find(','); comma != word.npos) {
            p.push_back({std::stod(word), std::stod(word.substr(comma + 1))});
            continue;
        }
        switch (word[0]) {
            case 'm':
                subPath.SetMoveTo(p[0]);
                break;
            case 'R':
                subPath.SetRectOriginSize(p[0], p[1]);
                break;
            case 'l':
                subPath.LineTo(p[0]);
                break;
            case 'c':
                subPath.CurveTo(p[0], p[1], p[2]);
                break;
            case 'v':
                subPath.CurveToV(p[0], p[1]);
                break;
            case 'y':
                subPath.CurveToY(p[0], p[1]);
                break;
            default:
                subPath.ClosePath();
        }
        p.clear();
    }
    return GOSubPathEditable(subPath);
}

using Indices = GOSubPathEditable::Indices;

TEST(GOSubPathEditableTest, EditsNodes) {
    GTestModel model;
    const struct {
        const char* before;
        void (*edit)(GOSubPathEditable& path);
        const char* after;
    } cases[] = {
        {"1,2 3,4 R", [](auto& path) { path.Commit(); }, "1,2 m 4,2 l 4,6 l 1,6 l h "},
        {"0,0 m 1,0 l 2,1 l", [](auto& path) { path.Reverse(); }, "2,1 m 1,0 l 0,0 l "},
        {"0,0 m 1,0 l 2,1 l h", [](auto& path) { path.Reverse(); }, "2,1 m 1,0 l 0,0 l h "},
        {"0,0 m 1,1 2,2 3,0 c 4,4 5,5 v 6,6 7,7 y", [](auto& path) { path.Reverse(); },
         "7,7 m 6,6 5,5 v 4,4 3,0 y 2,2 1,1 0,0 c "},
        {"0,0 m 3,3 l", [](auto& path) { path.ConvertToCurves({1}); }, "0,0 m 1,1 2,2 3,3 c "},
        {"0,0 m 1,1 2,2 3,3 c 4,4 5,5 v",
         [](auto& path) {
             path.ConvertToLines({2, 4, 2});
         },
         "0,0 m 3,3 l 5,5 l "},
        {"0,0 m 1,1 2,2 3,3 c 4,4 5,5 6,6 c", [](auto& path) { path.DeleteNodes({2}); }, "0,0 m 1,1 5,5 6,6 c "},
        {"0,0 m 1,1 2,2 3,3 c 4,4 l h", [](auto& path) { path.DeleteNodes({0}); }, "3,3 m 4,4 l h "},
        {"0,0 m 1,0 l 1,1 l h", [](auto& path) { path.DeleteNodes({2}); }, "0,0 m 1,0 l h "},
        {"0,0 m 4,2 l", [](auto& path) { path.SplitSegment(1, 0.5); }, "0,0 m 2,1 l 4,2 l "},
        {"0,0 m 4,0 l 4,4 l h", [](auto& path) { path.SplitSegment(0, 0.5); }, "0,0 m 4,0 l 4,4 l 2,2 l h "},
        {"0,0 m 0,4 4,4 4,0 c", [](auto& path) { path.SplitSegment(2, 0.5); }, "0,0 m 0,2 1,3 2,3 c 3,3 4,2 4,0 c "},
        {"0,0 m 0,4 8,0 v", [](auto& path) { path.SplitSegment(1, 0.5); }, "0,0 m 0,1 1,1.5 v 2,2 4,2 8,0 c "},
        {"0,0 m 2,0 l 2,3 5,5 6,6 c", [](auto& path) { path.SmoothNodes({1}); }, "0,0 m 2,0 l 5,0 5,5 6,6 c "},
        {"0,0 m 0,0 l 2,3 5,5 6,6 c", [](auto& path) { path.SmoothNodes({1}); }, "0,0 m 0,0 l 2,3 5,5 6,6 c "},
        {"", [](auto& path) { path.ClosePath(); }, ""},
    };
    for (const auto& test : cases) {
        GOSubPathEditable path = Parse(test.before);
        test.edit(path);
        EXPECT_EQ(Print(path), test.after) << test.before;
    }
}

// Whatever goes, what stays is a sub-path through the other points, whose nodes are as if they had been read.
TEST(GOSubPathEditableTest, DeletesAnyNodes) {
    GTestModel model;
    const char* const segments[] = {"1,1 l ", "1,2 1,3 1,1 c ", "1,2 1,1 v ", "1,3 1,1 y "};
    for (int32_t kinds = 0; kinds < 64; ++kinds) {
        const std::string text = std::string("0,0 m ") + segments[kinds & 3] + segments[kinds >> 2 & 3] +
                                 segments[kinds >> 4] + (kinds % 5 ? "" : "h");
        const GOSubPathEditable whole = Parse(text);
        for (int32_t deleted = 0; deleted < 1 << whole.GetNodeCount(); ++deleted) {
            GOSubPathEditable path(whole);
            Indices indices;
            int32_t left = 0;
            for (int32_t i = 0; i < whole.GetNodeCount(); ++i) {
                if (deleted >> i & 1) {
                    indices.Append(i);
                } else if (whole.GetNode(i).IsOnCurve()) {
                    ++left;
                }
            }
            path.DeleteNodes(indices);
            ASSERT_EQ(path.CountPoints(), left) << text << deleted;
            ASSERT_EQ(path.IsClosed(), whole.IsClosed() && left > 0) << text << deleted;
            const GOSubPathEditable read(static_cast<const GOSubPath&>(path));
            ASSERT_EQ(read.GetNodeCount(), path.GetNodeCount()) << text << deleted;
            for (int32_t i = 0; i < read.GetNodeCount(); ++i) {
                ASSERT_EQ(read.GetNode(i).GetKind(), path.GetNode(i).GetKind()) << text << deleted;
            }
        }
    }
}

TEST(GOSubPathEditableTest, MarksWhatAnEditAdds) {
    GTestModel model;
    GOSubPathEditable path = Parse("0,0 m 3,3 l 6,6 l");
    path.SetNodeUserFlags({2}, 4);
    path.SplitSegment(2, 0.5);
    std::string flags;
    for (int32_t i = 0; i < path.GetNodeCount(); ++i) flags += std::to_string(path.GetNode(i).GetFlags());
    EXPECT_EQ(flags, "0024");
    path.SelectNodes({0, 2});
    Indices selected;
    path.PopSelectedNodes(selected);
    EXPECT_EQ(selected.GetCount(), 2);
    path.GetSelectedNodes(selected);
    EXPECT_EQ(selected.GetCount(), 0);
}

}  // namespace
