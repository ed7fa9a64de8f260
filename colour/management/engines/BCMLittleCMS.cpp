#include "colour/management/engines/BCMLittleCMS.h"

const BCMBaseEngine::Texts& BCMLittleCMS::GetTexts() const {
    static constexpr Texts kTexts = {"Could not open profile", "Error creating Link", "bitsPerSample not 8 or 16"};
    return kTexts;
}
