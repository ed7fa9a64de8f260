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
    : _original(std::move(original)),
      _highest(_original->GetMaxObjectNumber()),
      _texts(std::make_shared<GANativeTempIndex>()) {}

GANativeXRefUpdate::~GANativeXRefUpdate() = default;

uint16_t GANativeXRefUpdate::GetGeneration(uint32_t number) const {
    return _original->GetGeneration(number);
}

int64_t GANativeXRefUpdate::GetByteOffset(const GAObjectID& id) const {
    return _new.Contains(id) ? 0 : _original->GetByteOffset(id);
}

GAObjectID GANativeXRefUpdate::GetFirstObject() const {
    return _original->GetFirstObject();
}

uint32_t GANativeXRefUpdate::GetMaxObjectNumber() const {
    return _highest;
}

uint32_t GANativeXRefUpdate::GetOriginalMaxObjectNumber() const {
    return _original->GetMaxObjectNumber();
}

bool GANativeXRefUpdate::IsInUse(const GAObjectID& id) const {
    return !_freed.Contains(id) && (IsRewritten(id) || _original->IsInUse(id));
}

bool GANativeXRefUpdate::IsListedInUse(const GAObjectID& id) const {
    return _original->IsListedInUse(id);
}

bool GANativeXRefUpdate::IsChanged(const GAObjectID& id) const {
    return _changed.Contains(id);
}

bool GANativeXRefUpdate::IsCompressed(const GAObjectID& id) const {
    return !IsRewritten(id) && _original->IsCompressed(id);
}

bool GANativeXRefUpdate::IsInXRefStream(const GAObjectID& id) const {
    return !IsRewritten(id) && _original->IsInXRefStream(id);
}

GAObjectID GANativeXRefUpdate::GetObjectStreamOf(const GAObjectID& id) const {
    return _original->GetObjectStreamOf(id);
}

std::unique_ptr<GInStream> GANativeXRefUpdate::OpenObjectStream(const GAObjectID& id, bool& fromFile) {
    fromFile = false;
    if (_freed.Contains(id)) return nullptr;
    if (!IsRewritten(id)) return _original->OpenObjectStream(id, fromFile);
    std::shared_ptr<GANativeTempText> text = _texts->Find(id);
    return text ? std::make_unique<GANativeTempInStream>(std::move(text)) : nullptr;
}

std::unique_ptr<GInStream> GANativeXRefUpdate::OpenTrailerStream() {
    return _original->OpenTrailerStream();
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenObjectOutStream(const GAObjectID& id) {
    if (id.GetNumber() <= _original->GetMaxObjectNumber()) _changed.Put(id, true);
    return std::make_unique<GANativeTempOutStream>(_texts, id);
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenPatchStream(const GAObjectID& id, const GBuffer& key) {
    std::shared_ptr<GANativeTempText> text = _freed.Contains(id) ? nullptr : _texts->Find(id);
    const int64_t found = text ? FindInText(*text, GBuffer("/") + key) : -1;
    return found < 0 ? nullptr : std::make_unique<GANativeTempPatchStream>(std::move(text), found + 1);
}

GAObjectID GANativeXRefUpdate::ReserveObjectNumber() {
    GAObjectID id = _original->ReserveObjectNumber();
    if (id.GetNumber() == 0 && !_freed.IsEmpty()) {
        const auto freed = *_freed.begin();
        _freed.Remove(freed.key);
        id = {freed.key.GetNumber(), static_cast<uint16_t>(freed.key.generation + (freed.value ? 1 : 0))};
    } else if (id.GetNumber() == 0) {
        id = {++_highest, 0};
    }
    id.word = id.GetNumber() | GAObjectID::kChanged | GAObjectID::kNew;
    _new.Put(id, true);
    return id;
}

bool GANativeXRefUpdate::ReleaseObjectNumber(const GAObjectID& id) {
    if (!_original->ReleaseObjectNumber(id)) _freed.Put(id, _original->IsInUse(id));
    _changed.Remove(id);
    _new.Remove(id);
    _texts->Remove(id);
    while (_highest > 0 && _freed.Remove({_highest, 0})) --_highest;
    return true;
}

void GANativeXRefUpdate::GetFreeObjects(GArray<GAObjectID>& out) const {
    _original->GetFreeObjects(out);
    for (const auto& [id, wasInUse] : _freed) out.Append(id);
}

void GANativeXRefUpdate::GetObjectStreams(GArray<GAObjectID>& out) const {
    _original->GetObjectStreams(out);
}

void GANativeXRefUpdate::GetXRefStreams(GArray<GAObjectID>& out) const {
    _original->GetXRefStreams(out);
}

bool GANativeXRefUpdate::HasXRefTable() const {
    return _original->HasXRefTable();
}

const GArray<int64_t>& GANativeXRefUpdate::GetRevisions() const {
    return _original->GetRevisions();
}

const GADict& GANativeXRefUpdate::GetTrailer() const {
    return _original->GetTrailer();
}
