#include "pdf/objects/document/GAStandardSecurityHandler.h"

#include <algorithm>
#include <cstring>

#include "filters/ciphers/GAESEnDeCrypt.h"
#include "filters/ciphers/GMD5.h"
#include "filters/ciphers/GRC4EnDeCrypt.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/GCopyStream.h"

// The file key comes from the user's password. "U" is a known text encrypted with it, which tells whether a password is
// right; "O" is the user's password encrypted with a key from the owner's. From revision 3 on, digests and encryptions
// are repeated to slow down guessing. Every string and stream has a key of its own, made of the file key and the number
// of its object.

namespace {

constexpr int32_t kPasswordLength = 32;
constexpr uint8_t kPadding[kPasswordLength] = {0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E,
                                               0x56, 0xFF, 0xFA, 0x01, 0x08, 0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68,
                                               0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};
constexpr int32_t kDigestLength = 16;
constexpr int32_t kShortKeyLength = 5;
constexpr int32_t kSlowRounds = 50;
constexpr int32_t kSlowPasses = 20;

GBuffer PadPassword(const GBuffer& password) {
    GBuffer padded = password.Substring(0, std::min(password.GetLength(), kPasswordLength));
    padded.AppendBytes(kPadding, kPasswordLength - padded.GetLength());
    return padded;
}

GBuffer Digest(const GBuffer& data) {
    GBuffer digest;
    MD5DigestBuffer(data, digest);
    return digest;
}

// Each further digest is over the first bytes of the one before.
GBuffer DigestSlowly(const GBuffer& data, int32_t bytes) {
    GBuffer digest = Digest(data);
    for (int32_t i = 0; i < kSlowRounds; ++i) digest = Digest(digest.Substring(0, bytes));
    return digest;
}

GBuffer RC4(const GBuffer& data, const GBuffer& key) {
    GMemoryInStream source(data);
    GBuffer out;
    GRC4EnDeCrypt(source, key).Read(out, data.GetLength());
    return out;
}

GBuffer MixKey(const GBuffer& key, int32_t pass) {
    GBuffer mixed;
    for (int32_t i = 0; i < key.GetLength(); ++i) mixed.AppendByte(static_cast<uint8_t>(key[i] ^ pass));
    return mixed;
}

// The permissions by their bits in "P".
constexpr uint32_t kPrint = 1u << 2;
constexpr uint32_t kModify = 1u << 3;
constexpr uint32_t kCopy = 1u << 4;
constexpr uint32_t kAnnotate = 1u << 5;
constexpr uint32_t kFillForms = 1u << 8;
constexpr uint32_t kAccessibility = 1u << 9;
constexpr uint32_t kAssemble = 1u << 10;
constexpr uint32_t kPrintHighQuality = 1u << 11;

GACryptMethod ReadMethod(const GADict& filter) {
    static const GNameKey kCFM("CFM");
    if (!filter.Has(kCFM)) return GACryptMethod::None;
    const GAName name = filter.GetName(kCFM);
    if (name.EqualsText("V2")) return GACryptMethod::RC4;
    if (name.EqualsText("AESV2")) return GACryptMethod::AES;
    if (name.EqualsText("None")) return GACryptMethod::None;
    throw GAExLowLevel(kGAErrorEncryptDict);
}

// What "StmF" or "StrF" names.
GACryptMethod ChooseMethod(const GADict& encrypt, GNameKey key, const GADict& standardFilter) {
    if (!encrypt.Has(key)) return GACryptMethod::Identity;
    const GAName name = encrypt.GetName(key);
    if (name.EqualsText("Identity")) return GACryptMethod::Identity;
    if (!name.EqualsText("StdCF") || !standardFilter.IsSet()) throw GAExLowLevel(kGAErrorEncryptDict);
    return ReadMethod(standardFilter);
}

// Of the crypt filter in bytes, though some files write bits.
int32_t ReadFilterKeyLength(const GADict& filter) {
    static const GNameKey kLength("Length");
    if (!filter.IsSet() || !filter.Has(kLength) || ReadMethod(filter) == GACryptMethod::AES) return kDigestLength;
    const int32_t length = filter.GetNumber(kLength).GetInt();
    const int32_t bytes = length < 8 * kShortKeyLength ? length : length / 8;
    return bytes < kShortKeyLength || bytes > kDigestLength ? kDigestLength : bytes;
}

void ReadCryptFilters(const GADict& encrypt, GAEncryptValues& values) {
    static const GNameKey kCF("CF"), kStdCF("StdCF"), kStmF("StmF"), kStrF("StrF");
    GADict standard;
    if (encrypt.Has(kCF) && encrypt.GetDict(kCF).Has(kStdCF)) standard = encrypt.GetDict(kCF).GetDict(kStdCF);
    if (standard.IsSet()) ReadMethod(standard);
    values.streamMethod = ChooseMethod(encrypt, kStmF, standard);
    values.stringMethod = ChooseMethod(encrypt, kStrF, standard);
    values.keyLength = ReadFilterKeyLength(standard);
}

int32_t ReadKeyLength(const GADict& encrypt, int32_t version) {
    static const GNameKey kLength("Length");
    if (version == 1) return kShortKeyLength;
    if (version != 2 && version != 3) throw GAExLowLevel(kGAErrorEncryptionVersion);
    const int32_t bits = encrypt.Has(kLength) ? encrypt.GetNumber(kLength).GetInt() : 8 * kShortKeyLength;
    return std::clamp(bits / 8, kShortKeyLength, kDigestLength);
}

}  // namespace

