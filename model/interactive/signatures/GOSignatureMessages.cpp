#include "model/interactive/signatures/GOSignatureMessages.h"

#include "foundation/signals/GSignal.h"

void GOSendSignatureMessage(GOSignatureSignal signal, const GAObject& field, const GAObject& value) {
    GSignal<GADocDigSignatureMessage>::Get(signal).Send({field.GetDoc(), field, value});
}
