#include <gmock/gmock.h>

#include "foundation/signals/GSignal.h"
#include "foundation/text/GHexText.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPageTree.h"
#include "model/interactive/GOAnnotation.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/interactive/signatures/GODigitalSignatureSupportImp.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "model/interactive/signatures/GOSignatureRequest.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/TestCommand.h"
#include "platform/files/TestFolder.h"

namespace {

using testing::HasSubstr;

constexpr const char* kRSA = "rsa:2048";
constexpr const char* kEC = "ec -pkeyopt ec_paramgen_curve:P-256";

GADocSaveParams MakeParams(uint32_t flags, GAObjectCompression compression = GAObjectCompression::Keep) {
    GADocSaveParams params;
    params.flags = flags;
    params.compression = compression;
    return params;
}

GADocSaveParams MakeEncrypted(int32_t changes) {
    GADocSaveParams params;
    params.SetSecuritySettings({.level = 3, .printing = 3, .changes = changes, .copying = 2, .metadata = 1});
    params.SetOwnerPassword("owner");
    return params;
}

struct Witness : GOSignatureRequestListener, GReceiver<GADocDigSignatureMessage> {
    Witness() {
        for (int32_t id = GOSignalWillSign; id <= GOSignalDidClearSignature; ++id) Subscribe(id);
    }
    void OnError(const GString& text) override { errors += Text(text); }
    void OnMessage(int32_t id, const GADocDigSignatureMessage&) override { signals.push_back(id); }

    std::string errors;
    std::vector<int32_t> signals;
};

class Signing : public TestFolder {
  protected:
    Signing() { Open(GMakeTestPdf(GMakePageText("0 0 9 9 re f"))); }

    void Open(const std::string& bytes) {
        document_.reset();
        document_.emplace(Write("document.pdf", bytes));
    }
    std::string Run(const std::string& line) {
        const TestCommand command("cd " + GetRoot() + " && " + line);
        EXPECT_EQ(command.code, 0) << line << "\n" << command.output;
        return command.output;
    }
    void MakeIdentity(const std::string& key, const std::string& name = "Signer") {
        Run("openssl req -x509 -nodes -utf8 -keyout key -out certificate -newkey " + key + " -subj '/CN=" + name +
            "' && openssl pkcs12 -export -inkey key -in certificate -passout pass:secret -out identity");
    }
    static GODigitalSignatureSupportImp& GetSupport() { return GOObjectImpFactory::Get().GetDigitalSignatureSupport(); }
    void AddField(const char* name, int32_t page = 0) {
        GetSupport().AddSignatureField(document_->GetGADoc(), name, page, {}, GADict());
    }
    void Sign(const char* name, const GADocSaveParams& params, const char* password = "secret") {
        document_->SetSignatureRequest({At("identity"), password, name, witness_});
        document_->Save(params);
    }
    // A letter for each field: intact, broken or not signed.
    std::string Verify() {
        std::string states;
        for (const auto& field :
             GOObjectFactory::Get()->GetFormManager(document_->GetGADoc())->FindFields("Sig", GOWidgetFilter::All)) {
            const auto& signature = static_cast<const GOSignatureField&>(*field);
            states += signature.Verify() ? 'i' : signature.IsSigned() ? 'b' : '-';
        }
        return states;
    }
    std::vector<int32_t> TakeSignals() { return std::exchange(witness_->signals, {}); }

    GTestModel model_;
    std::optional<GODocument> document_;
    const std::shared_ptr<Witness> witness_ = std::make_shared<Witness>();
    const GADocSaveParams incremental_ = MakeParams(GADocSaveParams::kIncremental);
};

struct SaveCase {
    const char* name;
    const char* key;
    GADocSaveParams (*makeParams)();
    const char* signer = "Jürgen";

