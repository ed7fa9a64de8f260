#include "pdf/file/saving/GADocWriter.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <fstream>
#include <set>
#include <sstream>

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/signals/GProgress.h"
#include "foundation/signals/GSignal.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/file/saving/GAMergeEquivalent.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GAObjectCache.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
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

GADocSaveParams With(uint32_t flags, GAObjectCompression compression = Keep) {
    GADocSaveParams params;
    params.flags = flags;
    params.compression = compression;
    return params;
}

GADocSaveParams WithAES(uint32_t flags = 0, bool encryptsMetadata = true) {
    GADocSaveParams params = With(flags);
    params.SetOwnerPassword("owner");
    params.SetSecuritySettings({3, 0, 0, 0, encryptsMetadata ? 1 : 2});
    return params;
}

std::string Stream(int number, const std::string& entries, const std::string& data) {
    return std::to_string(number) + " 0 obj << " + entries + " >> stream\n" + data + "\nendstream endobj\n";
}

constexpr uint32_t kMerge = GADocSaveParams::kMergeEquivalent;
constexpr uint32_t kAppend = GADocSaveParams::kIncremental;
constexpr uint32_t kLinearize = GADocSaveParams::kLinearize;

class GADocWriterTest : public TestFolder, public testing::WithParamInterface<GTestXRef> {
  protected:
    // In the test's own folder, so that whatever a save leaves behind is seen.
    GADocWriterTest() : path(Write("document.pdf", GMakeTestPdf(kText, GetParam()))), doc(Open(path)) {}
    ~GADocWriterTest() override { doc.Close(); }

    // Takes the place of the document.
    void UseBytes(const std::string& bytes) {
        doc.Close();
        doc = Open(Write("document.pdf", bytes));
    }
    // Objects from number 2 on, and the catalog's entries that lead to them.
    void Use(const std::string& entries, const std::string& objects) {
        UseBytes(GMakeTestPdf(
            "1 0 obj << /Type /Catalog " + entries + " >> endobj\n" + objects + "\ntrailer << /Root 1 0 R >>",
            GetParam()));
    }
    GAObject Get(const char* key) const { return doc.GetCatalog().Get(GNameKey(key)); }
    GBuffer GetData(const char* key) const {
        GBuffer data;
        Get(key).ToStream().GetData(data);
        return data;
    }
    void ExpectRefusal(const GADocSaveParams& params, int32_t code) {
        const std::string before = Read(path);
        EXPECT_EQ(CodeThrownBy([&] { doc.Save(params); }), code);
        EXPECT_EQ(Read(path), before);
        EXPECT_EQ(CountItems(), 1u);
    }

    GTestDoc layer{"1 0 obj << >> endobj trailer << /Root 1 0 R >>"};
    const GPathName path;
    GADoc doc;
};
INSTANTIATE_TEST_SUITE_P(, GADocWriterTest, testing::Values(GTestXRef::Table, GTestXRef::Stream),
                         testing::PrintToStringParamName());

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
    const int32_t step = doc.GetUndoManager().BeginStep();
    Edit(doc, "undone");
    doc.GetUndoManager().UndoTo(step);
    const Cache cache(doc);
    const auto getFirstID = [&] {
        GBuffer first, second;
        doc.GetID(first, second);
        return first;
    };
    const GBuffer firstID = getFirstID();
    for (const uint32_t flags : {0u, +GADocSaveParams::kLinearize, +GADocSaveParams::kIncremental}) {
        GADocSaveParams params;
        params.flags = flags;
        {
            const FullDisk disk(params.IsIncremental() ? before.size() + 10 : 100);
            EXPECT_NE(CodeThrownBy([&] { doc.Save(params); }), 0);
        }
        EXPECT_EQ(Read(path), before);
        EXPECT_EQ(CountItems(), 1u);
        EXPECT_TRUE(cache.IsValid());
        ExpectContent(doc);
        EXPECT_EQ(GetEdit(doc), "edited");
        EXPECT_EQ(getFirstID(), firstID);
    }
    doc.GetUndoManager().RedoTo(step);
    EXPECT_EQ(GetEdit(doc), "undone");
    doc.Save({});
    EXPECT_EQ(GetEdit(doc), "undone");
}

