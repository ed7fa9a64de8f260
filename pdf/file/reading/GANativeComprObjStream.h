#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Shows the objects of an object stream, which follow one another, as one array: "[ " and " ]" around the source.
class GANativeComprObjStream : public GInStream {
  public:
    explicit GANativeComprObjStream(GStreamSource source) : source_(std::move(source)) {}

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    GStreamSource source_;
    // To be delivered before anything else of the source.
    GBuffer pending_ = "[ ";
    bool ended_ = false;
};
