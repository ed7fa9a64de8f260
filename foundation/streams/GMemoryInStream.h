#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

// Reads from a buffer, its own or a borrowed one that outlives it. Clones share the bytes of a stream that owns them.
class GMemoryInStream : public GBufferedInStream {
  public:
    explicit GMemoryInStream(std::shared_ptr<const GBuffer> data) : owned_(std::move(data)), data_(*owned_) {}
    explicit GMemoryInStream(std::unique_ptr<GBuffer> data)
        : GMemoryInStream(std::shared_ptr<const GBuffer>(std::move(data))) {}
    explicit GMemoryInStream(const GBuffer& data) : data_(data) {}
    explicit GMemoryInStream(GBuffer&& data) : GMemoryInStream(std::make_shared<const GBuffer>(std::move(data))) {}

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    int64_t Skip(int64_t count) override;
    void Reset() override;
    int32_t Unread(int32_t count) override;
    void Mark() override { mark_ = position_; }
    int32_t ResetToMark() override;

    int32_t GetSize() const { return data_.GetLength(); }
    int32_t GetPosition() const { return position_; }

  private:
    std::shared_ptr<const GBuffer> owned_;
    const GBuffer& data_;
    int32_t position_ = 0;
    int32_t mark_ = -1;
};