// Every version of a file that is on disk when a step of the work begins.
class Witness : public GDefaultProgressCenter {
  public:
    Witness(const GPathName& path, std::set<std::string>& versions)
        : path_(path.GetSystemPath()), versions_(versions) {}
    void Begin(double weight) override {
        std::ostringstream bytes;
        bytes << std::ifstream(path_, std::ios::binary).rdbuf();
        versions_.insert(bytes.str());
        GDefaultProgressCenter::Begin(weight);
    }

  private:
    const std::string path_;
    std::set<std::string>& versions_;
};

TEST_P(GADocWriterTest, AnAppendThatIsCutOffLeavesTheOldVersion) {
    Edit(doc, "old");
    doc.Save({});
    Edit(doc, "new");
    const GBuffer data(std::string_view(std::string(300000, 'x')));
    doc.GetCatalog().Put(GNameKey("Large"), GAStream(doc, GADict(doc, GAStorage::Direct), data, {}, false));
    std::set<std::string> versions;
    GProgressCenter::SetGlobal(std::make_unique<Witness>(path, versions));
    doc.Save(With(kAppend));
    GProgressCenter::SetGlobal(std::make_unique<GDefaultProgressCenter>());
    EXPECT_EQ(GetEdit(doc), "new");
    EXPECT_GT(versions.size(), 3u);
    for (const std::string& version : versions) {
        const GADoc cut = Open(Write("cut.pdf", version));
        EXPECT_FALSE(cut.GetImp()->WasRepaired());
        EXPECT_EQ(GetEdit(cut), "old");
        cut.Close();
    }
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
        reader.GetImp()->Authenticate("owner");
        GADoc(reader).Save({});
        EXPECT_TRUE(reader.GetPermissions() & GAPermissionOwner);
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
    std::filesystem::create_directory(At("folder").GetSystemPath());
    mkfifo(At("pipe").GetSystemPath(), 0600);
    for (const char* const name : {"folder", "pipe"}) {
        params.target = At(name);
        EXPECT_EQ(CodeThrownBy([&] { reader.Save(params); }), 1000112) << name;
    }
    params.target = At("copy.pdf");
    reader.Save(params);
    ExpectContent(reader);
    reader.Close();
}

TEST_P(GADocWriterTest, AReplacedFileKeepsItsOwnerAndMode) {
    // Only the administrator may give a file away.
    const uid_t owner = getuid() == 0 ? 1234 : getuid();
    const gid_t group = getuid() == 0 ? 1234 : getgid();
    ASSERT_EQ(chown(path.GetSystemPath(), owner, group), 0);
    ASSERT_EQ(chmod(path.GetSystemPath(), 0640), 0);
    doc.Save({});
    struct stat saved;
    ASSERT_EQ(stat(path.GetSystemPath(), &saved), 0);
    EXPECT_EQ(saved.st_uid, owner);
    EXPECT_EQ(saved.st_gid, group);
    EXPECT_EQ(saved.st_mode & 0777, 0640u);
}

struct AccessEntry {
    uint16_t kind;
    uint16_t rights;
    uint32_t id;
};

std::vector<uint32_t> GetNamedUsers(const GPathName& path) {
    constexpr uint16_t kUser = 2;
    char list[256];
    std::vector<uint32_t> users;
    const ssize_t size = getxattr(path.GetSystemPath(), "system.posix_acl_access", list, sizeof list);
    for (ssize_t at = 4; at < size; at += sizeof(AccessEntry)) {
        AccessEntry entry;
        std::memcpy(&entry, list + at, sizeof entry);
        if (entry.kind == kUser) users.push_back(entry.id);
    }
    return users;
}

// Without its access list, the file would be open to the group, and closed to the users that the list names.
TEST_P(GADocWriterTest, AReplacedFileKeepsItsAccessList) {
    constexpr uint32_t kNobody = 65534, kNone = UINT32_MAX;
    const struct {
        uint32_t version = 2;
        AccessEntry entries[5] = {{1, 6, kNone}, {2, 6, kNobody}, {4, 0, kNone}, {16, 6, kNone}, {32, 0, kNone}};
    } list;
    if (setxattr(path.GetSystemPath(), "system.posix_acl_access", &list, sizeof list, 0) != 0) {
        ASSERT_EQ(errno, ENOTSUP);
        return;  // this disk has none to lose
    }
    doc.Save({});
    EXPECT_THAT(GetNamedUsers(path), testing::ElementsAre(kNobody));
    if (getuid() != 0) return;

    ASSERT_EQ(chmod(path.GetParent().GetSystemPath(), 0777), 0);
    ASSERT_EQ(seteuid(kNobody), 0);
    const int32_t code = CodeThrownBy([&] { doc.Save({}); });
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(code, 0);
    EXPECT_THAT(GetNamedUsers(path), testing::ElementsAre(0, kNobody)) << "the former owner";
}

