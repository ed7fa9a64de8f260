#pragma once

#include <memory>
#include <optional>
#include <set>

#include "foundation/memory/GBuffer.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAObject.h"
#include "pdf/objects/values/GAObjectID.h"

class GANativeObjectFactory;

// The encryption that a save writes with: the document's own, a new one, or none. The document itself keeps decrypting
// as before.
class GASaveEncryption {
  public:
    // Throws GAExLowLevelNative 1000126 when passwords or permissions of an encrypted document are to change, and it
    // wasn't opened with the owner's password.
    GASaveEncryption(GANativeObjectFactory& factory, const GASaveSecurity& security);

    // The entry for the trailer; the null object for a file without encryption.
    const GAObject& GetEncryptDict() const { return encryptDict_; }
    // What to write an object with, by its present identifier; null for one that isn't encrypted on its own.
    const GAStandardSecurityHandler* GetCryptHandlerFor(const GAObjectID& id) const;
    // Those for which there is no handler though the file is encrypted; GADecryption knows them by the same rule. None
    // of them may stand for another object, nor another for them.
    const std::set<GAObjectID>& GetClearObjects() const { return clear_; }
    // Whether the document's file has it clear and the output won't, or the other way round.
    bool ChangesFor(const GAObjectID& id) const { return (id == oldClearMetadata_) != (id == clearMetadata_); }
    // Opens the file with all rights. Empty when the document's present password still does.
    const std::optional<GBuffer>& GetNewPassword() const { return newPassword_; }

  private:
    void UseOwn(GANativeObjectFactory& factory);
    void UseNone();
    void UseNew(std::unique_ptr<GAStandardSecurityHandler> handler);
    GADict MakeEncryptDict() const;
    void FindClearObjects(GANativeObjectFactory& factory);

    const GADoc doc_;
    std::unique_ptr<GAStandardSecurityHandler> new_;
    const GAStandardSecurityHandler* handler_ = nullptr;
    GAObject encryptDict_;
    std::optional<GBuffer> newPassword_;
    std::set<GAObjectID> clear_;
    GAObjectID clearMetadata_;
    GAObjectID oldClearMetadata_;
};
