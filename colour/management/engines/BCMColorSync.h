#pragma once

#include "colour/management/engines/BCMBaseEngine.h"

// The engine of the Mac, as far as there is one elsewhere. It compensates black points only when it stands in for the
// Adobe CMM.
class BCMColorSync : public BCMBaseEngine {
  public:
    BCMEngineId GetEngineId() const override { return BCMEngineId::ColorSync; }
    void SetUseAdobeCMM(bool use) override { useAdobeCMM_ = use; }

  protected:
    const Texts& GetTexts() const override;
    Texts GetDeviceLinkTexts(int32_t intent) const override;
    BCMEngineLink::Recipe MakeRecipe(const BCMEngineProfile& last, int32_t intent, int32_t bits,
                                     bool blackPointCompensation) const override;
    bool RefusePostScript() const override { return false; }

  private:
    bool useAdobeCMM_ = false;
};
