#include "model/document/catalog/GODPartTree.h"

#include <gtest/gtest.h>

#include "model/document/GTestDocument.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using Iterator = GODPartNodeIterator<GODPartNode>;

const std::string kRoot =
    "1 0 obj << /Type /Catalog /DPartRoot 2 0 R >> endobj\n"
    "2 0 obj << /DPartRootNode 3 0 R /NodeNameList [/Document /Record] >> endobj\n";
const std::string kTrailer = "\ntrailer << /Root 1 0 R >>";

// The root S has the children A, with C below it, and B.
const std::string kParts = kRoot +
                           "3 0 obj << /N /S /Parent 2 0 R /DParts [[4 0 R] [5 0 R]] >> endobj\n"
                           "4 0 obj << /N /A /Parent 3 0 R /DParts [[6 0 R]] >> endobj\n"
                           "5 0 obj << /N /B /Parent 3 0 R >> endobj\n"
                           "6 0 obj << /N /C /Parent 4 0 R >> endobj" +
                           kTrailer;

std::string GetName(const GODPartNode& node) {
    return std::string(node.GetDict().GetName(GNameKey("N")).GetName().GetView());
}

std::string Walk(GODocument& document, const char* level = "") {
    std::string names;
    for (Iterator node(document.GetDPartTree()->GetRootNode(), level); !(node == Iterator()); ++node) {
        names += GetName(**node);
    }
    return names;
}

TEST(GODPartTreeTest, WalksInOrder) {
    GTestDocument document(kParts);
    EXPECT_EQ(Walk(*document), "SACB");
    EXPECT_EQ(Walk(*document, "Document"), "S");
    EXPECT_EQ(Walk(*document, "Record"), "AB");
    EXPECT_EQ(Walk(*document, "None"), "");

    Iterator node(document->GetDPartTree()->GetRootNode());
    ++ ++ ++node;
    std::string names;
    for (; !(node == Iterator()); --node) names += GetName(**node);
    EXPECT_EQ(names, "BCAS");
}

TEST(GODPartTreeTest, OutlivesItsDocumentsState) {
    GTestDocument document(kParts);
    const GSharedObject<GODPartNode> a = document->GetDPartTree()->GetRootNode()->GetChild(0);
    EXPECT_EQ(GetName(*a->GetParent()), "S");
    const int32_t step = document->BeginUndoStep();
    document->Undo(step);
    EXPECT_EQ(a->GetParent(), nullptr);
    EXPECT_EQ(GetName(*a->GetChild(0)), "C");
    EXPECT_NE(document->GetDPartTree()->GetRootNode()->GetChild(0), a);
    EXPECT_EQ(Walk(*document), "SACB");
}

TEST(GODPartTreeTest, MakesATreeOfAnything) {
    // S lists itself and A twice; A lists S and B, which belongs to S.
    GTestDocument knot(kRoot +
                       "3 0 obj << /N /S /Parent 2 0 R /DParts [[3 0 R 4 0 R 4 0 R 5 0 R]] >> endobj\n"
                       "4 0 obj << /N /A /Parent 3 0 R /DParts [[3 0 R 5 0 R]] >> endobj\n"
                       "5 0 obj << /N /B /Parent 3 0 R >> endobj" +
                       kTrailer);
    EXPECT_EQ(Walk(*knot), "SAB");

    const char* const broken[] = {
        // Above itself.
        "3 0 obj << /Parent 4 0 R >> endobj 4 0 obj << /Parent 3 0 R /DParts [[3 0 R]] >> endobj",
        "3 0 obj << >> endobj",
        "3 0 obj << /Parent 2 0 R /DParts [4 0 R] >> endobj 4 0 obj << /Parent 3 0 R >> endobj",
    };
    for (const char* parts : broken) {
        GTestDocument document(kRoot + parts + kTrailer);
        EXPECT_THROW(document->GetDPartTree(), GAExWrongObjectType) << parts;
        EXPECT_THROW(document->GetDPartTree(), GAExWrongObjectType) << parts;
    }
    GTestDocument plain(GMakePageText(""));
    EXPECT_EQ(plain->GetDPartTree(), nullptr);
    plain->DemoteDPartMetadata();
}

TEST(GODPartTreeTest, DemotesMetadata) {
    GTestDocument document(kRoot +
                           "3 0 obj << /Parent 2 0 R /DParts [[4 0 R]] /DPM << /GTS_Managed << /X 1 /Y [2] >> >> >> "
                           "endobj\n"
                           "4 0 obj << /Parent 3 0 R /DPM << /GTS_Managed << /X 3 >> /GTS_Suspect << /X 4 /Z 5 >> >> "
                           ">> endobj" +
                           kTrailer);
    document->DemoteDPartMetadata();
    const GSharedObject<GODPartNode> root = document->GetDPartTree()->GetRootNode();
    const auto getSuspect = [](const GODPartNode& node) {
        const GADict metadata = node.GetDict().GetDict(GNameKey("DPM"));
        EXPECT_FALSE(metadata.Has(GNameKey("GTS_Managed")));
        return metadata.GetDict(GNameKey("GTS_Suspect"));
    };
    EXPECT_EQ(getSuspect(*root).GetNumber(GNameKey("X")).GetInt(), 1);
    EXPECT_EQ(getSuspect(*root).GetArray(GNameKey("Y")).GetCount(), 1);
    EXPECT_EQ(getSuspect(*root->GetChild(0)).GetNumber(GNameKey("X")).GetInt(), 3);
    EXPECT_EQ(getSuspect(*root->GetChild(0)).GetNumber(GNameKey("Z")).GetInt(), 5);
}

}  // namespace
