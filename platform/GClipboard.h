#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

// Text to copy and paste.
class GClipboard {
  public:
    virtual ~GClipboard() = default;

    // In bytes of the system's encoding.
    virtual int32_t GetTextLength() const = 0;
    virtual GString GetText() const = 0;
    // Line ends become those of the platform.
    virtual void SetText(const GString& text) = 0;
    virtual void SetBytes(const GBuffer& bytes) = 0;

    // Null while the platform module is stopped.
    static GClipboard* GetGlobal();
    static void Install(std::unique_ptr<GClipboard> clipboard);
};

// This platform has no clipboard that a program without a window could reach, so the text stays within the process.
class PMacXClipboard : public GClipboard {
  public:
    int32_t GetTextLength() const override { return bytes_.GetLength(); }
    GString GetText() const override;
    void SetText(const GString& text) override;
    void SetBytes(const GBuffer& bytes) override;

  private:
    GBuffer utf16_;
    GBuffer bytes_;
};
