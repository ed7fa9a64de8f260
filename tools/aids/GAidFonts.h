#pragma once

#include <memory>

#include "fonts/access/finding/GFFileManager.h"
#include "model/resources/fonts/GOFontManager.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GPathName.h"

// The CMaps that texts need to be read, and fonts for those that lack them.
inline void GSetUpAidFonts() {
    auto files = std::make_unique<GFFileManager>();
    const GPathName resources = GFileSystem::GetExecutablePath().GetParent().Combine("Resources");
    files->UseCache(resources.Combine("FontInfoCache"), true);
    files->AddFolder(resources.Combine("CMaps"));
    files->AddFolder(resources.Combine("Fonts"));
    GOFontManager::Get()->PushFileManager(std::move(files), false);
}