GAEncryptValues GAStandardSecurityHandler::ReadEncryptDict(const GADict& encrypt) {
    static const GNameKey kFilter("Filter"), kO("O"), kU("U"), kP("P"), kR("R"), kV("V"), kMetadata("EncryptMetadata");
    GAEncryptValues values;
    values.filterName = encrypt.GetName(kFilter).GetName();
    if (encrypt.Has(kO)) values.ownerHash = encrypt.GetString(kO).GetBytes();
    if (encrypt.Has(kU)) values.userHash = encrypt.GetString(kU).GetBytes();
    // Some files write the 32 bits as an unsigned number.
    if (encrypt.Has(kP)) values.permissions = static_cast<int32_t>(encrypt.GetNumber(kP).GetInt64());
    if (encrypt.Has(kR)) values.revision = encrypt.GetNumber(kR).GetInt();
    if (encrypt.Has(kV)) values.version = encrypt.GetNumber(kV).GetInt();
    if (encrypt.Has(kMetadata)) values.encryptMetadata = encrypt.GetBool(kMetadata).Get();
    ReadCryptFilters(encrypt, values);
    if (values.version != 4) values.keyLength = ReadKeyLength(encrypt, values.version);
    return values;
}

void GAStandardSecurityHandler::Open(const GAEncryptValues& values, const GBuffer& documentID,
                                     const GBuffer& password) {
    values_ = values;
    documentID_ = documentID;
    CheckValues();
    if (values_.ownerHash.GetLength() != kPasswordLength || values_.userHash.GetLength() != kPasswordLength)
        throw GAExLowLevel(kGAErrorEncryptDict);

    GBuffer fromOwner;
    userAccess_ = true;
    if (!password.IsEmpty() && IsUserPassword(password)) {
        userPassword_ = password;
    } else {
        userAccess_ = IsUserPassword({});
    }
    if (!password.IsEmpty() && IsOwnerPassword(password, fromOwner)) {
        if (!userAccess_) userPassword_ = fromOwner;
        userAccess_ = ownerAccess_ = true;
        if (password != userPassword_) ownerPassword_ = password;
    } else if (userAccess_) {
        ownerAccess_ = IsOwnerPassword({}, fromOwner);
    }
    if (!userAccess_) throw GAExLowLevel(kGAErrorPassword);
    fileKey_ = ComputeFileKey(userPassword_);
}

