#include "pdf/file/saving/GADocWriter.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GAObjectCache.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/TestFolder.h"

namespace {

using enum GAObjectCompression;

constexpr char kText[] = R"(%PDF-1.5
5 0 obj << /Type /Catalog /Names 12 0 R /Gone 2 0 R /Alias 13 0 R /Twin 14 0 R >> endobj
12 0 obj << /Data 20 0 R /Text (a\(b) >> endobj
13 0 obj 12 0 R endobj
14 0 obj << /Data 21 0 R /Text (a\(b) >> endobj
20 0 obj << /Length 22 0 R >> stream
hello
endstream endobj
21 0 obj << /Length 22 0 R >> stream
hello
endstream endobj
22 0 obj 5 endobj
trailer << /Root 5 0 R /ID [(first) (second)] >>
)";

const GNameKey kNew("New");

void ExpectContent(const GADoc& doc) {
    const GADict catalog = doc.GetCatalog();
    EXPECT_TRUE(catalog.Get(GNameKey("Gone")).IsNull()) << "a dead reference leads to another object";
    EXPECT_EQ(catalog.Get(GNameKey("Alias")), catalog.Get(GNameKey("Names")));
    for (const char* const key : {"Names", "Twin"}) {
        const GADict dict = catalog.GetDict(GNameKey(key));
        GBuffer data;
        dict.GetStream(GNameKey("Data")).GetData(data);
        EXPECT_EQ(data, "hello");
        EXPECT_EQ(dict.GetString(GNameKey("Text")).GetBytes(), "a(b");
    }
}

void Edit(const GADoc& doc, const char* text) {
    const GADict added(doc, GAStorage::Indirect);
    added.Put(kNew, GAString(doc, GBuffer(text), GAStorage::Direct));
    doc.GetCatalog().Put(kNew, added);
}
GBuffer GetEdit(const GADoc& doc) {
    return doc.GetCatalog().GetDict(kNew).GetString(kNew).GetBytes();
}

GADoc Open(const GPathName& path, const char* password = "") {
    return GADocFactory::Get()->OpenDocument(path, GBuffer(password), true);
}

class GADocWriterTest : public TestFolder, public testing::WithParamInterface<GTestXRef> {
  protected:
    // In the test's own folder, so that whatever a save leaves behind is seen.
    GADocWriterTest() : path(Write("document.pdf", GMakeTestPdf(kText, GetParam()))), doc(Open(path)) {}
    ~GADocWriterTest() override { doc.Close(); }

    GTestDoc layer{"1 0 obj << >> endobj trailer << /Root 1 0 R >>"};
    const GPathName path;
    GADoc doc;
};
INSTANTIATE_TEST_SUITE_P(, GADocWriterTest, testing::Values(GTestXRef::Table, GTestXRef::Stream));

TEST_P(GADocWriterTest, EveryFormHoldsTheSameDocument) {
    const struct {
        uint32_t flags;
        GAObjectCompression compression;
    } forms[] = {{0, Keep}, {0, All}, {GADocSaveParams::kMergeEquivalent, None}, {GADocSaveParams::kIncremental, Keep}};
    for (const auto& form : forms) {
        GADocSaveParams params;
        params.target = At("saved.pdf");
        params.flags = form.flags;
        params.compression = form.compression;
        Edit(doc, "edited");
        const GADict before = doc.GetCatalog();
        doc.Save(params);
        EXPECT_EQ(CodeThrownBy([&] { before.Get(GNameKey("Names")); }), 1000102) << "old values lead nowhere";
        EXPECT_FALSE(doc.GetImp()->IsModified());

        const GADoc saved = Open(params.target);
        for (const GADoc& either : {doc, saved}) {
            ExpectContent(either);
            EXPECT_EQ(GetEdit(either), "edited");
        }
        EXPECT_FALSE(saved.GetImp()->WasRepaired());
        GBuffer first, second;
        saved.GetID(first, second);
        EXPECT_EQ(first, "first");
        EXPECT_EQ(second.GetLength(), 16);
        saved.Close();
    }
    EXPECT_EQ(CountItems(), 2u);
}

TEST_P(GADocWriterTest, EqualObjectsAreMerged) {
    GADocSaveParams params;
    params.flags = GADocSaveParams::kMergeEquivalent;
    doc.Save(params);
    ExpectContent(doc);
    EXPECT_EQ(doc.GetCatalog().Get(GNameKey("Names")), doc.GetCatalog().Get(GNameKey("Twin")));
}

TEST_P(GADocWriterTest, ALinearizedFileBeginsWithTheFirstPage) {
    const GPathName pages = Write("pages.pdf", GMakeTestPdf(R"(
1 0 obj << /Type /Catalog /Pages 2 0 R /Outlines 9 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 /MediaBox [0 0 7 7] /Resources 6 0 R >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Resources << >> >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Contents 7 0 R >> endobj
5 0 obj << /Type /Page /Parent 2 0 R >> endobj
6 0 obj << /Shared true >> endobj
7 0 obj << /Length 8 0 R >> stream
0 0 1 1 re f
endstream endobj
8 0 obj 12 endobj
9 0 obj << /Type /Outlines /Count 0 >> endobj
trailer << /Root 1 0 R >>)",
                                                            GetParam()));
    GADoc linear = Open(pages);
    GADocSaveParams params;
    params.flags = GADocSaveParams::kLinearize;
    params.SetUserPassword("user");
    linear.Save(params);
    EXPECT_TRUE(linear.GetImp()->IsLinearized());
    EXPECT_FALSE(linear.GetImp()->WasRepaired());
    const GADict root = linear.GetCatalog().GetDict(GNameKey("Pages"));
    EXPECT_FALSE(root.Has(GNameKey("MediaBox")));
    const GAArray kids = root.GetArray(GNameKey("Kids"));
    ASSERT_EQ(kids.GetCount(), 3);
    for (int32_t i = 0; i < 3; ++i) {
        EXPECT_EQ(kids.GetDict(i).GetArray(GNameKey("MediaBox")).GetCount(), 4);
        EXPECT_GE(linear.GetObjectOffset(kids.Get(i)), linear.GetObjectOffset(kids.Get(0)));
        EXPECT_EQ(kids.GetDict(i).GetDict(GNameKey("Resources")).Has(GNameKey("Shared")), i > 0);
    }
    GBuffer content;
    kids.GetDict(1).GetStream(GNameKey("Contents")).GetData(content);
    EXPECT_EQ(content, "0 0 1 1 re f");
    linear.Close();
}

TEST_P(GADocWriterTest, AnIncrementalSaveOnlyAppends) {
    GADocSaveParams params;
    params.flags = GADocSaveParams::kIncremental;
    for (const char* const text : {"one", "two"}) {
        const std::string before = Read(path);
        Edit(doc, text);
        doc.Save(params);
        EXPECT_EQ(Read(path).substr(0, before.size()), before);
        EXPECT_EQ(Read(path).find("hello", before.size()), std::string::npos) << "unchanged objects are written";
        ExpectContent(doc);
        EXPECT_EQ(GetEdit(doc), text);
    }
}

struct Cache : GAObjectCache {
    explicit Cache(const GADoc& doc) : GAObjectCache(doc) {}
    void ValidityChanged(bool) override {}
};

// Files can't grow beyond a size for as long as this lives, as on a full disk.
class FullDisk {
  public:
    explicit FullDisk(rlim_t size) {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old_);
        const rlimit limit{size, old_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old_); }

