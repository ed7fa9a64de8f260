#pragma once

#include <cstdint>

#include "pdf/objects/document/GADoc.h"

// What is told of signature fields and signing; all carry a GADocDigSignatureMessage.
enum GOSignatureSignal : int32_t {
    GOSignalWillSign = 744,
    // After the save, with the new value.
    GOSignalDidSign = 745,
    // Only when the signer's identity could be loaded.
    GOSignalSigningFailed = 746,
    GOSignalDidAddSignatureField = 747,
    GOSignalDidRemoveSignatureField = 748,
    // With the old value, when a signed field is signed anew.
    GOSignalWillClearSignature = 749,
    GOSignalDidClearSignature = 750,
};

struct GADocDigSignatureMessage {
    GADoc doc;
    // The dictionaries of the field and of its value. The latter may not be set.
    GAObject field;
    GAObject value;
};

// The document is the field's.
void GOSendSignatureMessage(GOSignatureSignal signal, const GAObject& field, const GAObject& value = {});
