#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"

class GADict;
class GInStream;

// The encryption to write with; 0 leaves a value as it is.
struct GADocSecuritySettings {
    // 1 RC4 with 40 bits, 2 RC4 with 128, 3 AES.
    int32_t level = 0;
    // 1 none, 2 low resolution, 3 high.
    int32_t printing = 0;
    // 1 none, 2 pages, 3 forms, 4 content (with 40 bits only), 5 annotations and forms, 6 all of these but pages.
    int32_t changes = 0;
    // 1 none, 2 all, 3 for accessibility only.
    int32_t copying = 0;
    // 1 encrypts it, any other value doesn't.
    int32_t metadata = 0;
};

enum class GACryptMethod : int32_t { Identity = 1, None = 2, RC4 = 4, AES = 8 };

// What an Encrypt dictionary says.
struct GAEncryptValues {
    GBuffer filterName;
    GBuffer ownerHash;
    GBuffer userHash;
    int32_t permissions = -1;
    int32_t revision = -1;
    int32_t keyLength = 5;
    int32_t version = 0;
    bool encryptMetadata = true;
    GACryptMethod streamMethod = GACryptMethod::Identity;
    GACryptMethod stringMethod = GACryptMethod::Identity;
};

// The password encryption of PDF, revisions 2 to 4: RC4 with keys of 40 to 128 bits, and AES with 128.
class GAStandardSecurityHandler {
  public:
    // Throws GAExLowLevel 1000121 and 1000124, and GAExWrongObjectType for values of wrong types.
    static GAEncryptValues ReadEncryptDict(const GADict& encrypt);

    // Takes password as the user's or the owner's; the empty one is tried as well. Throws GAExLowLevel 1000123 when
    // neither fits, and 1000119, 1000121, 1000122 and 1000124 for encryption that isn't supported or makes no sense.
    void Open(const GAEncryptValues& values, const GBuffer& documentID, const GBuffer& password);

    // New values and a new key to write with; null keeps a password, and the settings. Throws GAExLowLevel 1000126
    // without owner access.
    void SetUpForSave(const GBuffer* userPassword, const GBuffer* ownerPassword, const GADocSecuritySettings* settings);
    // The same for a document that wasn't encrypted. Without a level in the settings RC4 with 128 bits is taken.
    void ChangeSecurity(const GBuffer& userPassword, const GBuffer& ownerPassword, const GBuffer& filterName,
                        const GBuffer& documentID, const GADocSecuritySettings* settings);

    const GAEncryptValues& GetValues() const { return values_; }
    bool HasOwnerAccess() const { return ownerAccess_; }
    // Null unless that access was granted.
    const GBuffer* GetOwnerPassword() const { return ownerAccess_ ? &ownerPassword_ : nullptr; }
    const GBuffer* GetUserPassword() const { return userAccess_ ? &userPassword_ : nullptr; }

    // With the key of the object that holds the string or stream.
    void DecryptString(GBuffer& bytes, int32_t objectNumber, int32_t generation) const;
    void EncryptString(GBuffer& bytes, int32_t objectNumber, int32_t generation) const;
    std::unique_ptr<GInStream> NewDecryptStream(std::unique_ptr<GInStream> source, int32_t objectNumber,
                                                int32_t generation) const;
    std::unique_ptr<GInStream> NewEncryptStream(std::unique_ptr<GInStream> source, int32_t objectNumber,
                                                int32_t generation) const;

  private:
    void CheckValues();
    void ApplySettings(const GADocSecuritySettings& settings);
    void ApplyLevel(const GADocSecuritySettings& settings);
    void ApplyPermissions(const GADocSecuritySettings& settings);
    GBuffer ComputeOwnerHash() const;
    GBuffer ComputeFileKey(const GBuffer& userPassword) const;
    GBuffer ComputeOwnerKey(const GBuffer& ownerPassword) const;
    GBuffer ComputeUserHash(const GBuffer& userPassword) const;
    bool IsUserPassword(const GBuffer& password) const;
    // Finds out the user's password too.
    bool IsOwnerPassword(const GBuffer& password, GBuffer& userPassword) const;

    GACryptMethod GetMethod(GACryptMethod chosen) const;
    GBuffer GetObjectKey(GACryptMethod method, int32_t objectNumber, int32_t generation) const;
    static std::unique_ptr<GInStream> NewDecryptStream(GACryptMethod method, std::unique_ptr<GInStream> source,
                                                       const GBuffer& key);
    static std::unique_ptr<GInStream> NewEncryptStream(GACryptMethod method, std::unique_ptr<GInStream> source,
                                                       const GBuffer& key);

    GAEncryptValues values_;
    GBuffer documentID_;
    GBuffer userPassword_;
    GBuffer ownerPassword_;
    GBuffer fileKey_;
    bool userAccess_ = false;
    bool ownerAccess_ = false;
};
