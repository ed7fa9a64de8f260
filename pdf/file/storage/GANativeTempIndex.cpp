#include "pdf/file/storage/GANativeTempIndex.h"

#include <algorithm>
#include <utility>

#include "foundation/memory/GBuffer.h"

namespace {

constexpr int32_t kBlockSize = GANativePDFTempFile::kBlockSize;

// Calls visit(index of block, offset in it, count) for each piece of a range of bytes.
template <class Visit>
void ForEachPiece(int64_t position, int64_t count, Visit visit) {
    while (count > 0) {
        const auto offset = static_cast<int32_t>(position % kBlockSize);
        const auto piece = static_cast<int32_t>(std::min<int64_t>(kBlockSize - offset, count));
        visit(static_cast<size_t>(position / kBlockSize), offset, piece);
        position += piece;
        count -= piece;
    }
}

}  // namespace

GANativeTempText::~GANativeTempText() {
    for (const uint32_t block : blocks_) store_->ReleaseBlock(block);
}

void GANativeTempText::Append(const GBuffer& bytes) {
    const uint8_t* from = bytes.GetBytes();
    ForEachPiece(length_, bytes.GetLength(), [&](size_t index, int32_t offset, int32_t count) {
        if (index == blocks_.size()) blocks_.push_back(store_->TakeBlock());
        store_->WriteBlock(blocks_[index], offset, from, count);
        from += count;
        length_ += count;
    });
}

void GANativeTempText::Read(int64_t position, GBuffer& out, int32_t max) const {
    out.SetLength(0);
    ForEachPiece(
        position, std::min<int64_t>(max, length_ - position),
        [&](size_t index, int32_t offset, int32_t count) { store_->ReadBlock(blocks_[index], offset, count, out); });
}

int32_t GANativeTempText::Overwrite(int64_t position, const GBuffer& bytes) {
    const uint8_t* from = bytes.GetBytes();
    ForEachPiece(position, std::min<int64_t>(bytes.GetLength(), length_ - position),
                 [&](size_t index, int32_t offset, int32_t count) {
                     store_->WriteBlock(blocks_[index], offset, from, count);
                     from += count;
                 });
    return static_cast<int32_t>(from - bytes.GetBytes());
}

std::shared_ptr<GANativeTempText> GANativeTempIndex::Find(const GAObjectID& id) const {
    const std::shared_ptr<GANativeTempText>* const text = texts_.Find(id);
    return text ? *text : nullptr;
}

std::shared_ptr<GANativeTempText> GANativeTempIndex::NewText() {
    if (!store_) store_ = std::make_shared<GANativePDFTempFile>();
    return std::make_shared<GANativeTempText>(store_);
}

int32_t GANativeTempInStream::Read(GBuffer& out, int32_t max) {
    text_->Read(position_, out, max);
    position_ += out.GetLength();
    return out.IsEmpty() ? -1 : out.GetLength();
}

int64_t GANativeTempInStream::Skip(int64_t count) {
    const int64_t skipped = std::clamp<int64_t>(count, 0, text_->GetLength() - position_);
    position_ += skipped;
    return skipped;
}

GANativeTempOutStream::~GANativeTempOutStream() {
    if (isComplete_) index_->Put(id_, text_);
}

int32_t GANativeTempOutStream::Write(const GBuffer& bytes) {
    const bool wasComplete = std::exchange(isComplete_, false);
    text_->Append(bytes);
    isComplete_ = wasComplete;
    return bytes.GetLength();
}

int32_t GANativeTempPatchStream::Write(const GBuffer& bytes) {
    const int32_t written = text_->Overwrite(position_, bytes);
    position_ += written;
    return written;
}
