#include "pdf/file/GADocNativeImp.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "foundation/containers/GArray.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GDateTime.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "platform/TestProcess.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/TestFolder.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

constexpr char kText[] = R"(%PDF-1.5
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Kids [] >> endobj
3 0 obj << /CreationDate (D:20100315143000Z) >> endobj
trailer << /Root 1 0 R /Info 3 0 R /ID [<01> (b)] >>
)";

class GADocTrailerTest : public testing::TestWithParam<GTestXRef> {};
INSTANTIATE_TEST_SUITE_P(, GADocTrailerTest, testing::Values(GTestXRef::Table, GTestXRef::Stream),
                         testing::PrintToStringParamName());

TEST_P(GADocTrailerTest, AnswersFromTheTrailer) {
    GTestDoc doc(kText, false, GetParam());
    EXPECT_TRUE(doc->GetCatalog().GetDict(GNameKey("Pages")).Has(GNameKey("Kids")));
    EXPECT_EQ(doc->GetImp()->GetObject(2), doc->GetCatalog().Get(GNameKey("Pages")));
    GBuffer first, second;
    doc->GetID(first, second);
    EXPECT_EQ(first, "\x01");
    EXPECT_EQ(second, "b");
    GDateTime date;
    ASSERT_TRUE(doc->ReadCreationDate(date));
    EXPECT_EQ(date.GetYear(), 2010);
    EXPECT_EQ(doc->GetImp()->GetEncryptionMethod(), GAEncryptionMethod::None);
    EXPECT_EQ(doc->GetPermissions(), -1);
    EXPECT_FALSE(doc->GetImp()->IsLinearized());
    EXPECT_FALSE(doc->GetImp()->WasRepaired());
    EXPECT_FALSE(doc->GetImp()->IsModified());
}

// Makes a file that is open in this process unreadable.
class BrokenDisk {
  public:
    explicit BrokenDisk(const GADoc& doc) {
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code error;
            if (std::filesystem::read_symlink(entry, error) == doc.GetPathName().GetSystemPath())
                file_ = std::stoi(entry.path().filename());
        }
        sound_ = dup(file_);
        const int unreadable = open("/dev/null", O_WRONLY);
        dup2(unreadable, file_);
        close(unreadable);
    }
    ~BrokenDisk() {
        dup2(sound_, file_);
        close(sound_);
    }

  private:
    int file_ = -1;
    int sound_;
};

TEST_P(GADocTrailerTest, AnObjectIsNotLostBecauseTheDiskFailsOnce) {
    const GTestDoc doc(R"(
        4 0 obj (old) endobj trailer << /Root 1 0 R >>
        1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>)",
                       false, GetParam());
    EXPECT_FALSE(doc->GetImp()->HasReadFailed());
    // The object stream, where there is one, whose data haven't been read.
    const GAObject container = doc->GetImp()->GetObject(5);
    {
        const BrokenDisk disk(*doc);
        EXPECT_THROW(doc->GetImp()->GetObject(4), PUNIXSystemException);
    }
    EXPECT_TRUE(doc->GetImp()->HasReadFailed());
    EXPECT_EQ(doc->GetImp()->GetObject(4).ToString().GetBytes(), "old");
}

TEST_P(GADocTrailerTest, TheFileIsReadAgainWithoutLosingItsLock) {
    const GTestDoc doc(kText, true, GetParam());
    doc->GetCatalog().Remove(GNameKey("Pages"));
    EXPECT_TRUE(doc->GetImp()->OpenAsSaved().GetCatalog().GetDict(GNameKey("Pages")).Has(GNameKey("Kids")));
    TestProcess other([&](const TestProcess&) { EXPECT_TRUE(GFileSystem::IsInUse(doc->GetPathName())); });
    EXPECT_TRUE(other.EndsWell());
}

struct Closing : GReceiver<GADoc> {
    Closing() {
        for (int32_t id : {705, 707, 708}) Subscribe(id);
    }
    void OnMessage(int32_t id, const GADoc&) override { signals.push_back(id); }
    std::vector<int32_t> signals;
};

TEST(GADocNativeImpTest, TheLastOpenerCloses) {
    GTestDoc doc(kText);
    GAObject kept = doc->GetCatalog();
    Closing closing;
    GADoc(*doc).LoadOrCreate();
    doc->Close();
    EXPECT_TRUE(closing.signals.empty());
    doc->Close();
    EXPECT_THAT(closing.signals, testing::ElementsAre(707, 705, 708));
    EXPECT_EQ(doc->GetFile(), nullptr);
    EXPECT_TRUE(kept.IsDead());
    doc->Close();
    doc->GetImp()->Load();
    EXPECT_EQ(doc->GetCatalog().GetCount(), 2);
}

TEST(GADocNativeImpTest, Versions) {
    const struct {
        const char* header;
        const char* entry;
        int32_t minor;
    } cases[] = {{"1.3", "/Version /1.6", 6}, {"1.3", "/Version 1.5", 5}, {"1.7", "/Version /1.4", 7}, {"1.2", "", 2}};
    for (auto& c : cases) {
        GTestDoc doc(std::string("%PDF-") + c.header + "\n1 0 obj << " + c.entry +
                     " >> endobj trailer << /Root 1 0 R >>");
        int32_t major, minor;
        doc->GetVersion(major, minor);
        EXPECT_EQ(major, 1);
        EXPECT_EQ(minor, c.minor) << c.entry;
    }
}

