// What another program makes of the files that we write.

#include <gmock/gmock.h>

#include <cstdlib>

#include "foundation/memory/GBigEndian.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/TestFolder.h"

namespace {

// Has something for every hint table. The objects of a group say which it is.
constexpr char kText[] = R"(%PDF-1.6
1 0 obj << /Type /Catalog /Pages 2 0 R /Outlines 20 0 R /Threads [22 0 R] /PageLabels 24 0 R /AcroForm 25 0 R
           /StructTreeRoot 28 0 R /Names << /Dests 30 0 R /Renditions 31 0 R /EmbeddedFiles 32 0 R >> >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 /MediaBox [0 0 7 7] /Resources << /Font 6 0 R >> >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Annots [27 0 R 10 0 R] /Thumb 12 0 R >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Contents 7 0 R /Shared 9 0 R /Also 15 0 R >> endobj
5 0 obj << /Type /Page /Parent 2 0 R /Contents 8 0 R /Shared 9 0 R /Also 16 0 R /Thumb 13 0 R >> endobj
6 0 obj << /F << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >> endobj
7 0 obj << /Length @ >> stream
0 0 1 1 re f
endstream endobj
8 0 obj << /Length @ >> stream
0 0 1 1 re f
endstream endobj
9 0 obj (shared) endobj
10 0 obj << /Subtype /Link /Dest [11 0 R /Fit] >> endobj
11 0 obj << /Type /Page /Parent 2 0 R /Contents 8 0 R >> endobj
12 0 obj << /Group /T /Length 0 /ColorSpace 14 0 R >> stream
endstream endobj
13 0 obj << /Length 0 /ColorSpace 14 0 R /Also [15 0 R 16 0 R] >> stream
endstream endobj
14 0 obj [/DeviceGray] endobj
15 0 obj (on a page and in the thumbnail of another) endobj
16 0 obj (on a page and in its thumbnail) endobj
20 0 obj << /Group /O /First 21 0 R /Last 21 0 R >> endobj
21 0 obj << /Group /O /Title (One) /Parent 20 0 R /Dest [4 0 R /Fit] >> endobj
22 0 obj << /F 23 0 R >> endobj
23 0 obj << /Group /A /T 22 0 R /N 23 0 R /V 23 0 R /P 4 0 R >> endobj
24 0 obj << /Group /L /Nums [0 << /S /r >>] >> endobj
25 0 obj << /Fields [26 0 R 27 0 R] >> endobj
26 0 obj << /Group /V /FT /Tx /T (hidden) >> endobj
27 0 obj << /Subtype /Widget /FT /Tx /T (shown) /Rect [0 0 1 1] >> endobj
28 0 obj << /Group /C /K 29 0 R >> endobj
29 0 obj << /Group /C /P 28 0 R /Pg 4 0 R /A 9 0 R >> endobj
30 0 obj << /Group /E /Names [(a) [5 0 R /Fit]] >> endobj
31 0 obj << /Group /R /Names [] >> endobj
32 0 obj << /Names [(file) 33 0 R] >> endobj
33 0 obj << /Type /Filespec /F (file) /EF << /F 34 0 R >> >> endobj
34 0 obj << /Group /B /Length @ >> stream
attached
endstream endobj
35 0 obj << /Group /I /Huge 123456789012345678901234567890.5 >> endobj
trailer << /Root 1 0 R /Info 35 0 R >>
)";

struct Form {
    const char* name;
    uint32_t flags;
    GAObjectCompression compression = GAObjectCompression::Keep;
    int32_t encryptionLevel = 0;
    // What qpdf says of it.
    const char* mark = "No syntax or stream encoding errors";
};

void PrintTo(const Form& form, std::ostream* out) {
    *out << form.name;
}

class GASavedFilesTest : public TestFolder {
  protected:
    GADoc Save(const Form& form, GTestXRef xref) const {
        GADoc doc(Write("document.pdf", GMakeTestPdf(kText, xref)));
        GADocSaveParams params;
        params.flags = form.flags;
        params.compression = form.compression;
        if (form.encryptionLevel != 0) {
            params.SetOwnerPassword("owner");
            params.SetSecuritySettings({form.encryptionLevel, 0, 0, 0, 1});
        }
        doc.Save(params);
        return doc;
    }

    GTestDoc layer{"1 0 obj << >> endobj trailer << /Root 1 0 R >>"};
};

class GASavedFormsTest : public GASavedFilesTest, public testing::WithParamInterface<Form> {};

