#include "filters/general/GRunLengthDecode.h"

#include <cstring>

namespace {
constexpr int kEndMarker = 128;
}

GRunLengthDecode::GRunLengthDecode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GRunLengthDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GRunLengthDecode>(std::move(source));
    clone->reader_ = reader_;
    clone->output_ = output_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GRunLengthDecode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this](GBuffer& bytes) { return DecodeRun(bytes); });
}

void GRunLengthDecode::Reset() {
    source_->Reset();
    reader_ = {};
    output_ = {};
    ended_ = false;
}

bool GRunLengthDecode::DecodeRun(GBuffer& out) {
    const int length = ended_ ? -1 : reader_.Next(*source_);
    if (length < 0 || length == kEndMarker) {
        ended_ = true;
        return false;
    }
    if (length > kEndMarker) {
        const int byte = reader_.Next(*source_);
        if (byte < 0) return false;
        std::memset(GExtend(out, 257 - length), byte, 257 - length);
        return true;
    }
    for (int32_t wanted = length + 1; wanted > 0;) {
        const std::string_view rest = reader_.GetRest(*source_);
        if (rest.empty()) return false;
        const int32_t count = std::min(wanted, static_cast<int32_t>(rest.size()));
        out.AppendBytes(rest.data(), count);
        reader_.Drop(count);
        wanted -= count;
    }
    return true;
}