TEST_P(GADocWriterTest, WhatCannotBeReadFailsAFullSave) {
    Use("/A [2 0 R]", "2 0 obj << /X --3 >> endobj");
    ExpectRefusal({}, 1000110);
    if (GetParam() == GTestXRef::Stream) return;
    EXPECT_TRUE(Get("A").ToArray().Get(0).IsNull());
    doc.Save(With(kAppend));
    doc.GetCatalog().Remove(GNameKey("A"));
    doc.Save({});
    Use("/Empty 2 0 R", "2 0 obj endobj");
    doc.Save({});

    // A table that is numbered from 1 leaves out the first object. Its offsets don't help to tell.
    const std::string objects = "%PDF-1.4\n1 0 obj (scan) endobj\n2 0 obj << /A 1 0 R >> endobj\n";
    UseBytes(objects + "xref\n1 3\n0000000000 65535 f \n0000000010 00000 n \n0000000032 00000 n \n" +
             "trailer << /Root 2 0 R /Size 3 >>\nstartxref\n" + std::to_string(objects.size()) + "\n%%EOF");
    ExpectRefusal({}, 1000110);
}

TEST_P(GADocWriterTest, ARefusedSaveDoesNotPaveTheWayForTheNext) {
    Use("/Pages 2 0 R", "2 0 obj << /Kids [3 0 R] /Resources 4 0 R >> endobj 3 0 obj << /Type /Page >> endobj\n" +
                            Stream(4, "/X --3", ""));
    ExpectRefusal(With(kLinearize), 1000110);
    ExpectRefusal({}, 1000110);
}

TEST_P(GADocWriterTest, EditsAndCopiesOutlastTheReleaseOfLoadedObjects) {
    const GTestDoc other(kText);
    const auto copyStream = [&] {
        return GACloneShallow(other->GetCatalog().GetDict(GNameKey("Names")).Get(GNameKey("Data")), doc);
    };
    doc.GetCatalog().Put(GNameKey("Reloaded"), copyStream());
    Get("Reloaded").Reload();
    doc.GetCatalog().Put(GNameKey("Released"), copyStream());
    Edit(doc, "kept");
    doc.RequireObjectFactory().ReleaseLoadedObjects();
    doc.Save({});
    EXPECT_EQ(GetEdit(doc), "kept");
    EXPECT_EQ(GetData("Reloaded"), "hello");
    EXPECT_EQ(GetData("Released"), "hello");
}

TEST_P(GADocWriterTest, AFileThatWasCutMeanwhileIsNotSavedShort) {
    Use("/A 2 0 R", Stream(2, "/Length @", std::string(100000, 'x')));
    const GAObject loaded = Get("A");
    std::filesystem::resize_file(path.GetSystemPath(), 50000);
    ExpectRefusal({}, 1000110);
}

TEST_P(GADocWriterTest, DeadReferencesStayDeadWhateverIsCreated) {
    for (const uint32_t flags : {uint32_t{0}, kAppend}) {
        Use("/A 2 0 R", "2 0 obj [3 0 R 4 0 R 5 0 R 6 0 R] endobj");
        const auto expectDead = [&] {
            for (int32_t i = 2; i < 4; ++i) EXPECT_TRUE(Get("A").ToArray().Get(i).IsNull());
            EXPECT_EQ(GetEdit(doc), "edited");
        };
        for (int i = 0; i < 4; ++i) doc.GetCatalog().Put(GNameKey(GBuffer(i)), GADict(doc, GAStorage::Indirect));
        Edit(doc, "edited");
        expectDead();
        if (!flags) {
            // Changed objects leave memory as text.
            Get("A").ToArray().Append(GANumber(doc, 1, GAStorage::Direct));
            GSignal<GEmptyMessage>::Get(kSignalLowMemory).Send({});
            expectDead();
        }
        doc.Save(With(flags));
        expectDead();
    }
}

