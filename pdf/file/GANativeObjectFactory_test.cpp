#include "pdf/file/GANativeObjectFactory.h"

#include <gtest/gtest.h>

#include "foundation/text/GHexText.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/file/storage/GANativeXRefUpdate.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"

namespace {

GANativeObjectFactory& GetFactory(const GADoc& doc) {
    return static_cast<GADocNativeImp*>(doc.GetImp())->GetNativeFactory();
}

GAObject Load(const GTestDoc& doc, uint32_t number) {
    return GetFactory(*doc).LoadObject({number, 0});
}

std::string GetData(const GAObject& stream) {
    GBuffer data;
    stream.ToStream().GetData(data);
    return std::string(data.GetView());
}

class GANativeObjectFactoryTest : public testing::TestWithParam<GTestXRef> {};
INSTANTIATE_TEST_SUITE_P(, GANativeObjectFactoryTest, testing::Values(GTestXRef::Table, GTestXRef::Stream),
                         testing::PrintToStringParamName());

TEST_P(GANativeObjectFactoryTest, LoadsWhatTheFileHas) {
    const GTestDoc doc(R"(
        1 0 obj << /Type /Catalog /A [5 0 R 9 0 R] /N 6 0 R >> endobj
        5 0 obj (five) endobj
        6 0 obj 7 0 R endobj
        7 0 obj /Seven endobj
        8 0 obj null endobj
        10 0 obj 11 0 R endobj
        11 0 obj 10 0 R endobj
        12 0 obj 12 0 R endobj
        trailer << /Root 1 0 R >>)",
                       false, GetParam());
    const GADict catalog = doc->GetCatalog();
    EXPECT_EQ(catalog.GetArray(GNameKey("A")).GetString(0).GetBytes(), "five");
    EXPECT_TRUE(catalog.GetArray(GNameKey("A")).Get(1).IsNull());
    EXPECT_EQ(catalog.Get(GNameKey("A")).GetDoc(), *doc);
    EXPECT_EQ(Load(doc, 5), Load(doc, 5));
    // An object that is a reference stands for another one, unless it leads nowhere.
    EXPECT_TRUE(catalog.GetName(GNameKey("N")).EqualsText("Seven"));
    for (const uint32_t number : {8, 9, 10, 11, 12, 500}) EXPECT_TRUE(Load(doc, number).IsNull()) << number;
}

// A file with the object stream 6, whose cross-reference says of the objects 6, 7 and 8 what entries does: type, stream
// or offset, and index, in one byte each.
class GAObjectStreamFile {
  public:
    GAObjectStreamFile(const std::string& dict, const std::string& data, const std::string& entries)
        : file_(Write(dict, data, entries)) {
        GAInitialize();
        doc_ = GADocFactory::Get()->OpenDocument(file_.GetPath(), GBuffer(), false);
    }
    ~GAObjectStreamFile() {
        doc_.Close();
        doc_.Reset();
        GATerminate();
    }
    GAObject Load(uint32_t number) const { return GetFactory(doc_).LoadObject({number, 0}); }
    void ReleaseLoadedObjects() const { GetFactory(doc_).ReleaseLoadedObjects(); }

  private:
    static std::string Write(const std::string& dict, const std::string& data, const std::string& entries) {
        std::string file = "%PDF-1.5\n6 0 obj<</Type/ObjStm" + dict + ">>stream\n" + data + "\nendstream\n";
        const std::string place = std::to_string(file.size());
        return file +
               "9 0 obj<</Type/XRef/Size 10/Root<<>>/W[1 1 1]/Index[6 3]/Filter/ASCIIHexDecode/Length 19>>stream\n" +
               entries + ">\nendstream\nstartxref\n" + place + "\n%%EOF";
    }

    GTestFile file_;
    GADoc doc_;
};

TEST(GANativeObjectFactory, ObjectStreamsThatNeedThemselvesEnd) {
    const std::string dict = "/N 2/First 8/Length 7 0 R", data = "7 0 8 3 20 1";
    // The stream is its own member, or one of its length.
    for (const char* const entries : {"020600020600020601", "020700020600020601"}) {
        const GAObjectStreamFile file(dict, data, entries);
        for (const uint32_t number : {6, 7, 8}) {
            try {
                EXPECT_NE(file.Load(number).GetType(), GAType::Number);
            } catch (const GAException& exception) {
                EXPECT_EQ(exception.GetCode(), 1000110);
            }
        }
    }
    // Without its length it still ends at its keyword.
    const GAObjectStreamFile file(dict, data, "010900020600020601");
    EXPECT_EQ(file.Load(8).ToNumber().GetInt(), 1);
    EXPECT_EQ(GetData(file.Load(6)), data);
}

