#include "filters/ciphers/GAESEnDeCrypt.h"

#include <openssl/evp.h>

#include "filters/GTestStreams.h"
#include "filters/ciphers/GAES.h"
#include "filters/ciphers/GMD5.h"
#include "filters/ciphers/GRC4EnDeCrypt.h"

namespace {

constexpr int32_t kEncrypt = 0, kDecrypt = 1, kECB = 0, kCBC = 1;
const GBuffer kKey("0123456789abcdef");
const GBuffer kVector("fedcba9876543210");

std::string EncryptWithOpenSSL(std::string_view bytes) {
    std::string out(bytes.size() + 16, '\0');
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
    int length = 0;
    int rest = 0;
    EVP_EncryptInit_ex(context, EVP_aes_128_cbc(), nullptr, kKey.GetBytes(), kVector.GetBytes());
    auto* target = reinterpret_cast<unsigned char*>(out.data());
    EVP_EncryptUpdate(context, target, &length, reinterpret_cast<const unsigned char*>(bytes.data()),
                      static_cast<int>(bytes.size()));
    EVP_EncryptFinal_ex(context, target + length, &rest);
    EVP_CIPHER_CTX_free(context);
    out.resize(static_cast<size_t>(length + rest));
    return std::string(kVector.GetView()) + out;
}

GStreamPtr Decrypter(std::string_view data) {
    return std::make_unique<GAESEnDeCrypt>(GStreamOf(data), kKey, kDecrypt, kCBC, GBuffer());
}

// The examples at the end of FIPS 197.
TEST(GAES, CiphersThePublishedBlocks) {
    const std::string plain = GBytesOfHex("00112233445566778899aabbccddeeff");
    const std::string keys = GBytesOfHex("000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f");
    const std::pair<int32_t, const char*> cases[] = {{128, "69c4e0d86a7b0430d8cdb78070b4c55a"},
                                                     {192, "dda97ca4864cdfe06eaf70a0ec0d7191"},
                                                     {256, "8ea2b7ca516745bfeafc49904b496089"}};
    for (const auto& [bits, hex] : cases) {
        uint32_t schedule[60];
        uint8_t block[16];
        const auto* key = reinterpret_cast<const uint8_t*>(keys.data());
        int32_t rounds = AESKeySetupEncrypt(schedule, key, bits);
        AESEncryptBlock(schedule, rounds, reinterpret_cast<const uint8_t*>(plain.data()), block);
        EXPECT_EQ(std::string(block, block + 16), GBytesOfHex(hex));
        rounds = AESKeySetupDecrypt(schedule, key, bits);
        AESDecryptBlock(schedule, rounds, block, block);
        EXPECT_EQ(std::string(block, block + 16), plain);
    }
}

TEST(GAESEnDeCrypt, AgreesWithOpenSSL) {
    for (size_t length : {0, 1, 15, 16, 17, 16383, 16384, 16400, 50000}) {
        std::string bytes(length, '\0');
        for (size_t i = 0; i < length; i++) bytes[i] = static_cast<char>(i * i >> 3);
        const std::string data = EncryptWithOpenSSL(bytes);
        GExpectSteady(std::make_unique<GAESEnDeCrypt>(GStreamOf(bytes), kKey, kEncrypt, kCBC, kVector), data);
        GExpectSteady(Decrypter(data), bytes);
    }
}

TEST(GAESEnDeCrypt, MakesItsOwnVector) {
    GAESEnDeCrypt first(GStreamOf("text"), kKey, kEncrypt, kCBC, GBuffer());
    GAESEnDeCrypt second(GStreamOf("text"), kKey, kEncrypt, kCBC, GBuffer());
    const std::string data = GReadAll(first);
    EXPECT_NE(data, GReadAll(second));
    GBuffer vector;
    first.GetIV(vector);
    EXPECT_EQ(vector.GetView(), data.substr(0, 16));
    EXPECT_EQ(GReadAll(*Decrypter(data)), "text");
}

TEST(GAESEnDeCrypt, RefusesBrokenData) {
    const std::string data = EncryptWithOpenSSL(std::string(100, 'a'));
    EXPECT_EQ(GFailureOf([&] { return Decrypter(data.substr(0, 10)); }), kErrorInvalidData);
    EXPECT_EQ(GFailureOf([&] { return Decrypter(data.substr(0, 20)); }), kErrorUnexpectedEnd);
    EXPECT_EQ(GFailureOf([&] { return Decrypter(data.substr(0, 64)); }), kErrorInvalidData);  // no padding
    EXPECT_EQ(GReadAll(*Decrypter(data.substr(0, 16))), "");
    // The blocks before the broken one are good.
    GBuffer out;
    EXPECT_EQ(Decrypter(data.substr(0, 64))->Read(out, 1000), 32);
    EXPECT_EQ(GFailureOf([] { return std::make_unique<GAESEnDeCrypt>(GStreamOf("x"), "short", 1, 1, GBuffer()); }),
              kErrorAESKeyLength);
    EXPECT_EQ(
        GFailureOf([] { return std::make_unique<GAESEnDeCrypt>(GStreamOf("x"), kKey, kEncrypt, kCBC, "8 bytes."); }),
        kErrorInvalidDataToEncode);
}

TEST(GAESEnDeCrypt, CiphersBlocksAlone) {
    const std::string bytes =
        "the same 16 byte"
        "the same 16 byte";
    const std::string data =
        GReadAll(*std::make_unique<GAESEnDeCrypt>(GStreamOf(bytes), kKey, kEncrypt, kECB, GBuffer()));
    EXPECT_EQ(data.size(), 48u);
    EXPECT_EQ(data.substr(0, 16), data.substr(16, 16));
    EXPECT_EQ(GReadAll(*std::make_unique<GAESEnDeCrypt>(GStreamOf(data), kKey, kDecrypt, kECB, GBuffer())), bytes);
}

TEST(GRC4EnDeCrypt, GivesThePublishedStream) {
    GExpectSteady(std::make_unique<GRC4EnDeCrypt>(GStreamOf("Plaintext"), "Key"), GBytesOfHex("BBF316E8D940AF0AD3"));
    EXPECT_THROW(GRC4EnDeCrypt(GStreamOf("x"), GBuffer()), GSimpleException);
}

// The test suite of RFC 1321.
TEST(GMD5, GivesThePublishedDigests) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"a", "0cc175b9c0f1b6a831c399e269772661"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
        {"abcdefghijklmnopqrstuvwxyz", "c3fcd3d76192e4007dfb496cca67e13b"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"},
    };
    for (const auto& [text, digest] : cases) {
        GBuffer out;
        MD5DigestBuffer(text, out);
        EXPECT_EQ(out.GetView(), GBytesOfHex(digest)) << text;
    }
}

TEST(GMD5, TakesPiecesOfAnySize) {
    const std::string bytes(2500, 'x');
    GBuffer whole;
    GBuffer streamed;
    MD5DigestBuffer(GBuffer(bytes), whole);
    MD5DigestStream(*GStreamOf(bytes), streamed);
    EXPECT_EQ(whole, streamed);
    for (uint32_t piece : {1, 63, 64, 65}) {
        MD5Context context;
        MD5Init(context);
        for (uint32_t i = 0; i < bytes.size(); i += piece) {
            MD5Update(context, bytes.data() + i, std::min(piece, static_cast<uint32_t>(bytes.size()) - i));
        }
        uint8_t digest[16];
        MD5Final(digest, context);
        EXPECT_EQ(GBuffer(digest, 16), whole);
    }
}

}  // namespace
