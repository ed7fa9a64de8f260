#include "model/document/GOObjectImpFactory.h"

static std::unique_ptr<GOObjectImpFactory>& GetInstalled() {
    static std::unique_ptr<GOObjectImpFactory> installed;
    return installed;
}

GOObjectImpFactory& GOObjectImpFactory::Get() {
    auto& installed = GetInstalled();
    if (!installed) installed = std::make_unique<GONativeObjectImpFactory>();
    return *installed;
}

void GOObjectImpFactory::Set(std::unique_ptr<GOObjectImpFactory> factory) {
    GetInstalled() = std::move(factory);
}
