#pragma once

#include <memory>
#include <utility>

#include "foundation/GInStream.h"

// The stream that another stream reads from. A std::unique_ptr handed in is owned and dies with this object; a plain
// reference is borrowed and must outlive it. Every filter takes one of these, so that one constructor serves both:
//     GFlateDecode owning(std::make_unique<GMemoryInStream>(...));
//     GFlateDecode borrowing(stream);
class GStreamSource {
  public:
    template <class Stream>
    GStreamSource(std::unique_ptr<Stream> owned) : _owned(std::move(owned)), _stream(_owned.get()) {}
    GStreamSource(GInStream& borrowed) : _stream(&borrowed) {}

    GStreamSource(GStreamSource&&) = default;
    GStreamSource& operator=(GStreamSource&&) = default;

    GInStream* operator->() const { return _stream; }
    GInStream& operator*() const { return *_stream; }
    explicit operator bool() const { return _stream != nullptr; }

  private:
    std::unique_ptr<GInStream> _owned;
    GInStream* _stream;
};
