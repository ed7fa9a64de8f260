#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

// Text to copy and paste. This platform has no clipboard that a program without a window could reach, so the text stays
// within the process.
class GClipboard {
  public:
    // In bytes of the system's encoding.
    int32_t GetTextLength() const { return bytes_.GetLength(); }
    GString GetText() const;
    // Line ends become those of the platform.
    void SetText(const GString& text);
    void SetBytes(const GBuffer& bytes);

    // Null while the platform module is stopped.
    static GClipboard* GetGlobal();
    static void Install(std::unique_ptr<GClipboard> clipboard);

  private:
    GBuffer utf16_;
    GBuffer bytes_;
};
