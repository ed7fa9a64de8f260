#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Decodes base-85 text up to "~>" or the end of the source. Characters that don't belong there throw GSimpleException
// 2452, a last group of a single character 2453.
class GASCII85Decode : public GInStream {
  public:
    explicit GASCII85Decode(GStreamSource source);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    int NextCharacter();
    int ReadGroup(uint8_t (&digits)[5]);

    GStreamSource source_;
    GBuffer block_;
    int32_t cursor_ = 0;
    GBuffer pending_;
    bool ended_ = false;
};