void GAStandardSecurityHandler::CheckValues() {
    if (values_.filterName != "Standard") throw GAExLowLevel(kGAErrorSecurityHandler);
    if (values_.version != 1 && values_.version != 2 && values_.version != 4)
        throw GAExLowLevel(kGAErrorEncryptionVersion);
    if (values_.revision < 2 || values_.revision > 4) throw GAExLowLevel(kGAErrorEncryptionRevision);
    if (values_.version == 1) values_.keyLength = kShortKeyLength;
}

GBuffer GAStandardSecurityHandler::ComputeFileKey(const GBuffer& userPassword) const {
    GBuffer data = PadPassword(userPassword);
    data += values_.ownerHash;
    for (int shift = 0; shift < 32; shift += 8)
        data.AppendByte(static_cast<uint8_t>(static_cast<uint32_t>(values_.permissions) >> shift));
    data += documentID_;
    if (values_.revision == 4 && !values_.encryptMetadata) data += "\xFF\xFF\xFF\xFF";
    if (values_.revision == 2) return Digest(data).Substring(0, kShortKeyLength);
    return DigestSlowly(data, values_.keyLength).Substring(0, values_.keyLength);
}

GBuffer GAStandardSecurityHandler::ComputeOwnerKey(const GBuffer& ownerPassword) const {
    const GBuffer padded = PadPassword(ownerPassword);
    if (values_.revision == 2) return Digest(padded).Substring(0, kShortKeyLength);
    return DigestSlowly(padded, kDigestLength).Substring(0, values_.keyLength);
}

GBuffer GAStandardSecurityHandler::ComputeUserHash(const GBuffer& userPassword) const {
    const GBuffer key = ComputeFileKey(userPassword);
    const GBuffer padding = GBuffer::Borrow(kPadding, kPasswordLength);
    if (values_.revision == 2) return RC4(padding, key);
    GBuffer hash = Digest(GBuffer(kPadding, kPasswordLength) + documentID_);
    for (int32_t pass = 0; pass < kSlowPasses; ++pass) hash = RC4(hash, MixKey(key, pass));
    // Readers don't look at the rest.
    hash.AppendBytes(kPadding, kPasswordLength - kDigestLength);
    return hash;
}

bool GAStandardSecurityHandler::IsUserPassword(const GBuffer& password) const {
    const size_t compared = values_.revision == 2 ? kPasswordLength : kDigestLength;
    return std::memcmp(ComputeUserHash(password).GetData(), values_.userHash.GetData(), compared) == 0;
}

bool GAStandardSecurityHandler::IsOwnerPassword(const GBuffer& password, GBuffer& userPassword) const {
    const GBuffer key = ComputeOwnerKey(password);
    userPassword = values_.ownerHash;
    for (int32_t pass = values_.revision == 2 ? 0 : kSlowPasses - 1; pass >= 0; --pass)
        userPassword = RC4(userPassword, MixKey(key, pass));
    return IsUserPassword(userPassword);
}

void GAStandardSecurityHandler::SetUpForSave(const GBuffer* userPassword, const GBuffer* ownerPassword,
                                             const GADocSecuritySettings* settings) {
    if (!ownerAccess_) throw GAExLowLevel(kGAErrorNoRightToChangePassword);
    if (ownerPassword) ownerPassword_ = *ownerPassword;
    if (userPassword) {
        userPassword_ = *userPassword;
        userAccess_ = true;
    }
    if (ownerPassword_ == userPassword_) ownerPassword_ = GBuffer();
    if (settings) ApplySettings(*settings);
    values_.ownerHash = ComputeOwnerHash();
    values_.userHash = ComputeUserHash(userPassword_);
    fileKey_ = ComputeFileKey(userPassword_);
}

