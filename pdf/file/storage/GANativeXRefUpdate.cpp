#include "pdf/file/storage/GANativeXRefUpdate.h"

#include "foundation/memory/GBuffer.h"
#include "pdf/file/storage/GANativeTempIndex.h"

namespace {

// Where the words stand in a text for the first time, -1 for nowhere.
int64_t FindInText(const GANativeTempText& text, const GBuffer& words) {
    constexpr int32_t kBlock = 4096;
    GBuffer block;
    // Blocks overlap by what the words may have in both.
    for (int64_t position = 0; position < text.GetLength(); position += kBlock) {
        text.Read(position, block, kBlock + words.GetLength() - 1);
        const int32_t found = block.Find(words);
        if (found >= 0) return position + found;
    }
    return -1;
}

}  // namespace

GANativeXRefUpdate::GANativeXRefUpdate(std::unique_ptr<GAXRefOriginal> original)
    : original_(std::move(original)),
      highest_(original_->GetMaxObjectNumber()),
      texts_(std::make_shared<GANativeTempIndex>()) {}

GANativeXRefUpdate::~GANativeXRefUpdate() = default;

uint16_t GANativeXRefUpdate::GetGeneration(uint32_t number) const {
    return original_->GetGeneration(number);
}

int64_t GANativeXRefUpdate::GetByteOffset(const GAObjectID& id) const {
    return new_.Contains(id) ? 0 : original_->GetByteOffset(id);
}

GAObjectID GANativeXRefUpdate::GetFirstObject() const {
    return original_->GetFirstObject();
}

uint32_t GANativeXRefUpdate::GetMaxObjectNumber() const {
    return highest_;
}

uint32_t GANativeXRefUpdate::GetOriginalMaxObjectNumber() const {
    return original_->GetMaxObjectNumber();
}

bool GANativeXRefUpdate::IsInUse(const GAObjectID& id) const {
    return !freed_.Contains(id) && (IsRewritten(id) || original_->IsInUse(id));
}

bool GANativeXRefUpdate::IsListedInUse(const GAObjectID& id) const {
    return original_->IsListedInUse(id);
}

bool GANativeXRefUpdate::IsChanged(const GAObjectID& id) const {
    return changed_.Contains(id);
}

bool GANativeXRefUpdate::IsCompressed(const GAObjectID& id) const {
    return !IsRewritten(id) && original_->IsCompressed(id);
}

bool GANativeXRefUpdate::IsInXRefStream(const GAObjectID& id) const {
    return !IsRewritten(id) && original_->IsInXRefStream(id);
}

GAObjectID GANativeXRefUpdate::GetObjectStreamOf(const GAObjectID& id) const {
    return original_->GetObjectStreamOf(id);
}

std::unique_ptr<GInStream> GANativeXRefUpdate::OpenObjectStream(const GAObjectID& id, bool& fromFile) {
    fromFile = false;
    if (freed_.Contains(id)) return nullptr;
    if (!IsRewritten(id)) return original_->OpenObjectStream(id, fromFile);
    std::shared_ptr<GANativeTempText> text = texts_->Find(id);
    return text ? std::make_unique<GANativeTempInStream>(std::move(text)) : nullptr;
}

std::unique_ptr<GInStream> GANativeXRefUpdate::OpenTrailerStream() {
    return original_->OpenTrailerStream();
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenObjectOutStream(const GAObjectID& id) {
    if (id.GetNumber() <= original_->GetMaxObjectNumber()) changed_.Put(id, true);
    return std::make_unique<GANativeTempOutStream>(texts_, id);
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenPatchStream(const GAObjectID& id, const GBuffer& key) {
    std::shared_ptr<GANativeTempText> text = freed_.Contains(id) ? nullptr : texts_->Find(id);
    const int64_t found = text ? FindInText(*text, GBuffer("/") + key) : -1;
    return found < 0 ? nullptr : std::make_unique<GANativeTempPatchStream>(std::move(text), found + 1);
}

GAObjectID GANativeXRefUpdate::ReserveObjectNumber() {
    GAObjectID id = original_->ReserveObjectNumber();
    if (id.GetNumber() == 0 && !freed_.IsEmpty()) {
        const auto freed = *freed_.begin();
        freed_.Remove(freed.key);
        id = {freed.key.GetNumber(), static_cast<uint16_t>(freed.key.generation + (freed.value ? 1 : 0))};
    } else if (id.GetNumber() == 0) {
        id = {++highest_, 0};
    }
    id.word = id.GetNumber() | GAObjectID::kChanged | GAObjectID::kNew;
    new_.Put(id, true);
    return id;
}

bool GANativeXRefUpdate::ReleaseObjectNumber(const GAObjectID& id) {
    if (!original_->ReleaseObjectNumber(id)) freed_.Put(id, original_->IsInUse(id));
    changed_.Remove(id);
    new_.Remove(id);
    texts_->Remove(id);
    while (highest_ > 0 && freed_.Remove({highest_, 0})) --highest_;
    return true;
}

void GANativeXRefUpdate::GetFreeObjects(GArray<GAObjectID>& out) const {
    original_->GetFreeObjects(out);
    for (const auto& [id, wasInUse] : freed_) out.Append(id);
}

void GANativeXRefUpdate::GetObjectStreams(GArray<GAObjectID>& out) const {
    original_->GetObjectStreams(out);
}

void GANativeXRefUpdate::GetXRefStreams(GArray<GAObjectID>& out) const {
    original_->GetXRefStreams(out);
}

bool GANativeXRefUpdate::HasXRefTable() const {
    return original_->HasXRefTable();
}

const GArray<int64_t>& GANativeXRefUpdate::GetRevisions() const {
    return original_->GetRevisions();
}

const GADict& GANativeXRefUpdate::GetTrailer() const {
    return original_->GetTrailer();
}