TEST(GADocNativeImpTest, VersionsFrom14StandInTheCatalog) {
    GTestDoc doc("%PDF-1.4\n1 0 obj << >> endobj trailer << /Root 1 0 R >>", true);
    GNameKey version("Version");
    doc->GetImp()->SetVersion(1, 4);
    EXPECT_FALSE(doc->GetImp()->IsModified());
    doc->GetImp()->SetVersion(1, 6);
    EXPECT_TRUE(doc->GetCatalog().GetName(version).EqualsText("1.6"));
    doc->GetImp()->SetVersion(1, 3);
    EXPECT_FALSE(doc->GetCatalog().Has(version));
    EXPECT_TRUE(doc->GetImp()->IsModified());
    int32_t major, minor;
    doc->GetImp()->WriteHeaderVersion();
    EXPECT_TRUE(doc->GetImp()->GetHeaderVersion(major, minor));
    EXPECT_EQ(minor, 3);
}

TEST(GADocNativeImpTest, SignaturesLimitChanges) {
    const struct {
        const char* parameters;
        uint32_t permissions;
    } cases[] = {{"/TransformParams << /P 1 >>", 0xFFFFFFDB}, {"/TransformParams << /P 2 >>", 0xFFFFFFFF}, {"", ~0u}};
    for (auto& c : cases) {
        GTestDoc doc(std::string("1 0 obj << /Perms << /DocMDP << /Reference [null << /TransformMethod /DocMDP ") +
                     c.parameters + " >>] >> >> >> endobj trailer << /Root 1 0 R >>");
        EXPECT_EQ(static_cast<uint32_t>(doc->GetPermissions()), c.permissions) << c.parameters;
    }
}

TEST(GADocNativeImpTest, NewDocumentsNeedNoFile) {
    GTestDoc started(kText);
    GADoc doc;
    doc.LoadOrCreate();
    EXPECT_TRUE(doc.GetPathName().IsEmpty());
    EXPECT_TRUE(doc.GetInfo().ToDict().Has(GNameKey("CreationDate")));
    EXPECT_EQ(doc.GetCatalog().GetStorage(), GAStorage::Indirect);
    EXPECT_EQ(GADoc::GetDefault(), GADoc::GetDefault());
    EXPECT_FALSE(GADoc::GetDefault() == doc);
    doc.Close();
}

TEST(GADocNativeImpTest, MissingFiles) {
    GTestDoc started(kText);
    try {
        GADoc doc(GPathName("/no/such/file.pdf"));
        FAIL();
    } catch (const GAExLowLevelNative& exception) {
        EXPECT_EQ(exception.GetCode(), 1000127);
        EXPECT_TRUE(exception.GetFullMessageText() == GString("/no/such/file.pdf: Cannot open document"));
    }
}

constexpr char kLinked[] = R"(
1 0 obj << /Type /Catalog /List [2 0 R] /Other 2 0 R >> endobj
2 0 obj << /Back 1 0 R >> endobj
trailer << /Root 1 0 R >>)";

TEST(GADocHandles, AClosedDocumentAndItsValuesRefuse) {
    const GTestDoc doc(kLinked, true), other(kLinked, true);
    const GNameKey key("Other");
    const GADict catalog = doc->GetCatalog();
    doc->Close();
    GBuffer first, second;
    const std::function<void()> uses[] = {
        [&] { doc->GetCatalog(); },
        [&] { doc->GetInfo(); },
        [&] { doc->GetID(first, second); },
        [&] { doc->GetPermissions(); },
        [&] { GADoc(*doc).Save({}); },
        [&] { GADict(*doc, GAStorage::Direct); },
        [&] { catalog.Get(key); },
        [&] { catalog.Remove(key); },
        [&] { GAObject(catalog).CopyToDoc(*other, false); },
        [&] { GADoc().GetCatalog(); },
    };
    for (size_t i = 0; i < std::size(uses); ++i) EXPECT_EQ(CodeThrownBy(uses[i]), 1000102) << "use " << i;

    GADoc(*doc).LoadOrCreate();
    EXPECT_EQ(CodeThrownBy([&] { catalog.Remove(key); }), 1000102) << "the document has another catalog now";
    EXPECT_TRUE(doc->GetCatalog().Has(key));
}

TEST(GADocHandles, ContainersRefuseDeadForeignAndUnsetValuesBeforeTheyChange) {
    const GTestDoc doc(kLinked, true), other(kLinked, true);
    const GNameKey key("Other");
    const GADict dead = doc->GetCatalog().GetDict(key);
    GADoc(*doc).Save({});
    const GADict foreignHolder(*other, GAStorage::Direct);
    foreignHolder.Put(key, other->GetCatalog());
    const GADict catalog = doc->GetCatalog();
    const GAArray list = catalog.GetArray(GNameKey("List"));
    const std::pair<GADict, int32_t> cases[] = {
        {dead, 1000102}, {other->GetCatalog(), 1000102}, {foreignHolder, 1000102}, {GADict(), 1000000}};
    for (const auto& [refused, code] : cases) {
        const GADict value = refused;
        EXPECT_EQ(CodeThrownBy([&] { catalog.Put(key, value); }), code);
        EXPECT_EQ(CodeThrownBy([&] { list.Put(5, value); }), code);
        EXPECT_EQ(CodeThrownBy([&] { GAStream(*doc, value, "data", {}, false); }), code);
    }
    EXPECT_EQ(list.GetCount(), 1);
    EXPECT_EQ(list.Get(0), catalog.Get(key));
    EXPECT_FALSE(doc->GetImp()->IsModified());
    EXPECT_EQ(CodeThrownBy([&] { GADict().Has(key); }), 1000000);

    // What refers to nothing is the same in every document.
    catalog.Put(key, GANumber(*other, 7, GAStorage::Direct));
    EXPECT_EQ(catalog.Get(key).GetDoc(), *doc);
}

}  // namespace
