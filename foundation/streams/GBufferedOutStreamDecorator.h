#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"

// Collects small writes and passes them on in large ones. Call Flush at the end: the destructor tries to pass on what
// is left, but can't tell anybody when that fails.
class GBufferedOutStreamDecorator : public GOutStream {
  public:
    GBufferedOutStreamDecorator(std::unique_ptr<GOutStream> target, int32_t bufferSize);
    GBufferedOutStreamDecorator(GOutStream& target, int32_t bufferSize);
    ~GBufferedOutStreamDecorator() override;

    int32_t Write(const GBuffer& bytes) override;
    void Flush() override;

  private:
    void WriteHeld();

    std::unique_ptr<GOutStream> owned_;
    GOutStream& target_;
    int32_t bufferSize_;
    GBuffer held_;
};
