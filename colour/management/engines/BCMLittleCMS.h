#pragma once

#include "colour/management/engines/BCMBaseEngine.h"

// The portable engine.
class BCMLittleCMS : public BCMBaseEngine {
  public:
    BCMEngineId GetEngineId() const override { return BCMEngineId::LittleCMS; }

  protected:
    const Texts& GetTexts() const override;
    bool RefusePostScript() const override { throw BCMException("Error Creating Postscript"); }
};