  private:
    rlimit old_;
};

TEST_P(GADocWriterTest, AFailedSaveLosesNothing) {
    const std::string before = Read(path);
    Edit(doc, "edited");
    const Cache cache(doc);
    for (const uint32_t flags : {uint32_t{0}, uint32_t{GADocSaveParams::kIncremental}}) {
        GADocSaveParams params;
        params.flags = flags;
        {
            const FullDisk disk(flags ? before.size() + 10 : 100);
            EXPECT_NE(CodeThrownBy([&] { doc.Save(params); }), 0);
        }
        EXPECT_EQ(Read(path), before);
        EXPECT_EQ(CountItems(), 1u);
        EXPECT_TRUE(cache.IsValid());
        ExpectContent(doc);
        EXPECT_EQ(GetEdit(doc), "edited");
    }
    doc.Save({});
    EXPECT_EQ(GetEdit(doc), "edited");
}

TEST_P(GADocWriterTest, EncryptsWithNewPasswords) {
    for (const int32_t level : {1, 2, 3}) {
        GADocSaveParams params;
        params.flags = GADocSaveParams::kIncremental;
        params.SetUserPassword("user");
        params.SetOwnerPassword("owner");
        params.SetSecuritySettings({level, 0, 0, 0, 1});
        doc.Save(params);
        // Once more with what the document has now.
        Edit(doc, "edited");
        doc.Save({});
        EXPECT_EQ(Read(path).find("edited"), std::string::npos);
        EXPECT_EQ(CodeThrownBy([&] { Open(path); }), 1000123);
        for (const char* const password : {"user", "owner"}) {
            const GADoc opened = Open(path, password);
            ExpectContent(opened);
            EXPECT_EQ(GetEdit(opened), "edited");
            opened.Close();
        }
        const GADoc reader = Open(path, "user");
        EXPECT_EQ(CodeThrownBy([&] { GADoc(reader).Save(params); }), 1000126);
        ExpectContent(reader);
        reader.Close();
    }
    doc.GetImp()->SetSaveWithoutEncryption(true);
    doc.Save({});
    const GADoc plain = Open(path);
    EXPECT_FALSE(plain.GetImp()->HasEncrypt());
    ExpectContent(plain);
    plain.Close();
}

TEST_P(GADocWriterTest, RefusesTargets) {
    GADoc reader = GADocFactory::Get()->OpenDocument(path, GBuffer(), false);
    GADocSaveParams params;
    params.flags = GADocSaveParams::kIncremental;
    EXPECT_EQ(CodeThrownBy([&] { reader.Save(params); }), 1000111);
    params.target = Write("locked.pdf", "precious");
    GFileSystem::SetWritable(params.target, false);
    EXPECT_EQ(CodeThrownBy([&] { reader.Save(params); }), 1000112);
    EXPECT_EQ(Read(params.target), "precious");
    params.target = At("copy.pdf");
    reader.Save(params);
    ExpectContent(reader);
    reader.Close();
}

}  // namespace
