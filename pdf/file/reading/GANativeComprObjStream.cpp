#include "pdf/file/reading/GANativeComprObjStream.h"

std::unique_ptr<GInStream> GANativeComprObjStream::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GANativeComprObjStream>(std::move(source));
    clone->pending_ = pending_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GANativeComprObjStream::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (max <= 0) return -1;
    out.Swap(pending_);
    if (out.GetLength() < max && !ended_) {
        GBuffer more;
        if (source_->Read(more, max - out.GetLength()) > 0) out += more;
        ended_ = out.GetLength() < max;
        if (ended_) out += " ]";
    }
    if (out.GetLength() > max) {
        pending_ = out.Substring(max);
        out.SetLength(max);
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

void GANativeComprObjStream::Reset() {
    source_->Reset();
    pending_ = "[ ";
    ended_ = false;
}
