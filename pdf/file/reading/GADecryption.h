#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

class GAObjectNativeImp;

// Knows how the objects of an encrypted file are to be decrypted when they are loaded.
//
// Some things are never encrypted on their own: the Encrypt dictionary, cross-reference streams, the members of object
// streams (their stream was decrypted as a whole) and, when the file says so, the document's metadata.
class GADecryption {
  public:
    // Opens the file with the password if its trailer has "Encrypt". On any failure the old handler stays: GAExLowLevel
    // 1000124 for an Encrypt dictionary or ID that makes no sense, and what GAStandardSecurityHandler::Open throws.
    void SetUp(const GADict& trailer, const GBuffer& password);

    // Null when the document isn't encrypted.
    const GAStandardSecurityHandler* GetHandler() const { return handler_.get(); }

    // For an object that was read from the file and has its identifier and document. Null when it isn't encrypted.
    const GAStandardSecurityHandler* GetDecryptHandlerFor(GAObjectNativeImp& object) const;

  private:
    bool ShouldDecrypt(GAObjectNativeImp& object) const;
    bool IsMetadataOfDocument(GAObjectNativeImp& object) const;

    std::unique_ptr<GAStandardSecurityHandler> handler_;
    GADict trailer_;
    // The empty identifier when it lies in the trailer.
    GAObjectID encryptDict_;
};