TEST(GANativeObjectFactory, FindsMembersWhereOneOfOffsetAndOrderIsWrong) {
    for (const std::string data : {
             "7 0 8 3 20 /Name",
             "7 9 8 9 20 /Name",
             "7 0 8 5 20 ] /Name",
             // Something lies at the wrong offsets too.
             "7 0 8 0 20 /Name",
             "7 1 8 4 20 /Name",
             // The offsets are right, and an object lies there that nobody lists.
             "8 5 7 0 20 5 /Name",
             // Nothing lies between the list and the first object. The next number isn't the last offset.
             "8 0 7 05/Name 20            5",
         }) {
        const std::string dict = "/N 2/First 8/Length " + std::to_string(data.size());
        const GAObjectStreamFile file(dict, data, "010900020600020601");
        for (int time = 0; time < 2; ++time) {
            EXPECT_EQ(file.Load(7).ToNumber().GetInt(), 20) << data;
            EXPECT_TRUE(file.Load(8).ToName().EqualsText("Name")) << data;
            file.ReleaseLoadedObjects();
        }
    }
}

TEST(GANativeObjectFactory, MembersOfOtherStreamsAreLeftAlone) {
    // Of object 8 the cross-reference says that it lies in stream 7, which is none.
    const GAObjectStreamFile file("/N 2/Length 12/First 8", "7 0 8 3 20 1", "010900020600020701");
    EXPECT_EQ(file.Load(7).ToNumber().GetInt(), 20);
    EXPECT_TRUE(file.Load(8).IsNull());
}

// An empty one in its place would be saved, and everything else be gone.
TEST(GANativeObjectFactory, ADamagedCatalogIsNotReplaced) {
    const GTestDoc doc("1 0 obj /Damaged endobj trailer << /Root 1 0 R >>", true);
    EXPECT_THROW(doc->GetCatalog(), GAException);
}

TEST(GANativeObjectFactory, CreatedObjectsLiveWhileSomebodyNeedsThem) {
    const GTestDoc doc("1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>", true);
    GANativeObjectFactory& factory = GetFactory(*doc);
    GAUndoSuspender suspender(*doc);
    const GADict held(*doc, GAStorage::Indirect);
    const GADict stored(*doc, GAStorage::Indirect);
    const GAObjectID storedID = stored.GetID();
    const GAObjectID unusedID = GADict(*doc, GAStorage::Indirect).GetID();
    doc->GetCatalog().Put(GNameKey("A"), stored);
    EXPECT_EQ(stored.GetUseCount(), 1);
    EXPECT_EQ(held.GetUseCount(), 0);
    for (int i = 0; i < 200; ++i) factory.LoadObject({1000u + i, 0});
    EXPECT_TRUE(factory.IsLoaded(storedID));
    EXPECT_TRUE(held.GetImp()->IsValid());
    EXPECT_FALSE(factory.IsLoaded(unusedID));
    doc->GetCatalog().Remove(GNameKey("A"));
    EXPECT_EQ(stored.GetUseCount(), 0);
}

TEST(GANativeObjectFactory, NewStreamsKeepTheirDataAndLength) {
    const GTestDoc doc("1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>", true);
    const GADict dict(*doc, GAStorage::Direct);
    const GAStream stream(*doc, dict, "some data", {}, false);
    EXPECT_EQ(GetData(stream), "some data");
    // The text of the object that was put away says the same.
    const GAObject again = GetFactory(*doc).ReloadObject(stream.GetID());
    EXPECT_NE(again, stream);
    EXPECT_EQ(GetData(again), "some data");
    EXPECT_EQ(again.ToStream().GetDict().GetNumber(GNameKey("Length")).GetInt(), 9);
}

TEST(GANativeObjectFactory, ValuesMayOutliveTheirDocument) {
    GADict catalog, resources;
    {
        const GTestDoc doc("1 0 obj << /Type /Catalog /R << /A 1 0 R >> >> endobj trailer << /Root 1 0 R >>");
        catalog = doc->GetCatalog();
        resources = catalog.GetDict(GNameKey("R"));
    }
    EXPECT_TRUE(resources.Has(GNameKey("A")));
    EXPECT_THROW(resources.Get(GNameKey("A")), GAExLowLevelNative);
}

struct Encryption {
    const char* dict;
    const char* string;
    const char* stream;
};

GBuffer FromHex(const char* hex) {
    GBuffer bytes;
    GHexDecodeText(hex, static_cast<int32_t>(strlen(hex)), bytes);
    return bytes;
}

