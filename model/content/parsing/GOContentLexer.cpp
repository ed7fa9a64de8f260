#include "model/content/parsing/GOContentLexer.h"

#include "foundation/GLimits.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/values/GAStream.h"

namespace {

constexpr int32_t kChunkSize = 65536;
constexpr uint8_t kBetweenStreams[] = {' ', 0};

}  // namespace

GOContentLexer::GOContentLexer(const GArray<GAStream>& streams)
    : position_(kBetweenStreams + 1), end_(position_), streams_(streams) {}

GOContentLexer::~GOContentLexer() = default;

bool GOContentLexer::NextBuffer() {
    for (;;) {
        if (input_ && ReadChunk()) return true;
        input_.reset();
        if (nextStream_ == streams_.GetCount()) return false;
        OpenNextStream();
        if (nextStream_ > 1) {
            position_ = kBetweenStreams;
            end_ = kBetweenStreams + 1;
            return true;
        }
    }
}

void GOContentLexer::ReadAgain(GBuffer characters) {
    chunk_ = std::move(characters);
    position_ = reinterpret_cast<const uint8_t*>(chunk_.GetCString());
    end_ = position_ + chunk_.GetLength();
}

// A stream that can't be read, or not to its end, costs only what it would have given.
bool GOContentLexer::ReadChunk() {
    try {
        if (input_->Read(chunk_, kChunkSize) <= 0) return false;
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        damage_ = std::current_exception();
        return false;
    }
    position_ = reinterpret_cast<const uint8_t*>(chunk_.GetWritableData());
    end_ = position_ + chunk_.GetLength();
    bytesOfToken_ += chunk_.GetLength();
    if (bytesOfToken_ > kMaxDataInMemory) throw GLimitException();
    return true;
}

void GOContentLexer::OpenNextStream() {
    try {
        input_ = streams_[nextStream_++].GetStream(true);
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        damage_ = std::current_exception();
    }
}
