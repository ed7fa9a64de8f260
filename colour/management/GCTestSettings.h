#pragma once

#include <gtest/gtest.h>

#include "colour/management/GCColorManipulation.h"
#include "platform/files/GSpecialFolder.h"

// Starts the colour module for one test, with LittleCMS and the profiles that lie beside the programs.
class GCTestSettings {
  public:
    GCTestSettings() {
        GCInitColorManagement();
        GCGetColorManipulation()->PushSettings();
        GCGetColorManipulation()->SetEngineType(GCEngineType::LittleCMS);
    }
    ~GCTestSettings() {
        GCGetColorManipulation()->PopSettings();
        GCTermColorManagement();
    }

    // "Gray", "RGB", "CMYK", "Lab" or "XYZ".
    static GPathName GetProfilePath(const char* family) {
        const GString file = GString("Generic ") + family + " Profile.icc";
        return GSpecialFolder(kFolderResources).Combine("ICCProfiles/Generic").Combine(file);
    }
};
