#pragma once

#include "foundation/encodings/GEncoding.h"

// An encoding that the platform converts.
class GPlatformEncoding : public GCustomEncoding {
  public:
    // The encoding of texts exchanged with the system: UTF-8.
    static GPlatformEncoding* GetSystem();
    // Where the platform lacks it, every conversion fails.
    static GPlatformEncoding* GetShiftJIS();

    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override { return name_; }

  protected:
    explicit GPlatformEncoding(const char* name);

  private:
    GBuffer name_;
};
