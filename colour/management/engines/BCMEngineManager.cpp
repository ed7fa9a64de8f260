#include "colour/management/engines/BCMEngineManager.h"

#include <memory>

namespace {

int32_t starts = 0;

std::unique_ptr<BCMEngineManager>& Global() {
    static auto& manager = *new std::unique_ptr<BCMEngineManager>;
    return manager;
}

}  // namespace

BCMEngineManager* BCMEngineManager::Get() {
    if (!Global()) Global() = std::make_unique<BCMEngineManager>();
    return Global().get();
}

void BCMEngineManager::Destroy() {
    Global().reset();
}

void BCMEngineManager::SelectEngine(int32_t selector) {
    if (selector == kLittleCMS) {
        current_ = &littleCMS_;
        return;
    }
    colorSync_.SetUseAdobeCMM(selector == kAdobeCMM);
    current_ = &colorSync_;
}

BCMEngineProfileRef BCMEngineManager::OpenProfile(const GBuffer& data) const {
    return current_->OpenProfile(data.GetData(), data.GetLength());
}

BCMEngineDLProfileRef BCMEngineManager::OpenDeviceLinkProfile(const GBuffer& data) const {
    return current_->OpenDeviceLinkProfile(data.GetData(), data.GetLength());
}

bool BCMInitEngines() {
    ++starts;
    return true;
}

void BCMTermEngines() {
    if (starts > 0 && --starts == 0) BCMEngineManager::Destroy();
}
