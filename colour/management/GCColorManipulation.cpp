#include "colour/management/GCColorManipulation.h"

#include <memory>

#include "colour/management/GCException.h"
#include "colour/management/GCICCProfileCache.h"
#include "colour/management/GCPrintingConditions.h"
#include "colour/management/PCColorManipulation.h"
#include "colour/management/engines/BCMEngineManager.h"
#include "foundation/text/GString.h"
#include "platform/files/GSpecialFolder.h"

namespace {

int32_t settingsStarts = 0, moduleStarts = 0;

std::unique_ptr<GCColorManipulation>& Global() {
    static auto& settings = *new std::unique_ptr<GCColorManipulation>;
    return settings;
}

constexpr GCColorFamily kDefaultFamilies[] = {GCColorFamily::Gray, GCColorFamily::RGB, GCColorFamily::CMYK,
                                              GCColorFamily::Lab};

// The answer of the first frame, from the top, for which the question has one; the fallback when none has.
template <class Frames, class Question, class Answer>
Answer Ask(const Frames& frames, Question question, Answer fallback) {
    for (auto frame = frames.rbegin(); frame != frames.rend(); ++frame) {
        Answer answer{};
        if (question(*frame, answer)) return answer;
    }
    return fallback;
}

template <class Frames>
GCSwitch AskSwitch(const Frames& frames, GCSwitch GCColorSettingsFrame::*which, GCSwitch fallback) {
    return Ask(
        frames,
        [&](const GCColorSettingsFrame& frame, GCSwitch& answer) {
            answer = frame.*which;
            return answer != GCSwitch::Inherit;
        },
        fallback);
}

// A set entry answers, and so does one that says "none".
bool AnswerWithEntry(const GCColorSettingsFrame::ProfileEntry* entry, GSharedObject<GCICCProfile>& answer) {
    if (!entry || entry->state == GCProfileState::Inherit) return false;
    if (entry->state == GCProfileState::Set) answer = entry->profile;
    return true;
}

void GCRegisterMessageTables() {
    GCRegisterPrintingConditions();
    GCRegisterMessages();
}

void GCLoadXYZProfile() {
    const GPathName path = GSpecialFolder(kFolderICCProfiles).Combine("Tessary XYZ Profile.icc");
    if (const auto xyz = GCICCProfileCache::Get()->FindProfileFromPath(path)) {
        GCGetColorManipulation()->SetXYZProfile(xyz);
    }
}

}  // namespace

GCConversionKey::Side::Side(GCColorFamily newFamily, const Profile& newProfile) {
    if (newFamily < GCColorFamily::Gray || newFamily > GCColorFamily::CMYK) return;
    family = newFamily;
    profile = newProfile;
}

GString GCConversionKey::Side::GetDescription() const {
    GString text;
    if (profile) profile->GetDescription(text);
    return text;
}

bool GCConversionKey::operator==(const GCConversionKey& other) const {
    return source_.family == other.source_.family && destination_.family == other.destination_.family &&
           source_.GetDescription() == other.source_.GetDescription() &&
           destination_.GetDescription() == other.destination_.GetDescription();
}

uint32_t GCConversionKey::Hash() const {
    const auto names = static_cast<uint32_t>(source_.GetDescription().Hash() ^ destination_.GetDescription().Hash());
    return names + static_cast<uint32_t>(destination_.family) + 16 * static_cast<uint32_t>(source_.family);
}

GCColorSettingsFrame::ProfileEntry* GCColorSettingsFrame::FindProfile(GCColorFamily family, bool source) {
    for (int i = 0; i < 4; ++i) {
        if (kDefaultFamilies[i] == family) return &profiles_[i][source];
    }
    return nullptr;
}

void GCColorManipulation::PushSettings() {
    others_.emplace_back();
    images_.emplace_back();
}

void GCColorManipulation::PopSettings() {
    if (!others_.empty()) others_.pop_back();
    if (!images_.empty()) images_.pop_back();
    if (!images_.empty()) SelectConverterFactory(GetEngineType());
}

void GCColorManipulation::SetEngineType(GCEngineType engine) {
    if (engine != GCEngineType::NotSet) SelectConverterFactory(engine);
    others_.back().engine = engine;
}

void GCColorManipulation::SetBlackPointCompensation(bool on) {
    others_.back().blackPointCompensation = on;
}

void GCColorManipulation::SetRenderingIntent(int32_t intent, bool otherObjects) {
    GetFrames(otherObjects).back().intent = intent;
}

void GCColorManipulation::SetDefaultProfilePath(GCColorFamily family, const GPathName& path, bool source,
                                                bool otherObjects) {
    auto* entry = GetFrames(otherObjects).back().FindProfile(family, source);
    if (entry) entry->profile = GCICCProfileCache::Get()->GetProfileFromPath(path);
}

void GCColorManipulation::SetDefaultProfileState(GCColorFamily family, bool source, GCProfileState state,
                                                 bool otherObjects) {
    auto* entry = GetFrames(otherObjects).back().FindProfile(family, source);
    if (entry) entry->state = state;
}

