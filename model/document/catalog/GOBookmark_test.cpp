#include "model/document/catalog/GOBookmark.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColorValue.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// A closed item B with two children, between A and C.
const std::string kOutline =
    "1 0 obj << /Type /Catalog /Outlines 2 0 R >> endobj\n"
    "2 0 obj << /Title (Root) /First 3 0 R /Last 5 0 R /Count 3 >> endobj\n"
    "3 0 obj << /Title (A) /Parent 2 0 R /Next 4 0 R >> endobj\n"
    "4 0 obj << /Title (B) /Parent 2 0 R /Prev 3 0 R /Next 5 0 R /First 6 0 R /Last 7 0 R "
    "/Count -2 >> endobj\n"
    "5 0 obj << /Title (C) /Parent 2 0 R /Prev 4 0 R >> endobj\n"
    "6 0 obj << /Title (b1) /Parent 4 0 R /Next 7 0 R >> endobj\n"
    "7 0 obj << /Title (b2) /Parent 4 0 R /Prev 6 0 R >> endobj\n"
    "trailer << /Root 1 0 R >>";

GOBookmark* GetOutlines(GODocument& document, bool create = false) {
    return document.GetImp().GetOutlines(create);
}

// "Root 3 (A B -1 (b1))", with a "!" where links back don't fit those forward.
std::string Print(const GOBookmark& bookmark) {
    std::string text(bookmark.GetDict().GetString(GNameKey("Title")).GetBytes().GetView());
    if (bookmark.GetDict().Has(GNameKey("Count"))) text += " " + std::to_string(bookmark.GetCount());
    const GOBookmark* before = nullptr;
    for (const GOBookmark* child = bookmark.GetFirst(); child; child = child->GetNext()) {
        text += (before ? " " : " (") + Print(*child);
        if (child->GetPrev() != before || child->GetParent() != &bookmark) text += "!";
        before = child;
    }
    if (bookmark.GetLast() != before) text += "!";
    return before ? text + ")" : text;
}

GSharedObject<GOBookmark> MakeItem(GODocument& document, const char* title) {
    const GADict dict(document.GetGADoc(), GAStorage::Indirect);
    dict.Put(GNameKey("Title"), GAString(document.GetGADoc(), GBuffer(title), GAStorage::Direct));
    return GOObjectFactory::Get()->GetBookmark(dict);
}

TEST(GOBookmarkTest, InsertsItems) {
    GTestDocument document(kOutline);
    GOBookmark& root = *GetOutlines(*document);
    GOBookmark& b = *root.GetFirst()->GetNext();
    EXPECT_EQ(Print(root), "Root 3 (A B -2 (b1 b2) C)");
    EXPECT_FALSE(b.IsOpen());
    root.GetFirst()->InsertBefore(*MakeItem(*document, "x"));
    root.GetLast()->InsertAfter(*MakeItem(*document, "y"));
    root.GetLast()->InsertBefore(*MakeItem(*document, "z"));
    EXPECT_EQ(Print(root), "Root 6 (x A B -2 (b1 b2) C z y)");
    b.AppendChild(*MakeItem(*document, "b3"));
    b.GetFirst()->AppendChild(*MakeItem(*document, "c"));
    EXPECT_EQ(Print(root), "Root 10 (x A B 4 (b1 1 (c) b2 b3) C z y)");

    const GSharedObject<GOBookmark> item = MakeItem(*document, "i");
    EXPECT_THROW(root.InsertBefore(*item), GAExWrongObjectType);
    EXPECT_EQ(Print(*item), "i");
}

TEST(GOBookmarkTest, RemovesItemsWithTheirChildren) {
    GTestDocument document(kOutline);
    GOBookmark& root = *GetOutlines(*document);
    const GSharedObject<GOBookmark> a = root.GetFirst(), b = a->GetNext();
    root.GetFirst()->RemoveNext();
    EXPECT_EQ(Print(root), "Root 2 (A C)");
    EXPECT_EQ(Print(*b), "B -2 (b1 b2)");
    for (const char* link : {"Parent", "Prev", "Next"}) EXPECT_FALSE(b->GetDict().Has(GNameKey(link)));

    a->AppendChild(*b);
    EXPECT_EQ(Print(root), "Root 3 (A 1 (B -2 (b1 b2)) C)");
    b->RemoveLastChild();
    b->RemoveFirstChild();
    b->RemoveFirstChild();
    EXPECT_EQ(Print(root), "Root 3 (A 1 (B 0) C)");
    a->RemoveLastChild();
    EXPECT_EQ(Print(root), "Root 2 (A 0 C)");
    root.GetLast()->RemovePrev();
    root.GetLast()->RemovePrev();
    EXPECT_EQ(Print(root), "Root 1 (C)");
}

TEST(GOBookmarkTest, OpensAndCloses) {
    GTestDocument document(kOutline);
    GOBookmark& root = *GetOutlines(*document);
    GOBookmark& b = *root.GetFirst()->GetNext();
    b.SetOpen(false);
    root.GetFirst()->SetOpen(true);
    EXPECT_EQ(Print(root), "Root 3 (A B -2 (b1 b2) C)");
    b.SetOpen(true);
    EXPECT_EQ(Print(root), "Root 5 (A B 2 (b1 b2) C)");
    b.SetOpen(false);
    EXPECT_EQ(Print(root), "Root 3 (A B -2 (b1 b2) C)");

    b.SetFlags(3);
    b.SetColor(GORGBValue(1, 0, 0.5));
    EXPECT_EQ(b.GetDict().GetNumber(GNameKey("F")).GetInt(), 3);
    const GAArray color = b.GetDict().GetArray(GNameKey("C"));
    EXPECT_TRUE(color.IsIndirect());
    EXPECT_EQ(color.GetRealAt(0), 1);
    EXPECT_EQ(color.GetRealAt(2), 0.5);
}

