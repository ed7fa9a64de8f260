#include "colour/management/engines/BCMBaseEngine.h"

#include "colour/management/engines/BCMLibrary.h"

void* BCMBaseEngine::Open(const void* bytes, int32_t size) const {
    BCMLibrary library;
    cmsHPROFILE handle = nullptr;
    if (bytes && size > 0) {
        handle = BCMCall().OpenProfileFromMemTHR(library.GetContext(), bytes, static_cast<uint32_t>(size));
    }
    if (!handle) throw BCMException(GetTexts().notOpened);
    return handle;
}

BCMEngineProfileRef BCMBaseEngine::OpenProfile(const void* bytes, int32_t size) const {
    return GMakeShared<BCMEngineProfile>(Open(bytes, size), bytes, size, GetEngineId());
}

BCMEngineDLProfileRef BCMBaseEngine::OpenDeviceLinkProfile(const void* bytes, int32_t size) const {
    return GMakeShared<BCMEngineDLProfile>(Open(bytes, size), bytes, size, GetEngineId());
}

void BCMBaseEngine::CheckProfile(const BCMEngineProfile& profile, const Texts& texts) const {
    if (profile.GetEngineId() != GetEngineId()) throw BCMException(texts.otherEngine);
}

// Without an intent, the last profile's own counts; one that the library doesn't know is perceptual.
BCMEngineLink::Recipe BCMBaseEngine::MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                                bool blackPointCompensation) const {
    if (bits != 8 && bits != 16) throw BCMException(GetTexts().wrongBits);
    if (intent == kBCMNoIntent) intent = last.GetRenderingIntent();

    BCMEngineLink::Recipe recipe;
    recipe.intent = intent >= kBCMPerceptual && intent <= kBCMAbsolute ? intent : kBCMPerceptual;
    recipe.bits = bits;
    recipe.blackPointCompensation = blackPointCompensation;
    return recipe;
}

BCMEngineLinkRef BCMBaseEngine::CreateMultiLink(const std::vector<BCMEngineProfileRef>& profiles, int32_t intent,
                                                int32_t bits, bool blackPointCompensation) const {
    if (profiles.empty()) throw BCMException(GetTexts().notLinked);
    for (const auto& profile : profiles) CheckProfile(*profile, GetTexts());
    BCMEngineLink::Recipe recipe = MakeRecipe(*profiles.back(), intent, bits, blackPointCompensation);
    recipe.profiles = profiles;
    for (const auto& profile : profiles) recipe.spaces.push_back(profile->GetColorSpace());
    return GMakeShared<BCMEngineLink>(std::move(recipe), GetTexts().notLinked);
}

BCMEngineLinkRef BCMBaseEngine::CreateLinkFromDeviceLink(const BCMEngineDLProfileRef& link, int32_t intent,
                                                         int32_t bits, bool blackPointCompensation) const {
    const Texts texts = GetDeviceLinkTexts(intent);
    CheckProfile(*link, texts);
    BCMEngineLink::Recipe recipe = MakeRecipe(*link, intent, bits, blackPointCompensation);
    recipe.profiles = {link};
    recipe.spaces = {link->GetInputColorSpace(), link->GetOutputColorSpace()};
    return GMakeShared<BCMEngineLink>(std::move(recipe), texts.notLinked);
}

bool BCMBaseEngine::GetPostScriptCRD(const BCMEngineProfileRef& profile, int32_t intent, Writer writer, void* context,
                                     bool blackPointCompensation) const {
    return WritePostScript(profile, true, intent, blackPointCompensation, writer, context);
}

bool BCMBaseEngine::GetPostScriptCSA(const BCMEngineProfileRef& profile, int32_t intent, Writer writer,
                                     void* context) const {
    return WritePostScript(profile, false, intent, false, writer, context);
}

bool BCMBaseEngine::WritePostScript(const BCMEngineProfileRef& profile, bool isRendering, int32_t intent,
                                    bool blackPointCompensation, Writer writer, void* context) const {
    CheckProfile(*profile, GetTexts());
    const auto create = isRendering ? BCMCall().GetPostScriptCRD : BCMCall().GetPostScriptCSA;
    const uint32_t flags = blackPointCompensation ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0;
    const auto known = static_cast<uint32_t>(intent >= kBCMPerceptual && intent <= kBCMAbsolute ? intent : 0);
    BCMLibrary library;
    const uint32_t size = create(library.GetContext(), profile->GetHandle(), known, flags, nullptr, 0);
    std::vector<char> text(size);
    if (size) create(library.GetContext(), profile->GetHandle(), known, flags, text.data(), size);
    if (!size || library.HasFailed()) return RefusePostScript();
    return writer(static_cast<int32_t>(size), text.data(), context) == static_cast<int32_t>(size);
}
