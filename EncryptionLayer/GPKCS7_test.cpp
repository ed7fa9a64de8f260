#include "EncryptionLayer/GPKCS7.h"

#include <gtest/gtest.h>
#include <openssl/ec.h>
#include <openssl/pkcs12.h>
#include <openssl/rsa.h>

#include <filesystem>

#include "EncryptionLayer/GCrypt.h"
#include "EncryptionLayer/GOpenSSLKeys.h"
#include "EncryptionLayer/GPKCS12Identity.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GMemoryInStream.h"
#include "platform/TestCommand.h"
#include "platform/files/GPathName.h"
#include "platform/files/TestFolder.h"

namespace {

GX509Ptr MakeCertificate(EVP_PKEY* key, const char* name) {
    GX509Ptr certificate(X509_new());
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key);
    X509_NAME* subject = X509_get_subject_name(certificate.get());
    const auto add = [subject](const char* field, const char* value) {
        X509_NAME_add_entry_by_txt(subject, field, MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(value), -1, -1,
                                   0);
    };
    add("CN", name);
    add("C", "DE");
    X509_set_issuer_name(certificate.get(), subject);
    X509_sign(certificate.get(), key, EVP_sha256());
    return certificate;
}

class Signatures : public testing::Test {
  protected:
    static void SetUpTestSuite() { key = EVP_RSA_gen(2048); }
    static void TearDownTestSuite() { EVP_PKEY_free(key); }

    Signatures() {
        GCryptInitialize();
        path = std::filesystem::temp_directory_path() / ("signatures_" + std::to_string(getpid()) + ".p12");
        const GX509Ptr certificate = MakeCertificate(key, "Jürgen Müller");
        PKCS12* structure = PKCS12_create("secret", "name", key, certificate.get(), nullptr, 0, 0, 0, 0, 0);
        FILE* file = fopen(path.c_str(), "wb");
        i2d_PKCS12_fp(file, structure);
        fclose(file);
        PKCS12_free(structure);
        identity = GPKCS12Identity::Load(path.c_str(), "secret");
    }
    ~Signatures() override {
        std::filesystem::remove(path);
        GCryptTerminate();
    }

    GPKCS7 Sign(GInStream& content, const char* digest, const GArray<GX509Certificate>& others = {}) {
        return GPKCS7::Sign(content, digest, identity.GetPrivateKey(), identity.GetCertificate(), others);
    }

    static inline EVP_PKEY* key;
    std::string path;
    GPKCS12Identity identity;
};

TEST_F(Signatures, HoldOverTheSameContentOnly) {
    GMemoryInStream content(GBuffer("what is signed"));
    GMemoryInStream changed(GBuffer("what is signeD"));
    for (const char* digest : {"SHA-1", "SHA-256", "SHA-384", "SHA-512", "RIPEMD-160"}) {
        const GBuffer der = Sign(content, digest).GetDER();
        EXPECT_TRUE(GPKCS7::Parse(content, der).Verify()) << digest;
        EXPECT_FALSE(GPKCS7::Parse(changed, der).Verify()) << digest;
    }
    EXPECT_THROW(Sign(content, "sha-1"), GCryptException);
    EXPECT_THROW(GPKCS7::Parse(content, "no signature"), GCryptException);
}

TEST_F(Signatures, CarryTheirCertificatesInOrder) {
    GArray<GX509Certificate> others;
    for (const char* name : {"z", "a"}) {
        others.Append(GX509Certificate(new GOpenSSLX509CertificateImp(MakeCertificate(key, name))));
    }
    GMemoryInStream content{GBuffer()};
    GX509Certificate signer;
    GArray<GX509Certificate> found;
    {
        const GPKCS7 parsed = GPKCS7::Parse(content, Sign(content, "SHA-256", others).GetDER());
        signer = parsed->GetSignerCertificate();
        found = parsed->GetCertificates();
    }
    // They outlive the signature.
    EXPECT_EQ(signer.GetSubject().GetCommonName(), GString("Jürgen Müller", GUTF8Encoding::GetGlobal(), true));
    EXPECT_EQ(signer.GetSubject().GetCountry(), "DE");
    EXPECT_TRUE(signer.GetSubject().GetOrganisation().IsEmpty());
    ASSERT_EQ(found.GetCount(), 2);
    EXPECT_EQ(found[0].GetSubject().GetCommonName(), GString("z"));
    EXPECT_EQ(found[1].GetSubject().GetCommonName(), GString("a"));
}

TEST_F(Signatures, AreEmptyWithAKeyThatIsNotTheSigners) {
    GMemoryInStream content(GBuffer("text"));
    const GPrivateKey other(new GOpenSSLPrivateKeyImp(GKeyPtr(EVP_RSA_gen(2048))));
    const GPKCS7 signature = GPKCS7::Sign(content, "SHA-256", other, identity.GetCertificate(), {});
    EXPECT_TRUE(signature.GetDER().IsEmpty());
    EXPECT_FALSE(signature.Verify());
}

