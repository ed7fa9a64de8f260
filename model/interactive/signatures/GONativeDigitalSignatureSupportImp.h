#pragma once

#include <exception>

#include "EncryptionLayer/GPrivateKey.h"
#include "EncryptionLayer/GX509Certificate.h"
#include "foundation/signals/GSignal.h"
#include "model/interactive/signatures/GODigitalSignatureSupportImp.h"
#include "pdf/objects/document/GADocMessages.h"

class GOInteractiveFormField;

// A signature covers the whole file but itself, so it can only be made when the file is written. The field first gets a
// value with placeholders, wide enough for whatever comes:
//
//     << /ByteRange [0 281474976710655 281474976710655 281474976710655] /Contents <0000...0000> ... >>
//
// After the save the real ranges, padded with spaces, go over the first, and then the signature over the front of the
// second. No byte of the file moves.
class GONativeDigitalSignatureSupportImp : public GODigitalSignatureSupportImp {
  public:
    class DigSigPatcher;

    static constexpr int32_t kLeastSignatureRoom = 1200;

    void AddSignatureField(const GADoc& doc, const GString& partialName, int32_t pageIndex,
                           const std::array<int32_t, 4>& rect, const GADict& appearance) override;
    void RemoveSignatureField(const GADoc& doc, const GString& partialName) override;

    // The bytes to keep free for this signer, found by a trial. Throws GCryptException when the key can't sign.
    static int32_t MeasureSignature(const GX509Certificate& certificate, const GPrivateKey& key);
    // Gives the field a value with placeholders, in place of any other.
    static void WriteSignatureValue(GOInteractiveFormField& field, const GX509Certificate& certificate,
                                    int32_t room = kLeastSignatureRoom);
    // Fills them in, in the file that was just saved. Throws GCryptException when one is missing or too narrow, or the
    // key can't sign.
    static void PatchSignature(const GX509Certificate& certificate, GOInteractiveFormField& field,
                               const GPrivateKey& key);
};

// Patches the signature in as soon as its document is saved, once. It borrows all that it is given.
class GONativeDigitalSignatureSupportImp::DigSigPatcher : GReceiver<GADocDidSaveMessage> {
  public:
    DigSigPatcher(const GADoc& doc, const GString& fieldName, const GX509Certificate& certificate,
                  const GPrivateKey& key);

    // Throws what made the patch fail. Thrown inside the save, it would keep later receivers from hearing of that.
    void Check() const {
        if (failure_) std::rethrow_exception(failure_);
    }

  private:
    void OnMessage(int32_t, const GADocDidSaveMessage& message) override { OnDidSave(message); }
    void OnDidSave(const GADocDidSaveMessage& message);

    const GADoc& doc_;
    const GString& fieldName_;
    const GX509Certificate& certificate_;
    const GPrivateKey& key_;
    std::exception_ptr failure_;
};
