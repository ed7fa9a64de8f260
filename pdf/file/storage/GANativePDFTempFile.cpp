#include "pdf/file/storage/GANativePDFTempFile.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "foundation/memory/GAllocator.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/system/PUNIXFileImp.h"

namespace {

constexpr int32_t kMostBlocksInMemory = 100000;
constexpr int32_t kLongestRun = 65536;

}  // namespace

class GANativePDFTempFile::Busy {
  public:
    explicit Busy(GANativePDFTempFile& store) : store_(store), before_(std::exchange(store.isBusy_, true)) {}
    ~Busy() { store_.isBusy_ = before_; }

  private:
    GANativePDFTempFile& store_;
    bool before_;
};

GANativePDFTempFile::GANativePDFTempFile() {
    Subscribe(kSignalLowMemory);
}

GANativePDFTempFile::~GANativePDFTempFile() = default;

void GANativePDFTempFile::OnMessage(int32_t, const GEmptyMessage&) {
    isMemoryLow_ = true;
    if (isBusy_ || blocksInMemory_ == 0) return;
    Flush();
    GAllocator::GetGlobal().SetMemoryReleased(true);
}

uint32_t GANativePDFTempFile::TakeBlock() {
    const Busy busy(*this);
    FlushIfFull();
    if (free_.empty()) {
        blocks_.emplace_back();
        // Room for all, so that giving blocks back can't fail.
        free_.reserve(blocks_.capacity());
        free_.push_back(static_cast<uint32_t>(blocks_.size() - 1));
    }
    const uint32_t block = free_.front();
    blocks_[block] = std::make_unique<Block>();
    ++blocksInMemory_;
    std::ranges::pop_heap(free_, std::greater());
    free_.pop_back();
    return block;
}

void GANativePDFTempFile::ReleaseBlock(uint32_t block) {
    const Busy busy(*this);
    if (std::exchange(blocks_[block], nullptr)) --blocksInMemory_;
    free_.push_back(block);
    std::ranges::push_heap(free_, std::greater());
}

void GANativePDFTempFile::WriteBlock(uint32_t block, int32_t offset, const uint8_t* bytes, int32_t count) {
    const Busy busy(*this);
    Block& loaded = Load(block);
    std::copy_n(bytes, count, loaded.bytes.begin() + offset);
    loaded.isChanged = true;
}

void GANativePDFTempFile::ReadBlock(uint32_t block, int32_t offset, int32_t count, GBuffer& out) {
    const Busy busy(*this);
    out.AppendBytes(Load(block).bytes.data() + offset, count);
}

GANativePDFTempFile::Block& GANativePDFTempFile::Load(uint32_t block) {
    if (blocks_[block]) return *blocks_[block];
    FlushIfFull();
    GBuffer bytes;
    file_->SetCachedPosition(int64_t{block} * kBlockSize);
    if (file_->ReadBytes(bytes, kBlockSize) < kBlockSize) throw GSimpleException(kErrorFileRead);
    auto loaded = std::make_unique<Block>();
    std::copy_n(bytes.GetBytes(), kBlockSize, loaded->bytes.begin());
    loaded->isChanged = false;
    blocks_[block] = std::move(loaded);
    ++blocksInMemory_;
    return *blocks_[block];
}

void GANativePDFTempFile::FlushIfFull() {
    if (blocksInMemory_ >= kMostBlocksInMemory) Flush();
}

// Blocks that follow one another are written together, unless there is no memory to join them.
void GANativePDFTempFile::Flush() {
    const Busy busy(*this);
    if (!file_) OpenFile();
    const int32_t longestRun = isMemoryLow_ ? kBlockSize : kLongestRun;
    GBuffer run;
    for (size_t i = 0; i < blocks_.size(); ++i) {
        if (!blocks_[i] || !blocks_[i]->isChanged) continue;
        run.AppendBytes(blocks_[i]->bytes.data(), kBlockSize);
        const bool goesOn = i + 1 < blocks_.size() && blocks_[i + 1] && blocks_[i + 1]->isChanged;
        if (goesOn && run.GetLength() < longestRun) continue;
        file_->SetCachedPosition(static_cast<int64_t>(i + 1) * kBlockSize - run.GetLength());
        file_->WriteBytes(run);
        run.SetLength(0);
    }
    // Only now: a block whose writing failed is still needed.
    for (std::unique_ptr<Block>& block : blocks_) block.reset();
    blocksInMemory_ = 0;
    isMemoryLow_ = false;
}

void GANativePDFTempFile::OpenFile() {
    GPathName path = GSpecialFolder(kFolderTemporary);
    path.AppendComponent("Tes_xRefUpdate_XXXXX");
    GFileSystem::CreateUniqueFile(path, path);
    auto file = std::make_unique<PUNIXFileImp>(path);
    file->OpenFile(kOpenRead | kOpenWrite);
    GFileSystem::Delete(path);
    file_ = std::move(file);
}