TEST_F(Signatures, RefuseSignedDataWithoutABody) {
    GMemoryInStream content{GBuffer()};
    const GBuffer der("\x30\x0B\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x07\x02");
    EXPECT_THROW(GPKCS7::Parse(content, der), GCryptException);
}

// Throws where its data ends.
class AbortingStream : public GMemoryInStream {
  public:
    using GMemoryInStream::GMemoryInStream;
    int32_t Read(GBuffer& out, int32_t max) override {
        const int32_t count = GMemoryInStream::Read(out, max);
        if (count <= 0) throw GAbortException();
        return count;
    }
};

TEST_F(Signatures, DoNotTakeAFailureForTheEndOfTheContent) {
    const GBuffer start(std::string(4096, 'x'));
    GMemoryInStream whole(start);
    AbortingStream failing(start);
    EXPECT_THROW(Sign(failing, "SHA-256"), GAbortException);
    EXPECT_THROW(GPKCS7::Parse(failing, Sign(whole, "SHA-256").GetDER()).Verify(), GAbortException);
}

TEST_F(Signatures, GiveTheReasonOfTheCallThatFailed) {
    GMemoryInStream content(GBuffer("a")), changed(GBuffer("b"));
    const GPKCS7 broken = GPKCS7::Parse(changed, Sign(content, "SHA-256").GetDER());
    ASSERT_FALSE(broken.Verify());
    try {
        GOpenSSLPrivateKeyImp("no key", "");
        FAIL();
    } catch (const GCryptException& failure) {
        EXPECT_EQ(GToUTF8(failure.GetFullMessageText()).find("digest failure"), std::string::npos);
    }
    ASSERT_FALSE(broken.Verify());
    const GPrivateKey other(new GOpenSSLPrivateKeyImp(GKeyPtr(EVP_EC_gen("P-256"))));
    GPKCS7::Sign(content, "SHA-256", other, identity.GetCertificate(), {});
    EXPECT_GT(GTakeOpenSSLError().Find("different key types"), 0);
}

TEST(GPKCS12Identity, StartsWithAnEmptyCertificateAndKey) {
    const GPKCS12Identity nobody;
    EXPECT_TRUE(nobody.GetCertificate().GetSubject().GetCommonName().IsEmpty());
    EXPECT_TRUE(nobody.GetPrivateKey()->GetPEM("").IsEmpty());
}

TEST_F(Signatures, KeepKeysUnderAPassPhrase) {
    const GBuffer pem = identity.GetPrivateKey()->GetPEM("phrase");
    EXPECT_GT(pem.Find("ENCRYPTED"), 0);
    EXPECT_NO_THROW(GOpenSSLPrivateKeyImp(pem, "phrase"));
    EXPECT_THROW(GOpenSSLPrivateKeyImp(pem, "wrong"), GCryptException);
    EXPECT_THROW(GOpenSSLPrivateKeyImp("no key", ""), GCryptException);
}

TEST_F(Signatures, SayWhichFileTheyCannotRead) {
    const auto message = [](const std::string& file, const char* phrase) {
        try {
            GPKCS12Identity::Load(file.c_str(), phrase);
            return std::string("none");
        } catch (const GException& exception) {
            return std::string(exception.GetMessageText().EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView());
        }
    };
    EXPECT_EQ(message("/nowhere", ""), "could not open /nowhere");
    EXPECT_EQ(message("/dev/null", ""), "/dev/null did not contain a valid pkcs12 structure");
    EXPECT_EQ(message(path, "wrong").find("error while parsing " + path + " : "), 0u);
}

TEST(GCryptException, PutsItsDetailInParentheses) {
    GCryptInitialize();
    const auto text = [](const GCryptException& exception) {
        return std::string(exception.GetFullMessageText().EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView());
    };
    EXPECT_EQ(text(GCryptException(kCryptUnsupportedAlgorithm)), "Unsupported algorithm");
    EXPECT_EQ(text(GCryptException(kCryptDecodingError, "why")), "Decoding error (why)");
    GCryptTerminate();
}

using OldIdentity = TestFolder;

TEST_F(OldIdentity, OpensAlthoughItsCipherIsRetired) {
    const TestCommand made("cd " + GetRoot() +
                           " && openssl req -x509 -newkey rsa:2048 -nodes -keyout key -out pem -subj /CN=Ann/OU=Sales"
                           " && openssl pkcs12 -export -legacy -inkey key -in pem -out old.p12 -passout pass:secret");
    ASSERT_EQ(made.code, 0) << made.output;
    const GX509Certificate certificate = GPKCS12Identity::Load(At("old.p12"), "secret").GetCertificate();
    EXPECT_EQ(Text(certificate.GetSubject().GetOrganisationalUnit()), "Sales");
    EXPECT_EQ(certificate->GetPEM().GetView(), Read(At("pem")));
}

}  // namespace