TEST(GADecryption, OpensWithEitherPassword) {
    const Encryption cases[] = {
        {"/V 1 /R 2 /O <94e8094419662a774442fb072e3d9f19e9d130ec09a4d0061e78fe920f7ab62f>"
         "/U <2aa12f26bcf1a217c0f1ee491745f646671475ae85bddf3e3c1a45a8457391cb> /P -4",
         "678b66f396aa4690d1b6", "58e14e68ee0b235531fbff1145cf17"},
        {"/V 2 /R 3 /Length 128 /O <0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671>"
         "/U <763f954d16622015ee88b60b3eb8f7590122456a91bae5134273a6db134c87c4> /P 4294967292",
         "cf8c6750119c1c5e3265", "8ad4d2f3913b7ec547de437ca7ad1b"},
        {"/V 4 /R 4 /Length 128 /CF << /StdCF << /CFM /AESV2 /Length 16 >> >> /StmF /StdCF /StrF /StdCF"
         "/EncryptMetadata false /O <0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671>"
         "/U <fb8f3661d99bba02de37f0c770ae4d2a0122456a91bae5134273a6db134c87c4> /P -4",
         "0e1c2a38465462707e8c9aa8b6c4d2e0378f11dfa438069915ba813f26f7d318",
         "0e1c2a38465462707e8c9aa8b6c4d2e02a6c93b768685905a54f5701f8336b62"},
        {"/V 4 /R 4 /Length 128 /CF << /StdCF << /CFM /V2 /Length 5 >> >> /StmF /StdCF /StrF /StdCF"
         "/O <3c482162008fafcb228b7db3c43a1090bc5b56e9b1556e89fc0656fd291f4908>"
         "/U <d3b1553015c7d57ed4c8a35b0f084ee90122456a91bae5134273a6db134c87c4> /P -4",
         "c324d6773c6bd1586929", "8fcadcad6a9bec3ca82c113d31c390"},
    };
    GAInitialize();
    for (const Encryption& c : cases) {
        const std::string signature = "<< /Type /Sig /ByteRange [0 1] /Contents (plain) >>";
        const GTestFile file(GMakeTestPdf(
            std::string("1 0 obj << /Type /Catalog /Text <") + c.string + "> /Sig " + signature +
            " >> endobj 4 0 obj << /Length @ >> stream\n" + std::string(FromHex(c.stream).GetView()) +
            "\nendstream endobj 5 0 obj << /Filter /Standard " + c.dict + " >> endobj trailer << /Root 1 0 R " +
            "/Encrypt 5 0 R /ID [<31415926535897932384626433832795> <00>] >>"));
        for (const char* const password : {"user", "owner"}) {
            const GADoc doc = GADocFactory::Get()->OpenDocument(file.GetPath(), password, false);
            EXPECT_EQ(doc.GetCatalog().GetString(GNameKey("Text")).GetBytes(), "plain text");
            EXPECT_EQ(doc.GetCatalog().GetDict(GNameKey("Sig")).GetString(GNameKey("Contents")).GetBytes(), "plain");
            EXPECT_EQ(GetData(doc.GetImp()->GetObject(4)), "0 0 50 50 re f\n");
            EXPECT_EQ((doc.GetPermissions() & GAPermissionOwner) != 0, strcmp(password, "owner") == 0);
            // A wrong password changes nothing.
            EXPECT_THROW(doc.GetImp()->Authenticate("wrong"), GAExLowLevel);
            EXPECT_NE(GetFactory(doc).GetSecurityHandler(), nullptr);
            doc.Close();
        }
        EXPECT_THROW(GADocFactory::Get()->OpenDocument(file.GetPath(), GBuffer(), false), GAExLowLevel);
    }
    GATerminate();
}

TEST(GAStandardSecurityHandler, OpensWhatItWrites) {
    struct {
        GADocSecuritySettings settings;
        int32_t version;
        uint32_t permissions;
    } const cases[] = {
        {{1, 3, 4, 2, 0}, 1, 0x04 | 0x08 | 0x10},
        {{2, 2, 5, 3, 1}, 2, 0x04 | 0x20 | 0x100 | 0x200},
        {{2, 3, 2, 1, 2}, 4, 0x04 | 0x800 | 0x400},
        {{3, 1, 1, 2, 0}, 4, 0x10 | 0x200},
    };
    for (const auto& [settings, version, permissions] : cases) {
        GAStandardSecurityHandler writer;
        writer.ChangeSecurity("user", "owner", "Standard", "id", &settings);
        EXPECT_EQ(writer.GetValues().version, version);
        EXPECT_EQ(static_cast<uint32_t>(writer.GetValues().permissions), permissions);
        GBuffer text("some text");
        writer.EncryptString(text, 7, 1);
        EXPECT_NE(text, "some text");
        for (const char* const password : {"user", "owner"}) {
            GAStandardSecurityHandler reader;
            reader.Open(writer.GetValues(), "id", password);
            GBuffer decrypted = text;
            reader.DecryptString(decrypted, 7, 1);
            EXPECT_EQ(decrypted, "some text");
            EXPECT_EQ(reader.HasOwnerAccess(), strcmp(password, "owner") == 0);
        }
    }
    GAStandardSecurityHandler open;
    open.ChangeSecurity("", "", "Standard", "id", nullptr);
    EXPECT_EQ(open.GetValues().permissions, 2876);
}

}  // namespace
