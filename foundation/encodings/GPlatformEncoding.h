#pragma once

#include <memory>

#include "foundation/encodings/GEncoding.h"

// An encoding that the platform converts.
class GPlatformEncoding : public GCustomEncoding {
  public:
    // As the factory gives them.
    static GPlatformEncoding* GetSystem();
    static GPlatformEncoding* GetShiftJIS();

    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override { return name_; }

  protected:
    explicit GPlatformEncoding(const char* name);

  private:
    GBuffer name_;
};

// Where the platform's encodings come from. It lends them.
class GPlatformEncodingFactory {
  public:
    virtual ~GPlatformEncodingFactory() = default;

    // The encoding of texts exchanged with the system.
    virtual GPlatformEncoding* GetSystemEncoding() = 0;
    virtual GPlatformEncoding* GetShiftJIS() = 0;

    // The platform's own while no other is set.
    static GPlatformEncodingFactory* GetGlobal();
    static void SetGlobal(std::unique_ptr<GPlatformEncodingFactory> factory);
};

// The system speaks UTF-8. Where it lacks Shift-JIS, every conversion of that fails.
class PMacPlatformEncodingFactory : public GPlatformEncodingFactory {
  public:
    GPlatformEncoding* GetSystemEncoding() override;
    GPlatformEncoding* GetShiftJIS() override;
};
