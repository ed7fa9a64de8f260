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
    explicit Busy(GANativePDFTempFile& store) : _store(store), _before(std::exchange(store._isBusy, true)) {}
    ~Busy() { _store._isBusy = _before; }

  private:
    GANativePDFTempFile& _store;
    bool _before;
};

GANativePDFTempFile::GANativePDFTempFile() {
    Subscribe(kSignalLowMemory);
}

GANativePDFTempFile::~GANativePDFTempFile() = default;

void GANativePDFTempFile::OnMessage(int32_t, const GEmptyMessage&) {
    _isMemoryLow = true;
    if (_isBusy || _blocksInMemory == 0) return;
    Flush();
    GAllocator::GetGlobal().SetMemoryReleased(true);
}

uint32_t GANativePDFTempFile::TakeBlock() {
    const Busy busy(*this);
    FlushIfFull();
    if (_free.empty()) {
        _blocks.emplace_back();
        // Room for all, so that giving blocks back can't fail.
        _free.reserve(_blocks.capacity());
        _free.push_back(static_cast<uint32_t>(_blocks.size() - 1));
    }
    const uint32_t block = _free.front();
    _blocks[block] = std::make_unique<Block>();
    ++_blocksInMemory;
    std::ranges::pop_heap(_free, std::greater());
    _free.pop_back();
    return block;
}

void GANativePDFTempFile::ReleaseBlock(uint32_t block) {
    const Busy busy(*this);
    if (std::exchange(_blocks[block], nullptr)) --_blocksInMemory;
    _free.push_back(block);
    std::ranges::push_heap(_free, std::greater());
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
    if (_blocks[block]) return *_blocks[block];
    FlushIfFull();
    GBuffer bytes;
    _file->SetCachedPosition(int64_t{block} * kBlockSize);
    if (_file->ReadBytes(bytes, kBlockSize) < kBlockSize) throw GSimpleException(kErrorFileRead);
    auto loaded = std::make_unique<Block>();
    std::copy_n(bytes.GetBytes(), kBlockSize, loaded->bytes.begin());
    loaded->isChanged = false;
    _blocks[block] = std::move(loaded);
    ++_blocksInMemory;
    return *_blocks[block];
}

void GANativePDFTempFile::FlushIfFull() {
    if (_blocksInMemory >= kMostBlocksInMemory) Flush();
}

// Blocks that follow one another are written together, unless there is no memory to join them.
void GANativePDFTempFile::Flush() {
    const Busy busy(*this);
    if (!_file) OpenFile();
    const int32_t longestRun = _isMemoryLow ? kBlockSize : kLongestRun;
    GBuffer run;
    for (size_t i = 0; i < _blocks.size(); ++i) {
        if (!_blocks[i] || !_blocks[i]->isChanged) continue;
        run.AppendBytes(_blocks[i]->bytes.data(), kBlockSize);
        const bool goesOn = i + 1 < _blocks.size() && _blocks[i + 1] && _blocks[i + 1]->isChanged;
        if (goesOn && run.GetLength() < longestRun) continue;
        _file->SetCachedPosition(static_cast<int64_t>(i + 1) * kBlockSize - run.GetLength());
        _file->WriteBytes(run);
        run.SetLength(0);
    }
    // Only now: a block whose writing failed is still needed.
    for (std::unique_ptr<Block>& block : _blocks) block.reset();
    _blocksInMemory = 0;
    _isMemoryLow = false;
}

void GANativePDFTempFile::OpenFile() {
    GPathName path = GSpecialFolder(kFolderTemporary);
    path.AppendComponent("Tes_xRefUpdate_XXXXX");
    GFileSystem::CreateUniqueFile(path, path);
    auto file = std::make_unique<PUNIXFileImp>(path);
    file->OpenFile(kOpenRead | kOpenWrite);
    GFileSystem::Delete(path);
    _file = std::move(file);
}
