#pragma once

#include "colour/management/GCColorManipulation.h"

// The settings as this platform can serve them: both colour engines are offered, and the operating system installs no
// profiles of its own.
class PCColorManipulation : public GCColorManipulation {
  public:
    PCColorManipulation() { LoadDefaultSettings(); }
    // No converter outlives the settings.
    ~PCColorManipulation() override { GCSetConverterFactory(nullptr); }

    void GetEngineTypes(GArray<GCEngineType>& out) const override;
    void GetInstalledProfiles(GCColorFamily, GArray<Profile>& out) const override { out.RemoveAll(); }
    void GetInstalledDeviceLinks(GCColorFamily, GArray<Profile>& out) const override { out.RemoveAll(); }
    void SelectConverterFactory(GCEngineType engine) override;
};
