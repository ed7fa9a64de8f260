#include "filters/general/GRunLengthEncode.h"

namespace {

constexpr uint8_t kEndMarker = 128;
constexpr int32_t kLongestRun = 128;

void WriteLiteral(const uint8_t* bytes, int32_t count, GBuffer& out) {
    if (count == 0) return;
    out.AppendByte(static_cast<uint8_t>(count - 1));
    out.AppendBytes(bytes, count);
}

}  // namespace

GRunLengthEncode::GRunLengthEncode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GRunLengthEncode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GRunLengthEncode>(std::move(source));
    clone->reader_ = reader_;
    clone->output_ = output_;
    clone->finished_ = finished_;
    return clone;
}

int32_t GRunLengthEncode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this](GBuffer& bytes) { return EncodeRun(bytes); });
}

void GRunLengthEncode::Reset() {
    source_->Reset();
    reader_ = {};
    output_ = {};
    finished_ = false;
}

bool GRunLengthEncode::EncodeRun(GBuffer& out) {
    if (finished_) return false;
    uint8_t literal[kLongestRun];
    int32_t count = 0;
    while (count < kLongestRun) {
        const int byte = reader_.Next(*source_);
        if (byte < 0) {
            WriteLiteral(literal, count, out);
            out.AppendByte(kEndMarker);
            finished_ = true;
            return true;
        }
        const uint8_t next = static_cast<uint8_t>(byte);
        if (count == 1 && literal[0] == next) {
            EncodeRepeat(next, 2, out);
            return true;
        }
        if (count > 2 && literal[count - 1] == next && literal[count - 2] == next) {
            WriteLiteral(literal, count - 2, out);
            EncodeRepeat(next, 3, out);
            return true;
        }
        literal[count++] = next;
    }
    WriteLiteral(literal, count, out);
    return true;
}

void GRunLengthEncode::EncodeRepeat(uint8_t byte, int32_t count, GBuffer& out) {
    while (count < kLongestRun) {
        const int next = reader_.Next(*source_);
        if (next != byte) {
            if (next >= 0) reader_.StepBack();
            break;
        }
        count++;
    }
    out.AppendByte(static_cast<uint8_t>(257 - count));
    out.AppendByte(byte);
}