void GAStandardSecurityHandler::ChangeSecurity(const GBuffer& userPassword, const GBuffer& ownerPassword,
                                               const GBuffer& filterName, const GBuffer& documentID,
                                               const GADocSecuritySettings* settings) {
    GADocSecuritySettings complete = settings ? *settings : GADocSecuritySettings();
    if (complete.level == 0) complete.level = 2;
    values_ = GAEncryptValues();
    values_.filterName = filterName;
    values_.permissions = 0;
    documentID_ = documentID;
    userPassword_ = ownerPassword_ = GBuffer();
    userAccess_ = ownerAccess_ = true;
    SetUpForSave(&userPassword, &ownerPassword, &complete);
}

void GAStandardSecurityHandler::ApplySettings(const GADocSecuritySettings& settings) {
    const auto& [level, printing, changes, copying, metadata] = settings;
    if (level == 0 && printing == 0 && changes == 0 && copying == 0 && metadata == 0) return;
    ApplyLevel(settings);
    ApplyPermissions(settings);
    CheckValues();
    if (values_.version != 4) return;
    if (level == 2) values_.streamMethod = values_.stringMethod = GACryptMethod::RC4;
    if (level == 3) values_.streamMethod = values_.stringMethod = GACryptMethod::AES;
}

void GAStandardSecurityHandler::ApplyLevel(const GADocSecuritySettings& settings) {
    if (settings.metadata != 0) values_.encryptMetadata = settings.metadata == 1 && settings.level != 1;
    if (settings.level == 0) return;
    values_.keyLength = settings.level == 1 ? kShortKeyLength : kDigestLength;
    if (settings.level == 1) {
        values_.encryptMetadata = false;
        values_.version = 1;
        values_.revision = 2;
    } else if (settings.level == 2 && values_.encryptMetadata) {
        values_.version = 2;
        values_.revision = 3;
    } else {
        // Only crypt filters can leave something unencrypted.
        values_.version = values_.revision = 4;
    }
}

void GAStandardSecurityHandler::ApplyPermissions(const GADocSecuritySettings& settings) {
    constexpr uint32_t kAllButPages =
        kPrint | kModify | kCopy | kAnnotate | kFillForms | kAccessibility | kPrintHighQuality;
    auto bits = static_cast<uint32_t>(values_.permissions);
    const bool isFine = values_.revision >= 3;
    const auto replace = [&](int32_t choice, uint32_t all, std::initializer_list<uint32_t> chosen) {
        if (choice == 0) return;
        bits &= ~all;
        if (choice >= 2 && choice - 2 < static_cast<int32_t>(chosen.size())) bits |= chosen.begin()[choice - 2];
    };
    const auto ifFine = [&](uint32_t bit) { return isFine ? bit : 0; };
    const bool isShort = settings.level == 1;
    replace(settings.printing, kPrint | kPrintHighQuality, {kPrint, kPrint | ifFine(kPrintHighQuality)});
    replace(settings.changes, kModify | kAnnotate | kFillForms | kAssemble,
            {isShort ? 0 : kAssemble, isShort ? 0 : kFillForms, isShort ? kModify : 0, kAnnotate | ifFine(kFillForms),
             kModify | kAnnotate | ifFine(kFillForms)});
    replace(settings.copying, kCopy | kAccessibility, {kCopy | ifFine(kAccessibility), isShort ? 0 : kAccessibility});
    // Nobody could lift restrictions that no owner's password guards.
    values_.permissions = static_cast<int32_t>(ownerPassword_.IsEmpty() ? kAllButPages : bits);
}

GBuffer GAStandardSecurityHandler::ComputeOwnerHash() const {
    const GBuffer key = ComputeOwnerKey(ownerPassword_.IsEmpty() ? userPassword_ : ownerPassword_);
    GBuffer hash = PadPassword(userPassword_);
    const int32_t passes = values_.revision == 2 ? 1 : kSlowPasses;
    for (int32_t pass = 0; pass < passes; ++pass) hash = RC4(hash, MixKey(key, pass));
    return hash;
}

