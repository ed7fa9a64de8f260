#include "model/resources/fonts/GOFontManager.h"

#include "fonts/access/finding/GFFileManager.h"
#include "fonts/access/finding/GFParsedStreamManagerFiles.h"

static std::unique_ptr<GOFontManager>& GetInstalled() {
    static std::unique_ptr<GOFontManager> installed;
    return installed;
}

GOFontManager* GOFontManager::Get() {
    return GetInstalled().get();
}

void GOFontManager::Initialize() {
    if (!Get()) GetInstalled() = std::make_unique<GOFontManager>();
    ++Get()->starts_;
}

void GOFontManager::Terminate() {
    if (Get() && --Get()->starts_ == 0) GetInstalled().reset();
}

GOFontManager::GOFontManager() = default;

GOFontManager::~GOFontManager() {
    while (!levels_.empty()) PopFileManager();
}

GFParsedStreamManager& GOFontManager::GetParsedStreamManager() {
    if (levels_.empty()) return nothing_;
    const Level& top = levels_.back();
    return top.combined ? *top.combined : *top.files;
}

void GOFontManager::PushFileManager(std::unique_ptr<GFFileManager> files, bool standAlone) {
    Level level{std::make_unique<GFParsedStreamManagerFiles>(std::move(files)), nullptr};
    if (!standAlone && !levels_.empty()) {
        level.combined = std::make_unique<GFParsedStreamManagerCombined>(*level.files, GetParsedStreamManager());
    }
    levels_.push_back(std::move(level));
}

void GOFontManager::PopFileManager() {
    if (!levels_.empty()) levels_.pop_back();
}
