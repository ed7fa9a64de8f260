#include "model/document/pages/GOPageLabel.h"

#include <gtest/gtest.h>

#include "foundation/containers/GArray.h"
#include "model/document/GTestDocument.h"
#include "model/document/pages/GONumberTree.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using enum GOPageLabelStyle;

const std::string kPages =
    "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 9 9] >> endobj\n"
    "3 0 obj << /Type /Page /Parent 2 0 R >> endobj\n"
    "trailer << /Root 1 0 R >>";

std::string MakeText(const std::string& labels) {
    return "1 0 obj << /Type /Catalog /Pages 2 0 R /PageLabels " + labels + " >> endobj\n" + kPages;
}

// "0 D, 4 D 5": the first pages are numbered from 1, those behind the fourth from 5.
std::string PrintLabels(GODocument& document) {
    GArray<int32_t> keys;
    const GONumberTree tree(document.GetPageLabelTree());
    tree.GetKeys(keys);
    std::string text;
    for (const int32_t key : keys) {
        GAObject value;
        tree.Get(key, value);
        const GADict label = value.ToDict();
        if (!text.empty()) text += ", ";
        text += std::to_string(key);
        if (label.Has(GNameKey("S"))) text += " " + std::string(label.GetName(GNameKey("S")).GetName().GetView());
        if (label.Has(GNameKey("P"))) text += " " + std::string(label.GetString(GNameKey("P")).GetBytes().GetView());
        if (label.Has(GNameKey("St"))) text += " " + std::to_string(label.GetNumber(GNameKey("St")).GetInt());
    }
    return text;
}

GOPageLabel GetLabel(GODocument& document, int32_t index) {
    GOPageLabel label(LowerLetters, "default", 7);
    document.GetPageLabel(index, label);
    return label;
}

TEST(GOPageLabelTest, ChangesOnePageAlone) {
    GTestDocument document(MakeText("null"));
    EXPECT_EQ(GetLabel(*document, 0), GOPageLabel(LowerLetters, "default", 7));
    EXPECT_FALSE(document->HasPageLabels());
    const struct {
        int32_t index;
        GOPageLabel label;
        const char* expected;
    } steps[] = {
        {0, {UpperRoman, "", 1}, "0 R, 1 D 2"},
        {0, {Decimal, "", 1}, "0 D"},
        {3, {LowerLetters, "", 1}, "0 D, 3 a, 4 D 5"},
        {3, {Decimal, "", 4}, "0 D"},
        {2, {None, "x", 1}, "0 D, 2 x, 3 D 4"},
        {3, {None, "x", 2}, "0 D, 2 x, 4 D 5"},
        {INT32_MAX, {None, "end", 1}, "0 D, 2 x, 4 D 5, 2147483647 end"},
    };
    for (const auto& step : steps) {
        document->SetPageLabel(step.index, step.label);
        EXPECT_EQ(PrintLabels(*document), step.expected);
        EXPECT_EQ(GetLabel(*document, step.index), step.label);
    }
}

TEST(GOPageLabelTest, ReadsWhatFilesHold) {
    GTestDocument document(
        MakeText("<< /Nums [2 << /S /r /P (A-) /St 10 >> 5 << /S /X /P 7 /St (1) >> 8 << /St 1e20 >>] >>"));
    EXPECT_EQ(GetLabel(*document, 1), GOPageLabel(LowerLetters, "default", 7));
    EXPECT_EQ(GetLabel(*document, 4), GOPageLabel(LowerRoman, "A-", 12));
    EXPECT_EQ(GetLabel(*document, 6), GOPageLabel(None, "", 2));
    GetLabel(*document, 9);
    GTestDocument farBelow(MakeText("<< /Nums [-2147483648 << /P (A) >>] >>"));
    EXPECT_EQ(GetLabel(*farBelow, 0), GOPageLabel(None, "A", INT32_MAX));
}

TEST(GOPageLabelTest, FollowsImportedPages) {
    GTestDocument source(MakeText("<< /Nums [0 << /S /R /St 4 >>] >>")), plain(MakeText("null"));
    GTestDocument broken(MakeText("<< /Nums [0 7] >>")), document(MakeText("null"));
    document->ImportPages(1, *plain, 0, 1);
    EXPECT_FALSE(document->HasPageLabels());
    document->ImportPages(1, *source, 0, 1);
    document->ImportPages(2, *broken, 0, 1);
    EXPECT_EQ(document->GetPageCount(), 4);
    EXPECT_EQ(PrintLabels(*document), "0 D, 1 R 4, 2 D 3");
    broken->ImportPages(1, *source, 0, 1);
    EXPECT_EQ(broken->GetPageCount(), 2);
}

}  // namespace
