#pragma once

#include <memory>
#include <set>

#include "foundation/memory/GBuffer.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

class GAObjectNativeImp;

// Knows how the objects of an encrypted file are to be decrypted when they are loaded.
//
// Some things are never encrypted on their own: the Encrypt dictionary and all that it leads to, cross-reference
// streams, the members of object streams (their stream was decrypted as a whole) and, when the file says so, the stream
// that the catalog names as its "Metadata".
class GADecryption {
  public:
    // Opens the file with the password if its trailer has "Encrypt". On any failure the old handler stays: GAExLowLevel
    // 1000124 for an Encrypt dictionary or ID that makes no sense, and what GAStandardSecurityHandler::Open throws.
    void SetUp(const GADict& trailer, const GBuffer& password);

    // Before any stream is loaded but those that hold the catalog.
    void SetCatalog(const GADict& catalog);
    // The empty identifier when the file has none.
    const GAObjectID& GetClearMetadata() const { return clearMetadata_; }
    // The same for a file that is written with this catalog and handler.
    static GAObjectID FindClearMetadata(const GADict& catalog, const GAStandardSecurityHandler& handler);

    // Null when the document isn't encrypted.
    const GAStandardSecurityHandler* GetHandler() const { return handler_.get(); }

    // For an object that was read from the file and has its identifier and document. Null when it isn't encrypted.
    const GAStandardSecurityHandler* GetDecryptHandlerFor(GAObjectNativeImp& object) const;

  private:
    bool ShouldDecrypt(GAObjectNativeImp& object) const;

    std::unique_ptr<GAStandardSecurityHandler> handler_;
    std::set<GAObjectID> ofEncryptDict_;
    GAObjectID clearMetadata_;
};
