#pragma once

#include <memory>

#include "fonts/access/finding/GFFileManager.h"
#include "model/resources/fonts/GOFontManager.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GPathName.h"

// The CMaps that texts need to be read, and fonts for those that lack them.
inline void GSetUpAidFonts() {
    auto files = std::make_unique<GFFileManager>();
    GPathName folder = GFileSystem::GetExecutablePath().GetParent().Combine("Resources/CMaps");
    files->AddFolder(folder);
    folder.SetBaseName("Fonts");
    files->AddFolder(folder);
    GOFontManager::Get()->PushFileManager(std::move(files), false);
}
