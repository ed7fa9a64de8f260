#include "foundation/streams/GInStreamConnector.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

std::unique_ptr<GInStream> GInStreamConnector::Clone() {
    std::vector<GStreamSource> clones;
    for (GStreamSource& part : parts_) {
        auto clone = part->Clone();
        if (!clone) return nullptr;
        clones.emplace_back(std::move(clone));
    }
    auto connector = std::make_unique<GInStreamConnector>(std::move(clones));
    connector->current_ = current_;
    return connector;
}

int32_t GInStreamConnector::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    GBuffer piece;
    while (out.GetLength() < max && current_ < parts_.size()) {
        int32_t wanted = max - out.GetLength();
        bool isFirst = out.IsEmpty();
        int32_t read = parts_[current_]->Read(isFirst ? out : piece, wanted);
        if (read > 0 && !isFirst) out += piece;
        if (read >= wanted) break;
        // It gave less than it was asked for, so it has ended.
        if (current_ + 1 == parts_.size()) break;
        ++current_;
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

void GInStreamConnector::Reset() {
    for (GStreamSource& part : parts_) part->Reset();
    current_ = 0;
}
