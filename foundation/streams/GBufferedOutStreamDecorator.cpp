#include "foundation/streams/GBufferedOutStreamDecorator.h"

GBufferedOutStreamDecorator::GBufferedOutStreamDecorator(std::unique_ptr<GOutStream> target, int32_t bufferSize)
    : GBufferedOutStreamDecorator(*target, bufferSize) {
    owned_ = std::move(target);
}

GBufferedOutStreamDecorator::GBufferedOutStreamDecorator(GOutStream& target, int32_t bufferSize)
    : target_(target), bufferSize_(bufferSize) {
    held_.Reserve(bufferSize);
}

GBufferedOutStreamDecorator::~GBufferedOutStreamDecorator() {
    try {
        Flush();
    } catch (...) {
        // Who wants to know calls Flush.
    }
}

int32_t GBufferedOutStreamDecorator::Write(const GBuffer& bytes) {
    bool fits = int64_t{held_.GetLength()} + bytes.GetLength() < bufferSize_;
    if (!fits && held_.IsEmpty()) {
        target_.Write(bytes);
    } else {
        held_ += bytes;
        if (!fits) WriteHeld();
    }
    return bytes.GetLength();
}

void GBufferedOutStreamDecorator::WriteHeld() {
    if (held_.IsEmpty()) return;
    // Bytes whose writing failed are gone: writing them again might write some of them twice.
    GBuffer bytes;
    bytes.Swap(held_);
    target_.Write(bytes);
    bytes.SetLength(0);
    held_.Swap(bytes);
}

void GBufferedOutStreamDecorator::Flush() {
    WriteHeld();
    target_.Flush();
}
