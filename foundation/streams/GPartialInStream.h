#pragma once

#include <memory>

#include "foundation/streams/GInStream.h"

// A window of another stream: length bytes from offset on, or everything from there when the length is -1.
class GPartialInStream : public GInStream {
  public:
    // Takes the source over and moves it to the window.
    GPartialInStream(std::unique_ptr<GInStream> source, int64_t offset, int64_t length);
    // Reads from a clone, so that the source isn't moved.
    GPartialInStream(GInStream& source, int64_t offset, int64_t length);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    int64_t Skip(int64_t count) override;
    void Reset() override;

    void SetLength(int64_t length) { length_ = length; }

  private:
    int64_t GetRemaining(int64_t wanted) const;

    std::unique_ptr<GInStream> source_;
    int64_t offset_;
    int64_t position_;  // in the source
    int64_t length_;
};