GACryptMethod GAStandardSecurityHandler::GetMethod(GACryptMethod chosen) const {
    return values_.version == 4 ? chosen : GACryptMethod::RC4;
}

GBuffer GAStandardSecurityHandler::GetObjectKey(GACryptMethod method, int32_t objectNumber, int32_t generation) const {
    GBuffer data = fileKey_;
    for (int shift = 0; shift < 24; shift += 8) data.AppendByte(static_cast<uint8_t>(objectNumber >> shift));
    for (int shift = 0; shift < 16; shift += 8) data.AppendByte(static_cast<uint8_t>(generation >> shift));
    if (method == GACryptMethod::AES) data += "sAlT";
    return Digest(data).Substring(0, std::min(fileKey_.GetLength() + 5, kDigestLength));
}

void GAStandardSecurityHandler::DecryptString(GBuffer& bytes, int32_t objectNumber, int32_t generation) const {
    if (const GACryptMethod method = GetMethod(values_.stringMethod);
        method >= GACryptMethod::RC4 && !bytes.IsEmpty()) {
        const auto stream = NewDecryptStream(method, std::make_unique<GMemoryInStream>(std::move(bytes)),
                                             GetObjectKey(method, objectNumber, generation));
        bytes = GBuffer();
        GReadWholeStream(*stream, bytes);
    }
}

void GAStandardSecurityHandler::EncryptString(GBuffer& bytes, int32_t objectNumber, int32_t generation) const {
    if (const GACryptMethod method = GetMethod(values_.stringMethod); method >= GACryptMethod::RC4) {
        const auto stream = NewEncryptStream(method, std::make_unique<GMemoryInStream>(std::move(bytes)),
                                             GetObjectKey(method, objectNumber, generation));
        bytes = GBuffer();
        GReadWholeStream(*stream, bytes);
    }
}

std::unique_ptr<GInStream> GAStandardSecurityHandler::NewDecryptStream(std::unique_ptr<GInStream> source,
                                                                       int32_t objectNumber, int32_t generation) const {
    const GACryptMethod method = GetMethod(values_.streamMethod);
    return NewDecryptStream(method, std::move(source), GetObjectKey(method, objectNumber, generation));
}

std::unique_ptr<GInStream> GAStandardSecurityHandler::NewEncryptStream(std::unique_ptr<GInStream> source,
                                                                       int32_t objectNumber, int32_t generation) const {
    const GACryptMethod method = GetMethod(values_.streamMethod);
    return NewEncryptStream(method, std::move(source), GetObjectKey(method, objectNumber, generation));
}

std::unique_ptr<GInStream> GAStandardSecurityHandler::NewDecryptStream(GACryptMethod method,
                                                                       std::unique_ptr<GInStream> source,
                                                                       const GBuffer& key) {
    if (method != GACryptMethod::AES) return NewEncryptStream(method, std::move(source), key);
    try {
        auto stream = std::make_unique<GAESEnDeCrypt>(std::move(source), key, 1, 1, GBuffer());
        stream->SetTolerant();
        return stream;
    } catch (const GSimpleException& exception) {
        // Too short to hold anything.
        if (exception.GetCode() != kErrorInvalidData) throw;
        return std::make_unique<GMemoryInStream>(GBuffer());
    }
}

std::unique_ptr<GInStream> GAStandardSecurityHandler::NewEncryptStream(GACryptMethod method,
                                                                       std::unique_ptr<GInStream> source,
                                                                       const GBuffer& key) {
    if (method == GACryptMethod::AES) return std::make_unique<GAESEnDeCrypt>(std::move(source), key, 0, 1, GBuffer());
    if (method == GACryptMethod::RC4) return std::make_unique<GRC4EnDeCrypt>(std::move(source), key);
    return source;
}
