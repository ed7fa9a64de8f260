#include "foundation/GPreferences.h"

#include <exception>
#include <vector>

namespace {

struct Providers {
    std::vector<std::unique_ptr<GPreferenceProvider>> ordinary;
    std::unique_ptr<GPreferenceProvider> shared;
};

Providers& GetProviders() {
    static auto* providers = new Providers;
    return *providers;
}

GString GetOrdinaryValue(const GBuffer& section, const GBuffer& key) {
    for (const auto& provider : GetProviders().ordinary) {
        if (provider->HasValue(section, key)) return provider->GetValue(section, key);
    }
    return GString();
}

}  // namespace

void GPreferences::AddProvider(std::unique_ptr<GPreferenceProvider> provider) {
    GetProviders().ordinary.push_back(std::move(provider));
}

void GPreferences::SetSharedProvider(std::unique_ptr<GPreferenceProvider> provider) {
    GetProviders().shared = std::move(provider);
}

void GPreferences::Terminate() {
    Providers providers = std::exchange(GetProviders(), Providers());
    for (const auto& provider : providers.ordinary) provider->Save();
    if (providers.shared) providers.shared->Save();
}

bool GPreferences::HasValue(const GBuffer& section, const GBuffer& key) {
    const Providers& providers = GetProviders();
    for (const auto& provider : providers.ordinary) {
        if (provider->HasValue(section, key)) return true;
    }
    return providers.shared && providers.shared->HasValue(section, key);
}

GString GPreferences::GetValue(const GBuffer& section, const GBuffer& key) {
    if (!IsShared(section)) return GetOrdinaryValue(section, key);
    const auto& shared = GetProviders().shared;
    return shared ? shared->GetValue(section, key) : GString();
}

bool GPreferences::IsShared(const GBuffer& section) {
    return section != "PrefSharing" && GAIsTrue(GetOrdinaryValue("PrefSharing", section));
}
