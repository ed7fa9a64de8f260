#include "colour/management/engines/BCMColorSync.h"

const BCMBaseEngine::Texts& BCMColorSync::GetTexts() const {
    static constexpr Texts kTexts = {"created profile is invalid", "ErrorCreatingLink", "bits per sample wrong"};
    return kTexts;
}

// Only the Adobe CMM, and only without an intent, treats a device link like other profiles.
BCMBaseEngine::Texts BCMColorSync::GetDeviceLinkTexts(int32_t intent) const {
    Texts texts = GetTexts();
    if (intent == kBCMNoIntent && useAdobeCMM_) return texts;
    texts.notLinked = "Error Creating Link";
    if (intent == kBCMNoIntent) texts.otherEngine = "Error misMatchingTypes";
    return texts;
}

BCMEngineLink::Recipe BCMColorSync::MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                               bool blackPointCompensation) const {
    if (intent > kBCMNoIntent) throw BCMException("invalid rendering intent");
    BCMEngineLink::Recipe recipe =
        BCMBaseEngine::MakeRecipe(last, intent, bits, blackPointCompensation && useAdobeCMM_);
    recipe.allowsManyInks = true;
    recipe.bitmapFailure = "unable to match colors";
    return recipe;
}
