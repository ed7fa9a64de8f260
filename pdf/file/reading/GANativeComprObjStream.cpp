#include "pdf/file/reading/GANativeComprObjStream.h"

std::unique_ptr<GInStream> GANativeComprObjStream::Clone() {
    std::unique_ptr<GInStream> source = _source->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GANativeComprObjStream>(std::move(source));
    clone->_pending = _pending;
    clone->_ended = _ended;
    return clone;
}

int32_t GANativeComprObjStream::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (max <= 0) return -1;
    out.Swap(_pending);
    if (out.GetLength() < max && !_ended) {
        GBuffer more;
        if (_source->Read(more, max - out.GetLength()) > 0) out += more;
        _ended = out.GetLength() < max;
        if (_ended) out += " ]";
    }
    if (out.GetLength() > max) {
        _pending = out.Substring(max);
        out.SetLength(max);
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

void GANativeComprObjStream::Reset() {
    _source->Reset();
    _pending = "[ ";
    _ended = false;
}
