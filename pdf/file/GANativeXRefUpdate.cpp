#include "pdf/file/GANativeXRefUpdate.h"

#include "foundation/GInStream.h"
#include "foundation/GOutStream.h"

namespace {

using Text = std::shared_ptr<GBuffer>;

// Keeps the text that it began with, also when the object gets a new one meanwhile.
class TextInStream : public GInStream {
  public:
    explicit TextInStream(Text text) : _text(std::move(text)) {}
    std::unique_ptr<GInStream> Clone() override { return std::make_unique<TextInStream>(*this); }
    int32_t Read(GBuffer& out, int32_t max) override {
        const int32_t count = std::min(max, _text->GetLength() - _at);
        out.AssignBytes(_text->GetData() + _at, std::max(count, 0));
        if (count <= 0) return -1;
        _at += count;
        return count;
    }
    int64_t Skip(int64_t count) override {
        const int64_t skipped = std::clamp<int64_t>(count, 0, _text->GetLength() - _at);
        _at += static_cast<int32_t>(skipped);
        return skipped;
    }
    void Reset() override { _at = 0; }

  private:
    Text _text;
    int32_t _at = 0;
};

class TextOutStream : public GOutStream {
  public:
    explicit TextOutStream(Text text) : _text(std::move(text)) {}
    int32_t Write(const GBuffer& bytes) override {
        *_text += bytes;
        return bytes.GetLength();
    }

  private:
    Text _text;
};

class PatchStream : public GOutStream {
  public:
    PatchStream(Text text, int32_t at) : _text(std::move(text)), _at(at) {}
    int32_t Write(const GBuffer& bytes) override {
        _text->Replace(_at, bytes.GetLength(), bytes.GetData(), bytes.GetLength());
        _at += bytes.GetLength();
        return bytes.GetLength();
    }

  private:
    Text _text;
    int32_t _at;
};

}  // namespace

GANativeXRefUpdate::GANativeXRefUpdate(std::unique_ptr<GAXRefOriginal> original)
    : _original(std::move(original)), _highest(_original->GetMaxObjectNumber()) {}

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
    const Text* const text = _texts.Find(id);
    return text ? std::make_unique<TextInStream>(*text) : nullptr;
}

std::unique_ptr<GInStream> GANativeXRefUpdate::OpenTrailerStream() {
    return _original->OpenTrailerStream();
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenObjectOutStream(const GAObjectID& id) {
    if (id.GetNumber() <= _original->GetMaxObjectNumber()) _changed.Put(id, true);
    const auto text = std::make_shared<GBuffer>();
    _texts.Put(id, text);
    return std::make_unique<TextOutStream>(text);
}

std::unique_ptr<GOutStream> GANativeXRefUpdate::OpenPatchStream(const GAObjectID& id, const GBuffer& key) {
    const Text* const text = _freed.Contains(id) ? nullptr : _texts.Find(id);
    const int32_t found = text ? (*text)->Find(GBuffer("/") + key) : -1;
    return found < 0 ? nullptr : std::make_unique<PatchStream>(*text, found + 1);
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
    _texts.Remove(id);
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