void GCColorManipulation::SetDeviceLink(const GCConversionKey& key, GCProfileState state, const Profile& link,
                                        bool otherObjects) {
    GetFrames(otherObjects).back().deviceLinks[key] = {state, link};
}

GCEngineType GCColorManipulation::GetEngineType() const {
    return Ask(
        others_,
        [](const auto& frame, GCEngineType& engine) {
            engine = frame.engine;
            return engine != GCEngineType::NotSet;
        },
        GCEngineType::NotSet);
}

bool GCColorManipulation::IsEnabled(bool otherObjects) const {
    return AskSwitch(GetFrames(otherObjects), &GCColorSettingsFrame::enabled, GCSwitch::On) == GCSwitch::On &&
           GetEngineType() > GCEngineType::None;
}

int32_t GCColorManipulation::GetRenderingIntent(bool otherObjects) const {
    return Ask(
        GetFrames(otherObjects),
        [](const auto& frame, int32_t& intent) {
            intent = frame.intent;
            return intent != GCColorSettingsFrame::kNoIntent;
        },
        0);
}

GCSwitch GCColorManipulation::GetOverrideSource(bool otherObjects) const {
    return AskSwitch(GetFrames(otherObjects), &GCColorSettingsFrame::overrideSource, GCSwitch::Off);
}

GCSwitch GCColorManipulation::GetOverrideTarget(bool otherObjects) const {
    return AskSwitch(GetFrames(otherObjects), &GCColorSettingsFrame::overrideTarget, GCSwitch::Off);
}

// Only the engines that can compensate have a say.
bool GCColorManipulation::GetBlackPointCompensation() const {
    return Ask(
        others_,
        [](const auto& frame, bool& on) {
            const bool off = frame.enabled == GCSwitch::Off;
            on = !off && frame.blackPointCompensation;
            return off || frame.engine == GCEngineType::LittleCMS || frame.engine == GCEngineType::AdobeCMM;
        },
        false);
}

GCColorManipulation::Profile GCColorManipulation::GetDefaultProfile(GCColorFamily family, bool source,
                                                                    bool otherObjects) const {
    if (family == GCColorFamily::CalGray || family == GCColorFamily::CalRGB) return GetXYZProfile();
    return Ask(
        GetFrames(otherObjects),
        [&](const GCColorSettingsFrame& frame, Profile& profile) {
            if (frame.enabled == GCSwitch::Off) return true;
            return AnswerWithEntry(const_cast<GCColorSettingsFrame&>(frame).FindProfile(family, source), profile);
        },
        Profile());
}

GCColorManipulation::Profile GCColorManipulation::FindDeviceLink(const GCConversionKey& key, bool otherObjects) const {
    return Ask(
        GetFrames(otherObjects),
        [&](const GCColorSettingsFrame& frame, Profile& link) {
            return frame.enabled == GCSwitch::Off || AnswerWithEntry(frame.deviceLinks.Find(key), link);
        },
        Profile());
}

const GCColorManipulation::Profile& GCColorManipulation::GetXYZProfile() const {
    if (!xyz_ || xyz_->GetColorFamily() != GCColorFamily::XYZ) throw GCSimpleException(kGCNoXYZProfile);
    return xyz_;
}

void GCColorManipulation::LoadDefaultSettings() {
    PushSettings();
    const GPathName paths[] = {GCDefaultGrayProfilePath(), GCDefaultRGBProfilePath(), GCDefaultCMYKProfilePath(),
                               GCDefaultLabProfilePath()};
    GCColorSettingsFrame frame;
    frame.enabled = GCSwitch::On;
    frame.intent = 0;
    frame.overrideSource = frame.overrideTarget = GCSwitch::Off;
    for (int i = 0; i < 4; ++i) {
        const Profile profile = GCICCProfileCache::Get()->FindProfileFromPath(paths[i]);
        if (!profile) continue;
        for (const bool source : {false, true}) {
            *frame.FindProfile(kDefaultFamilies[i], source) = {GCProfileState::Set, profile};
        }
    }
    images_.back() = others_.back() = frame;
    SetEngineType(GCEngineType::ColorSync);
}

GCColorManipulation* GCGetColorManipulation() {
    return Global().get();
}

void GCSetColorManipulation(std::unique_ptr<GCColorManipulation> settings) {
    Global() = std::move(settings);
}

bool GCInitColorManipulation() {
    if (settingsStarts == 0) GCSetColorManipulation(std::make_unique<PCColorManipulation>());
    ++settingsStarts;
    return true;
}

void GCTermColorManipulation() {
    if (settingsStarts > 0 && --settingsStarts == 0) GCSetColorManipulation(nullptr);
}

bool GCInitColorManagement() {
    if (!BCMInitEngines() || !GCInitColorManipulation()) return false;
    if (moduleStarts++ > 0) return true;
    GCRegisterMessageTables();
    GCLoadXYZProfile();
    return true;
}

void GCTermColorManagement() {
    if (moduleStarts > 0 && --moduleStarts == 0) GCICCProfileCache::Destroy();
    GCTermColorManipulation();
    BCMTermEngines();
}