TEST(GOBookmarkTest, StandsForOneDictionary) {
    GTestDocument document("1 0 obj << /Type /Catalog /Outlines 99 0 R >> endobj trailer << /Root 1 0 R >>");
    EXPECT_EQ(GetOutlines(*document), nullptr);
    const GSharedObject<GOBookmark> root = GetOutlines(*document, true);
    EXPECT_EQ(GetOutlines(*document), root);
    root->AppendChild(*MakeItem(*document, "A"));
    GOCloneStrategyDeepRes deep(document->GetGADoc(), true);
    const GSharedObject<GOBookmark> copy = GOCloneOf(*root, deep);
    EXPECT_NE(copy->GetDict(), root->GetDict());
    EXPECT_EQ(GOObjectFactory::Get()->GetBookmark(copy->GetDict()), copy);
    EXPECT_EQ(copy->GetFirst()->GetParent(), copy);
    GOCloneStrategyShallow shallow;
    EXPECT_EQ(GSharedObject<GOBookmark>(GOCloneOf(*root, shallow))->GetDict(), root->GetDict());
    EXPECT_EQ(GetOutlines(*document), root);
}

// A and B are each other's next and parent; C is A's last child, but knows none before it.
TEST(GOBookmarkTest, EndsInListsThatBiteTheirTails) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Outlines 2 0 R >> endobj\n"
        "2 0 obj << /Title (A) /Parent 3 0 R /First 3 0 R /Last 4 0 R /Next 3 0 R /Prev 3 0 R >> endobj\n"
        "3 0 obj << /Title (B) /Parent 2 0 R /First 2 0 R /Next 2 0 R /Prev 2 0 R >> endobj\n"
        "4 0 obj << /Title (C) /Parent 2 0 R >> endobj\n"
        "trailer << /Root 1 0 R >>");
    GOBookmark& a = *GetOutlines(*document);
    EXPECT_THROW(a.RemoveLastChild(), GAExWrongObjectType);
    a.InsertAfter(*MakeItem(*document, "x"));
    a.AppendChild(*MakeItem(*document, "y"));
    EXPECT_GT(a.GetCount(), 0);
    a.GetFirst()->SetOpen(false);
    EXPECT_NE(GetOutlines(*document, true), nullptr);
}

// The parent that the items name, and the last one, are copies. Some know none before them.
TEST(GOBookmarkTest, AddsWhereViewersLook) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Outlines 2 0 R >> endobj\n"
        "2 0 obj << /Title (Root) /First 3 0 R /Last 8 0 R >> endobj\n"
        "3 0 obj << /Title (A) /Parent 9 0 R /Next 4 0 R >> endobj\n"
        "4 0 obj << /Title (B) /Parent 9 0 R /First 5 0 R /Last 5 0 R >> endobj\n"
        "5 0 obj << /Title (b1) /Parent 9 0 R /Next 6 0 R >> endobj\n"
        "6 0 obj << /Title (b2) /Parent 9 0 R >> endobj\n"
        "8 0 obj << /Title (B) /Parent 9 0 R /Prev 3 0 R >> endobj\n"
        "9 0 obj << /Title (Root) /First 3 0 R /Last 8 0 R >> endobj\n"
        "trailer << /Root 1 0 R >>");
    GOBookmark& root = *GetOutlines(*document, true);
    EXPECT_EQ(Print(root), "Root (A B (b1 b2))");
    EXPECT_FALSE(document->GetGADoc().GetImp()->IsModified());
    root.AppendChild(*MakeItem(*document, "C"));
    EXPECT_EQ(Print(root), "Root 3 (A B (b1 b2) C)");
}

// The first one leads nowhere, the last one is the outline itself.
TEST(GOBookmarkTest, AddsToAnEmptyOutline) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Outlines 2 0 R >> endobj\n"
        "2 0 obj << /Title (Root) /First 3 0 R /Last 2 0 R >> endobj\n"
        "trailer << /Root 1 0 R >>");
    GOBookmark& root = *GetOutlines(*document, true);
    root.AppendChild(*MakeItem(*document, "A"));
    EXPECT_EQ(Print(root), "Root 1 (A)");
}

// Behind A comes a page. Among its children, B is followed by an item that can't be read, and only A itself leads to C.
TEST(GOBookmarkTest, LeavesWhatIsNoItemOrMayBeLost) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Outlines 2 0 R >> endobj\n"
        "2 0 obj << /First 3 0 R /Last 3 0 R >> endobj\n"
        "3 0 obj << /Title (A) /First 4 0 R /Last 6 0 R /Next 7 0 R >> endobj\n"
        "4 0 obj << /Title (B) /Next 5 0 R >> endobj\n"
        "5 0 obj << /Title (damaged endobj\n"
        "6 0 obj << /Title (C) >> endobj\n"
        "7 0 obj << /Type /Page /Parent 8 0 R >> endobj 8 0 obj << /Type /Pages >> endobj\n"
        "trailer << /Root 1 0 R >>");
    const GOBookmark& a = *GetOutlines(*document, true)->GetFirst();
    EXPECT_EQ(a.GetNext()->GetParent()->GetDict().GetName(GNameKey("Type")).GetName(), "Pages");
    ASSERT_TRUE(a.GetLast());
    EXPECT_EQ(a.GetLast()->GetDict().GetString(GNameKey("Title")).GetBytes(), "C");
}

}  // namespace