TEST_P(GADocWriterTest, StreamsEndAtTheirKeywordWhateverLengthSays) {
    const std::string data = "0123456789abcdefghij";
    for (const char* const length : {"/Length 7", "/Length 70", "/Length 70000", "", "/Length -1", "/Length 9 0 R"}) {
        SCOPED_TRACE(length);
        Use("/A 2 0 R /B 3 0 R", Stream(2, length, data + "\r") + Stream(3, "/Length 13", "a endstream b"));
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(GetData("A").GetView(), data);
            EXPECT_EQ(GetData("B"), "a endstream b");
            doc.Save(WithAES());
        }
        // Of encrypted data too.
        std::string bytes = Read(path);
        UseBytes(bytes.replace(bytes.find("/Length 48"), 10, "/Length 16"));
        EXPECT_EQ(GetData("A").GetView(), data);
    }
}

TEST_P(GADocWriterTest, WritesNoTextThatReadersRefuse) {
    Use("/Long <" + std::string(2 * 65530, 'a') + "> /Huge 123456789012345678901234567890.5 /Fine 0.00048828125", "");
    doc.Save(WithAES());
    EXPECT_EQ(Get("Long").ToString().GetBytes().GetLength(), 65530);
    EXPECT_NEAR(Get("Huge").ToNumber().GetReal(), 1.2345678901e29, 1e19);
    EXPECT_EQ(Get("Fine").ToNumber().GetReal(), 0.00048828125);

    const auto nest = [&](int32_t arrays) {
        GAArray inner(doc, GAStorage::Direct);
        doc.GetCatalog().Put(kNew, inner);
        for (int32_t i = 1; i < arrays; ++i, inner = inner.GetArray(0)) inner.Append(GAArray(doc, GAStorage::Direct));
    };
    nest(kMaxNestedObjects);
    ExpectRefusal({}, 1000110);
    nest(kMaxNestedObjects - 1);
    doc.Save({});
    EXPECT_EQ(Get("New").GetType(), GAType::Array);
}

TEST_P(GADocWriterTest, OnlyWhatMeansTheSameIsMerged) {
    Use("/A 2 0 R /B 3 0 R /C 4 0 R /D 5 0 R", R"(
        2 0 obj [0.000012 0 0 0.000012 0 0] endobj 3 0 obj [0.000002 0 0 0.000002 0 0] endobj
        4 0 obj [6 0 R] endobj 5 0 obj [7 0 R] endobj
        6 0 obj << /Type /OCG /Name (Layer) >> endobj 7 0 obj << /Type /OCG /Name (Layer) >> endobj)");
    doc.Save(With(kMerge));
    EXPECT_NE(Get("A"), Get("B"));
    EXPECT_NE(Get("C").ToArray().Get(0), Get("D").ToArray().Get(0)) << "two layers became one";
}

TEST_P(GADocWriterTest, AHostCanKeepObjectsFromMerging) {
    GANativeOptiMergeStrategy::SetDefault(std::make_unique<GANativeOptiMergeStrategy>());
    const GNameKey text("Text"), data("Data");
    GANativeOptiMergeStrategy::GetDefault().AddExclusion(text, Get("Twin").ToDict().Get(text));
    for (int round = 0; round < 2; ++round) doc.Save(With(kMerge));
    EXPECT_NE(Get("Names"), Get("Twin"));
    EXPECT_EQ(Get("Names").ToDict().Get(data), Get("Twin").ToDict().Get(data));
}

TEST_P(GADocWriterTest, WhatTheEncryptDictionaryRefersToStaysClear) {
    doc.Save(WithAES());
    const GADict encrypt =
        static_cast<GADocNativeImp*>(doc.GetImp())->GetNativeFactory().GetTrailer().GetDict(GNameKey("Encrypt"));
    const GBuffer hash = encrypt.GetString(GNameKey("O")).GetBytes();
    encrypt.Put(GNameKey("O"), GAString(doc, hash, GAStorage::Indirect));
    doc.GetCatalog().Put(kNew, GAString(doc, hash, GAStorage::Indirect));
    for (int round = 0; round < 2; ++round) {
        doc.Save(With(kMerge, All));
        ExpectContent(doc);
        EXPECT_EQ(Get("New").ToString().GetBytes(), hash);
    }
}

