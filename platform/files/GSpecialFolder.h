#pragma once

#include <cstdint>

#include "platform/files/GPathName.h"

enum GSpecialFolderID : int32_t {
    kFolderUserSupport = -8,
    kFolderSystem2 = -7,
    kFolderModule = -6,      // the file that holds this library
    kFolderExecutable = -5,  // the running program
    kFolderUserPreferences = -4,
    kFolderLocalPreferences = -3,
    kFolderTemporary = -2,
    kFolderSystem = -1,
    kFolderCMaps = 7,
    kFolderResources = 11,  // "Resources" beside the program
    kFolderFontMetrics = 21,
    kFolderLanguages = 22,
    kFolderICCProfiles = 23,
    kFolderMakerLocalPreferences = 33,
    kFolderMakerUserPreferences = 35,
    kFolderXML = 52,
    kFolderMakerUserSupport = 53,
    kFolderArtwork = 54,
};

// The place of a well-known folder, found once for each process; an empty path for an unknown id.
GPathName GSpecialFolder(int32_t id);

// Forgets all places; the foundation does so when it stops.
void GClearSpecialFolders();
