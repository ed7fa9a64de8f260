#include "colour/management/engines/BCMColorSync.h"

const BCMBaseEngine::Texts& BCMColorSync::GetTexts() const {
    static constexpr Texts kTexts = {"created profile is invalid", "ErrorCreatingLink", "bits per sample wrong"};
    return kTexts;
}

BCMEngineLink::Recipe BCMColorSync::MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                               bool blackPointCompensation) const {
    if (intent > kBCMNoIntent) throw BCMException("invalid rendering intent");
    BCMEngineLink::Recipe recipe =
        BCMBaseEngine::MakeRecipe(last, intent, bits, blackPointCompensation && useAdobeCMM_);
    recipe.allowsManyInks = true;
    return recipe;
}