TEST_P(GADocWriterTest, ClearStreamsAreReadAsTheyWereWritten) {
    Use("/A 2 0 R /Metadata 3 0 R /B 4 0 R /Open 5 0 R",
        Stream(2, "/Length @", "packet") + Stream(3, "/Length @", "packet") + Stream(4, "/Length @", "packet") +
            Stream(5, "/Length @ /Filter [/Crypt] /DecodeParms [<< /Name /Identity >>]", "for all"));
    for (const GADocSaveParams& params : {WithAES(kMerge, false), With(0, All)}) {
        doc.Save(params);
        for (const char* const key : {"A", "Metadata", "B"}) EXPECT_EQ(GetData(key), "packet") << key;
        EXPECT_EQ(GetData("Open"), "for all");
        EXPECT_THAT(Read(path), testing::AllOf(testing::HasSubstr("packet"), testing::HasSubstr("for all")));
    }
    doc.GetCatalog().Put(GNameKey("Old"), Get("Metadata"));
    doc.GetCatalog().Put(GNameKey("Metadata"), Get("A"));
    doc.Save(With(kAppend));
    for (const char* const key : {"Old", "Metadata"}) EXPECT_EQ(GetData(key), "packet") << key;
}

TEST_P(GADocWriterTest, ACopyOfAnEncryptedStreamKeepsItsData) {
    doc.Save(WithAES());
    const GTestDoc target("1 0 obj << >> endobj trailer << /Root 1 0 R >>", true);
    {
        GAObject copy = Get("Names").ToDict().Get(GNameKey("Data"));
        copy.CopyToDoc(*target, false);
        target->GetCatalog().Put(kNew, copy);
    }
    doc.Close();
    GSignal<GEmptyMessage>::Get(kSignalLowMemory).Send({});
    GBuffer data;
    target->GetCatalog().GetStream(kNew).GetData(data);
    EXPECT_EQ(data, "hello");
}

// A stranger's document would carry them away.
TEST_P(GADocWriterTest, FilesThatStreamsNameStayOutOfTheDocument) {
    const GPathName external = Write("data.hex", "616263>");
    Use("/A 2 0 R", Stream(2, "/Length @ /F (data.hex) /FFilter /ASCIIHexDecode", "inside"));
    GAObject clone = Get("A");
    GADeepCloneStrategy deep;
    clone.Clone(deep, doc);
    doc.GetCatalog().Put(kNew, clone);
    GSignal<GEmptyMessage>::Get(kSignalLowMemory).Send({});
    doc.Save(With(0));
    EXPECT_THAT(Read(path), testing::AllOf(testing::HasSubstr("inside"), testing::Not(testing::HasSubstr("616263"))));
    for (const char* const key : {"A", "New"}) EXPECT_EQ(GetData(key), "abc") << key;
    GFileSystem::TryDelete(external);
}

TEST_P(GADocWriterTest, ACatalogInTheTrailerCanBeLinearized) {
    UseBytes(GMakeTestPdf(R"(
        2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 7 7] >> endobj
        trailer << /Root << /Type /Catalog /Pages 2 0 R /Outlines << /Count 0 >> >> >>)",
                          GetParam()));
    doc.Save(With(kLinearize));
    EXPECT_TRUE(doc.GetImp()->IsLinearized());
    EXPECT_EQ(Get("Pages").GetType(), GAType::Dict);
    EXPECT_TRUE(Get("Outlines").IsIndirect());
}

// The catalog has another place in the file already, and equal pages need one each.
TEST_P(GADocWriterTest, ALinearizedFileHasAPlaceForEachPage) {
    for (const char* const kids : {"1 0 R 3 0 R", "3 0 R 1 0 R", "3 0 R 4 0 R"}) {
        SCOPED_TRACE(kids);
        Use("/Pages 2 0 R", std::string("2 0 obj << /Kids [") + kids + "] /Count 2 >> endobj\n" +
                                "3 0 obj << /MediaBox [0 0 7 7] >> endobj 4 0 obj << /MediaBox [0 0 7 7] >> endobj");
        doc.Save(With(kLinearize | kMerge));
        EXPECT_EQ(doc.GetImp()->IsLinearized(), !std::strchr(kids, '1'));
        EXPECT_EQ(Get("Pages").ToDict().GetArray(GNameKey("Kids")).GetCount(), 2);
    }
}

}  // namespace