using enum GADocSaveParams::Flags;
using enum GAObjectCompression;
INSTANTIATE_TEST_SUITE_P(
    , GASavedFormsTest,
    testing::Values(Form{"Full", 0}, Form{"Incremental", kIncremental}, Form{"Compressed", kMergeEquivalent, All},
                    Form{"IncrementalCompressed", kIncremental, All},
                    Form{"Linearized", kLinearize, Keep, 0, "File is linearized"},
                    Form{"LinearizedMergedAES", kLinearize | kMergeEquivalent, Keep, 3, "File is linearized"},
                    Form{"RC4", 0, Keep, 2, "R = 3"}, Form{"CompressedAES", 0, All, 3, "AESv2"}),
    testing::PrintToStringParamName());

TEST_P(GASavedFormsTest, QpdfFindsNoFault) {
    for (const GTestXRef xref : {GTestXRef::Table, GTestXRef::Stream}) {
        Save(GetParam(), xref).Close();
        const std::string command = "qpdf --check " + Text(At("document.pdf")) + " >" + Text(At("said")) + " 2>&1";
        EXPECT_EQ(std::system(command.c_str()), 0) << Read(At("said"));
        EXPECT_THAT(Read(At("said")), testing::HasSubstr(GetParam().mark));
    }
}

// By its field each page leads to the widgets of all others. Followed from every page, they take minutes.
TEST_F(GASavedFilesTest, AFormIsWalkedOnceForAllPages) {
    std::string pages = "1 0 obj << /Pages 2 0 R /AcroForm << /Fields [3 0 R] >> >> endobj\n2 0 obj << /Kids [";
    std::string widgets = "] >> endobj\n3 0 obj << /Kids [", objects = "] >> endobj\n";
    for (int number = 4; number < 10'000; number += 2) {
        const std::string page = std::to_string(number) + " 0 ", widget = std::to_string(number + 1) + " 0 ";
        pages += page + "R ";
        widgets += widget + "R ";
        objects += page + "obj << /Parent 2 0 R /Annots [" + widget + "R] >> endobj\n";
        objects += widget + "obj << /Subtype /Widget /Parent 3 0 R >> endobj\n";
    }
    GADoc doc(Write("document.pdf", GMakeTestPdf(pages + widgets + objects + "trailer << /Root 1 0 R >>")));
    GADocSaveParams params;
    params.flags = kLinearize;
    doc.Save(params);
    EXPECT_TRUE(doc.GetImp()->IsLinearized());
    doc.Close();
}

// qpdf reads only the tables for pages, shared objects and outlines.
TEST_F(GASavedFilesTest, HintsLeadToTheirGroups) {
    const GADoc doc = Save({"", kLinearize}, GTestXRef::Table);
    const std::string file = Read(doc.GetPathName());
    const GAArray place = static_cast<GANativeObjectFactory&>(doc.RequireObjectFactory())
                              .GetLinearizationDict()
                              .ToDict()
                              .GetArray(GNameKey("H"));
    const GAStream hints = doc.GetImp()->GetObject(std::stoi(file.substr(place.GetNumber(0).GetInt()))).ToStream();
    GBuffer data;
    hints.GetData(data);
    const auto read = [&](const char* table, int32_t at, int32_t bytes = 4) {
        return GReadBigEndian(data.GetBytes() + hints.GetDict().GetNumber(GNameKey(table)).GetInt() + at, bytes);
    };
    // Offsets leave out the hints themselves.
    const auto getText = [&](const char* table, size_t length) {
        return file.substr(read(table, 4) + place.GetNumber(1).GetInt(), length);
    };

    size_t previous = 0;
    for (const char* const table : {"B", "O", "A", "E", "L", "V", "C", "R", "I", "T"}) {
        SCOPED_TRACE(table);
        EXPECT_GT(read(table, 4), previous);
        previous = read(table, 4);
        EXPECT_THAT(getText(table, 20), testing::StartsWith(std::to_string(read(table, 0)) + " 0 obj"));
        const GADict first = GAGetDictOf(doc.GetImp()->GetObject(static_cast<int32_t>(read(table, 0))));
        EXPECT_TRUE(GAIsName(first.Get(GNameKey("Group")), table));
        if (*table == 'B' || *table == 'T') continue;
        EXPECT_EQ(read(table, 8), *table == 'O' || *table == 'C' ? 2u : 1u);
        EXPECT_THAT(getText(table, read(table, 12)), testing::EndsWith("endobj\r"));
    }
    EXPECT_EQ(read("C", 16), 1u) << "shared objects";
    EXPECT_EQ(read("B", 8), 1u) << "files";
    EXPECT_EQ(read("T", 8), 2u) << "pages with thumbnails";
    EXPECT_EQ(read("T", 34), 1u) << "objects that they share";
    EXPECT_EQ(read("T", 42, 1), 0b0100'0000u) << "pages without one before each";
    doc.Close();
}

}  // namespace
