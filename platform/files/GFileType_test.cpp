#include "platform/files/GFileType.h"

#include "platform/files/TestFolder.h"

using GFileTypeTest = TestFolder;

TEST_F(GFileTypeTest, FindsByExtensionWithoutRegardToCase) {
    EXPECT_EQ(GFileType::FindByExtension("PDF"), GFileType::FindByIndex(GFileType::kPDF));
    EXPECT_EQ(GFileType::FindByExtension("xml")->GetID(), 7023);
    EXPECT_EQ(GFileType::FindByIndex(11), nullptr);
}

TEST_F(GFileTypeTest, LearnsUnknownKinds) {
    EXPECT_EQ(GFileType::FindByIndex(0), nullptr);
    const GFileType* made = GFileType::FindByExtension("abc");
    EXPECT_EQ(made->GetID(), -1);
    EXPECT_EQ(GFileType::FindByExtension("abc"), made);
    EXPECT_EQ(GFileType::FindByIndex(0), made);
}

TEST_F(GFileTypeTest, FindsByCodes) {
    struct Case {
        const char *creator, *type, *extension;
        int32_t index;
    };
    for (const Case& c :
         {Case{"CARO", "PDF ", "", 1}, Case{"8BIM", "8BCO", "", 38}, Case{"\?\?\?\?", "TEXT", "csv", 36},
          Case{"XPR3", "XML ", "", 27}, Case{"\?\?\?\?", "\?\?\?\?", "", 1}, Case{"ABCD", "TEXT", "", 4},
          Case{"CARO", "PDF ", "pdfx", 0}})
        EXPECT_EQ(GFileType::FindByCodes(c.creator, c.type, c.extension)->GetIndex(), c.index) << c.creator << c.type;
    EXPECT_EQ(GFileType::FindByCodes(0x4341524F, 0x50444620, "")->GetIndex(), 1);
}