    friend void PrintTo(const SaveCase& c, std::ostream* out) { *out << c.name; }
};

const SaveCase kSaves[] = {
    {"Full", kRSA, [] { return MakeParams(0); }},
    {"Incremental", kRSA, [] { return MakeParams(GADocSaveParams::kIncremental); }},
    {"Compressed", kEC, [] { return MakeParams(GADocSaveParams::kMergeEquivalent, GAObjectCompression::All); }},
    {"Linearised", kEC, [] { return MakeParams(GADocSaveParams::kLinearize); }},
    {"Encrypted", kEC, [] { return MakeEncrypted(6); }},
    {"NameLikeThePlaceholders", kEC, [] { return MakeParams(0); }, R"()\/Contents <ab> \/ByteRange [x] endobj \\()"},
};

class SignedSaves : public Signing, public testing::WithParamInterface<SaveCase> {};

TEST_P(SignedSaves, AreAcceptedByOthersWhileTheDocumentIsOpen) {
    MakeIdentity(GetParam().key, GetParam().signer);
    AddField("a");
    Sign("a", GetParam().makeParams());
    EXPECT_EQ(witness_->errors, "");
    EXPECT_THAT(TakeSignals(), testing::ElementsAre(GOSignalDidAddSignatureField, GOSignalWillSign, GOSignalDidSign));
    EXPECT_EQ(Verify(), "i");
    EXPECT_EQ(GOGetSigFlags(document_->GetGADoc()), kGOSignaturesExist | kGOAppendOnly);
    EXPECT_THAT(Run("pdfsig -nocert document.pdf"),
                testing::AllOf(HasSubstr("Signature is Valid"), HasSubstr("- Total document signed")));
}

INSTANTIATE_TEST_SUITE_P(, SignedSaves, testing::ValuesIn(kSaves), testing::PrintToStringParamName());

TEST_F(Signing, LetsOthersReadTheFileAgain) {
    MakeIdentity(kEC);
    AddField("a");
    Sign("a", {});
    Run(R"(python3 -c 'import fcntl; fcntl.lockf(open("document.pdf"), fcntl.LOCK_SH | fcntl.LOCK_NB)')");
}

TEST_F(Signing, KeepsAFieldWhosePageWasDeleted) {
    MakeIdentity(kEC);
    document_->InsertNewPage(1, {0, 0, 9, 9});
    AddField("a", 1);
    document_->DeletePage(1);
    Sign("a", {});
    EXPECT_EQ(Verify(), "i");
}

TEST_F(Signing, IncrementallyKeepsEarlierSignaturesAndSignsOnce) {
    MakeIdentity(kEC);
    AddField("a");
    Sign("a", {});
    AddField("b");
    Sign("b", incremental_);
    TakeSignals();
    document_->Save(incremental_);
    EXPECT_THAT(TakeSignals(), testing::IsEmpty());
    EXPECT_EQ(Verify(), "ii");
    Sign("b", {});
    EXPECT_THAT(TakeSignals(), testing::ElementsAre(GOSignalWillClearSignature, GOSignalDidClearSignature,
                                                    GOSignalWillSign, GOSignalDidSign));
    EXPECT_EQ(Verify(), "bi");
}

TEST_F(Signing, ThatCannotBeginSavesPlainlyAndKeepsTheOldSignature) {
    MakeIdentity(kEC);
    AddField("a");
    Sign("a", {});
    TakeSignals();
    Sign("other", incremental_);
    EXPECT_EQ(std::exchange(witness_->errors, ""), "could not find signature with name \"other\"");
    Sign("a", incremental_, "wrong");
    EXPECT_THAT(std::exchange(witness_->errors, ""), testing::StartsWith("error while parsing"));
    EXPECT_THAT(TakeSignals(), testing::IsEmpty());
    MakeIdentity("ed25519");
    Sign("a", incremental_);
    EXPECT_THAT(witness_->errors, testing::StartsWith("Unsupported private key"));
    EXPECT_THAT(TakeSignals(), testing::ElementsAre(GOSignalSigningFailed));
    EXPECT_EQ(Verify(), "i");
}

TEST_F(Signing, WithoutAListenerThrowsAfterThePlainSave) {
    document_->SetInfo(GNameKey("Title"), "saved all the same");
    document_->SetSignatureRequest({At("identity"), "", "missing"});
    EXPECT_EQ(CodeThrownBy([&] { document_->Save({}); }), kGOSignatureFieldMissing);
    EXPECT_THAT(Read(At("document.pdf")), HasSubstr("saved all the same"));
    EXPECT_NO_THROW(document_->Save({}));
}

TEST_F(Signing, WhoseSaveFailsPutsTheOldSignatureBack) {
    MakeIdentity(kEC);
    AddField("a");
    Sign("a", {});
    GADocSaveParams failing;
    failing.target = At("identity/below.pdf");
    EXPECT_THROW(Sign("a", failing), GException);
    EXPECT_EQ(TakeSignals().back(), GOSignalSigningFailed);
    document_->Save(incremental_);
    EXPECT_EQ(Verify(), "i");
}

TEST_F(Signing, WhosePatchFailsLeavesNoPlaceholders) {
    struct Narrower : GReceiver<GADocWillSaveMessage> {
        void OnMessage(int32_t id, const GADocWillSaveMessage& message) override {
            Unsubscribe(id);
            const GAString narrow(message.doc, GBuffer("few"), GAStorage::Direct);
            narrow.SetHex(true);
            GOGetOrCreateAcroFormFields(message.doc)
                .GetDict(0)
                .GetDict(GNameKey("V"))
                .Put(GNameKey("Contents"), narrow);
        }
    } narrower;
    narrower.Subscribe(GASignalWillSave);
    MakeIdentity(kEC);
    AddField("a");
    Sign("a", {});
    EXPECT_THAT(witness_->errors, HasSubstr("no room for Contents"));
    EXPECT_EQ(TakeSignals().back(), GOSignalSigningFailed);
    EXPECT_EQ(GOGetSigFlags(document_->GetGADoc()), kGOSignaturesExist);
    EXPECT_THAT(Read(At("document.pdf")), testing::Not(HasSubstr("ByteRange")));
}

TEST_F(Signing, FieldsComeAndGoOnAPageThatIsHeld) {
    const GSharedObject<GOPage> page = document_->GetPage(0);
    AddField("a");
    const GOAnnotation* const first = page->GetAnnotations()[0].get();
    AddField("b");
    AddField("nowhere", 1);
    ASSERT_EQ(page->GetAnnotations().GetCount(), 2);
    EXPECT_EQ(page->GetAnnotations()[0].get(), first);
    EXPECT_EQ(Verify(), "--");
    for (const char* name : {"a", "unknown", "b"}) GetSupport().RemoveSignatureField(document_->GetGADoc(), name);
    EXPECT_TRUE(page->GetAnnotations().IsEmpty());
    EXPECT_FALSE(GOGetAcroForm(document_->GetGADoc()).IsSet());
    EXPECT_THAT(TakeSignals(), testing::ElementsAre(747, 747, 748, 748));
}

TEST_F(Signing, RemovesSeparateWidgetsButNoFieldOfAnotherType) {
    Open(GMakeTestPdf(R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [4 0 R 6 0 R] >> >> endobj
        2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Annots [5 0 R 6 0 R] >> endobj
        4 0 obj << /FT /Sig /T (a) /Kids [5 0 R] >> endobj
        5 0 obj << /Subtype /Widget /Parent 4 0 R >> endobj
        6 0 obj << /FT /Tx /T (a) /Subtype /Widget >> endobj
        trailer << /Root 1 0 R >>)"));
    GetSupport().RemoveSignatureField(document_->GetGADoc(), "a");
    const GAArray fields = GOGetOrCreateAcroFormFields(document_->GetGADoc());
    ASSERT_EQ(fields.GetCount(), 1);
    const GSharedObject<GOPage> page = document_->GetPage(0);
    ASSERT_EQ(page->GetAnnotations().GetCount(), 1);
    EXPECT_EQ(page->GetAnnotations()[0]->GetDict(), fields.Get(0));
    EXPECT_EQ(Verify(), "");
}

// The count of the inner node hides the second page.
TEST_F(Signing, RemovesWidgetsFromAllPagesOfADamagedTree) {
    Open(GMakeTestPdf(R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [4 0 R] >> >> endobj
        2 0 obj << /Type /Pages /Kids [3 0 R 13 0 R] /Count 2 >> endobj
        3 0 obj << /Type /Pages /Parent 2 0 R /Kids [11 0 R 12 0 R] /Count 1 >> endobj
        4 0 obj << /FT /Sig /T (a) /Kids [5 0 R 6 0 R 7 0 R] >> endobj
        5 0 obj << /Subtype /Widget /Parent 4 0 R >> endobj
        6 0 obj << /Subtype /Widget /Parent 4 0 R >> endobj
        7 0 obj << /Subtype /Widget /Parent 4 0 R >> endobj
        11 0 obj << /Parent 3 0 R /Annots [5 0 R] >> endobj
        12 0 obj << /Parent 3 0 R /Annots [6 0 R] >> endobj
        13 0 obj << /Parent 2 0 R /Annots [7 0 R] >> endobj
        trailer << /Root 1 0 R >>)"));
    GetSupport().RemoveSignatureField(document_->GetGADoc(), "a");
    const GADict root = document_->GetGADoc().GetCatalog().GetDict(GNameKey("Pages"));
    for (int32_t i = 0; i < 3; ++i) EXPECT_FALSE(GOFindPageByLeaves(root, i).Has(GNameKey("Annots"))) << i;
}

TEST_F(Signing, AddsNothingWhereChangesAreForbidden) {
    document_->Save(MakeEncrypted(1));
    Open(Read(At("document.pdf")));
    EXPECT_EQ(CodeThrownBy([&] { AddField("a"); }), kGOModifyingForbidden);
    EXPECT_FALSE(GOGetAcroForm(document_->GetGADoc()).IsSet());
}

TEST_F(Signing, AValueThatCannotBeReadIsABrokenSignature) {
    Open(GMakeTestPdf(R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [3 0 R 4 0 R 6 0 R 7 0 R] >> >> endobj
        2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj
        3 0 obj << /FT /Sig /T (a) /V 5 0 R >> endobj
        4 0 obj << /FT /Sig /T (b) /V null >> endobj
        5 0 obj << /ByteRange [0 1 2 3] /Contents <0x> >> endobj
        6 0 obj << /FT /Sig /T (c) /V 8 0 R >> endobj
        7 0 obj << /FT /Sig /T (d) /V 99 0 R >> endobj
        8 0 obj null endobj
        trailer << /Root 1 0 R >>)"));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Verify(), "b---");
}

// Signatures of another program, each sound over the bytes that its ranges name.
struct RangeCase {
    const char* name;
    // From where the string begins and ends, and the size of the file.
    std::array<int64_t, 4> (*makeRanges)(int64_t start, int64_t end, int64_t size);
    const char* state;
    const char* changedText = nullptr;

    friend void PrintTo(const RangeCase& c, std::ostream* out) { *out << c.name; }
};

using Ranges = std::array<int64_t, 4>;
Ranges Honest(int64_t start, int64_t end, int64_t size) {
    return {0, start, end, size - end};
}

const RangeCase kRanges[] = {
    {"Honest", Honest, "i"},
    {"OneByteChanged", Honest, "b", "Count 0"},
    {"Empty", [](int64_t, int64_t, int64_t) { return Ranges{}; }, "b"},
    {"NotFromTheStart",
     [](int64_t start, int64_t end, int64_t size) {
         return Ranges{20, start - 20, end, size - end};
     },
     "b"},
    {"WiderGap", [](int64_t start, int64_t end, int64_t size) { return Honest(start, end + 6, size); }, "b"},
    {"ToTheEndByMinusOne",
     [](int64_t start, int64_t end, int64_t) {
         return Ranges{0, start, end, -1};
     },
     "b"},
    {"BeyondTheEnd", [](int64_t start, int64_t end, int64_t size) { return Honest(start, end, size + 1); }, "b"},
};

class ForeignSignatures : public Signing, public testing::WithParamInterface<RangeCase> {};

TEST_P(ForeignSignatures, HoldOnlyOverAllButThemselves) {
    constexpr size_t kDigits = 3000, kRangeWidth = 40;
    std::string pdf = GMakeTestPdf(
        "1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [3 0 R] >> >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj\n"
        "3 0 obj << /FT /Sig /T (a) /V << /ByteRange [" +
        std::string(kRangeWidth, '#') + "] /Contents <" + std::string(kDigits, '0') +
        "> /A /B >> >> endobj\ntrailer << /Root 1 0 R >>");
    const size_t start = pdf.find("<000");
    const Ranges ranges = GetParam().makeRanges(start, start + kDigits + 2, pdf.size());
    std::string numbers;
    for (const int64_t number : ranges) numbers += std::to_string(number) + " ";
    numbers.resize(kRangeWidth, ' ');
    pdf.replace(pdf.find('#'), kRangeWidth, numbers);

    MakeIdentity(kEC);
    Write("content", pdf.substr(ranges[0], ranges[1]) + pdf.substr(ranges[2], ranges[3]));
    Run("openssl cms -sign -binary -in content -signer certificate -inkey key -outform DER -out signature");
    GBuffer digits;
    GHexEncodeText(GBuffer(Read(At("signature"))), digits);
    pdf.replace(start + 1, digits.GetLength(), digits.GetView());
    if (GetParam().changedText) ++pdf[pdf.find(GetParam().changedText)];
    Open(pdf);
    EXPECT_EQ(Verify(), GetParam().state);
}

INSTANTIATE_TEST_SUITE_P(, ForeignSignatures, testing::ValuesIn(kRanges), testing::PrintToStringParamName());

}  // namespace
