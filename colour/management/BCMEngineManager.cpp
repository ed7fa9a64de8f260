#include "colour/management/BCMEngineManager.h"

#include <memory>

namespace {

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
