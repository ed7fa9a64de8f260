#pragma once

#include <cstdint>
#include <optional>

#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "platform/files/GPathName.h"

// How to encrypt a document at its next save. What isn't set stays as it is.
struct GASaveSecurity {
    std::optional<GBuffer> ownerPassword;
    std::optional<GBuffer> userPassword;
    std::optional<GADocSecuritySettings> settings;
    bool withoutEncryption = false;

    // Settings of zeros ask for nothing.
    bool HasSettings() const {
        return settings && (settings->level != 0 || settings->printing != 0 || settings->changes != 0 ||
                            settings->copying != 0 || settings->metadata != 0);
    }
    bool ChangesNothing() const { return !withoutEncryption && !ownerPassword && !userPassword && !HasSettings(); }
    void FillFrom(const GASaveSecurity& other) {
        if (withoutEncryption) return;
        withoutEncryption = other.withoutEncryption;
        if (!settings) settings = other.settings;
        if (!ownerPassword) ownerPassword = other.ownerPassword;
        if (!userPassword) userPassword = other.userPassword;
    }
};

// Which objects a save puts into object streams. Pages, page trees and the catalog never go there.
enum class GAObjectCompression : int32_t { Keep = 0, None = 1, NoneEither = 2, All = 3 };

// Where and how to save a document.
struct GADocSaveParams {
    enum Flags : uint32_t {
        // Objects with equal content are written once.
        kMergeEquivalent = 1,
        // Only what changed is written, behind what the file holds already.
        kIncremental = 2,
        // The first page can be shown while the rest of the file is still on its way. Not together with kIncremental.
        kLinearize = 4,
    };

    // Empty for the document's own file.
    GPathName target;
    uint32_t flags = 0;
    GAObjectCompression compression = GAObjectCompression::Keep;
    GASaveSecurity security;

    void SetOwnerPassword(const GBuffer& password) { security.ownerPassword = password; }
    void SetUserPassword(const GBuffer& password) { security.userPassword = password; }
    void SetSecuritySettings(const GADocSecuritySettings& settings) { security.settings = settings; }
    void SetSaveWithoutEncryption(bool without) { security.withoutEncryption = without; }
    // Null when none were given.
    const GADocSecuritySettings* GetSecuritySettings() const {
        return security.settings ? &*security.settings : nullptr;
    }
    bool GetSaveWithoutEncryption() const { return security.withoutEncryption; }
    GAObjectCompression GetCompressionMode() const { return compression; }

    // New encryption changes every object, so the document is then written in full.
    bool IsIncremental() const { return (flags & kIncremental) && security.ChangesNothing(); }
};
