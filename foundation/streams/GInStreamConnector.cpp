#include "foundation/streams/GInStreamConnector.h"

#include <utility>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"

std::unique_ptr<GInStream> GInStreamConnector::Clone() {
    std::vector<GStreamSource> clones;
    for (GStreamSource& part : parts_) {
        auto clone = part->Clone();
        if (!clone) return nullptr;
        clones.emplace_back(std::move(clone));
    }
    auto connector = std::make_unique<GInStreamConnector>(std::move(clones));
    connector->current_ = current_;
    connector->failure_ = failure_;
    return connector;
}

int32_t GInStreamConnector::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (failure_) std::rethrow_exception(failure_);
    for (GBuffer more; out.GetLength() < max && current_ < parts_.size() && !failure_;) {
        const int32_t wanted = max - out.GetLength();
        GBuffer& piece = out.IsEmpty() ? out : more;
        try {
            if (GReadFully(*parts_[current_], piece, wanted) < wanted) ++current_;
        } catch (const GSimpleException&) {
            failure_ = std::current_exception();
            if (out.IsEmpty()) throw;
        }
        out += std::exchange(more, {});
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

void GInStreamConnector::Reset() {
    for (GStreamSource& part : parts_) part->Reset();
    current_ = 0;
    failure_ = nullptr;
}
