#pragma once

#include <memory>
#include <utility>

#include "foundation/streams/GInStream.h"

// The stream that another stream reads from. A std::unique_ptr handed in is owned and dies with this object; a plain
// reference is borrowed and must outlive it. Every filter takes one of these, so that one constructor serves both:
//     GFlateDecode owning(std::make_unique<GMemoryInStream>(...));
//     GFlateDecode borrowing(stream);
class GStreamSource {
  public:
    template <class Stream>
    GStreamSource(std::unique_ptr<Stream> owned) : owned_(std::move(owned)), stream_(owned_.get()) {}
    GStreamSource(GInStream& borrowed) : stream_(&borrowed) {}

    GStreamSource(GStreamSource&&) = default;
    GStreamSource& operator=(GStreamSource&&) = default;

    GInStream* operator->() const { return stream_; }
    GInStream& operator*() const { return *stream_; }
    explicit operator bool() const { return stream_ != nullptr; }

  private:
    std::unique_ptr<GInStream> owned_;
    GInStream* stream_;
};
