#include "fonts/formats/cmaps/GFCMap.h"

#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

namespace {

// Published CMaps build on at most four others.
constexpr int32_t kMaxParents = 16;

}  // namespace

bool GFCMapHeader::IsSame(const GFCMapHeader& other) const {
    return codespace == other.codespace && useCMapName == other.useCMapName && name == other.name &&
           cmapType == other.cmapType && writingMode == other.writingMode && registry == other.registry &&
           ordering == other.ordering && supplement == other.supplement;
}

void GFCMapImp::SetHeader(GFCMapHeader header) {
    header_ = std::move(header);
    UpdateCodeLengths();
}

void GFCMapImp::AddCodespaceRange(const GCharCodeRange& range) {
    header_.codespace.Add(GFMakeCodeKey(range.GetLow()), GFMakeCodeKey(range.GetHigh()), true);
    UpdateCodeLengths();
}

void GFCMapImp::SetUseCMap(GFCMapImp* parent) {
    int32_t depth = 0;
    for (const GFCMapImp* ancestor = parent; ancestor; ancestor = ancestor->GetUseCMap()) {
        if (ancestor == this || ++depth > kMaxParents) return;
    }
    parent_ = parent;
    UpdateCodeLengths();
}

void GFCMapImp::UpdateCodeLengths() {
    maxCodeLength_ = parent_ ? parent_->maxCodeLength_ : 0;
    minCodeLength_ = parent_ ? parent_->minCodeLength_ : 4;
    for (const auto& range : header_.codespace.GetEntries()) {
        maxCodeLength_ = std::max(maxCodeLength_, static_cast<int32_t>(range.low >> 32));
        minCodeLength_ = std::min(minCodeLength_, static_cast<int32_t>(range.low >> 32));
    }
}

bool GFCMapImp::IsInCodespace(GFCodeKey key) const {
    for (const GFCMapImp* cmap = this; cmap; cmap = cmap->GetUseCMap()) {
        if (cmap->header_.codespace.Find(key)) return true;
    }
    return false;
}

int32_t GFCMapImp::GetCodeLength(const uint8_t* bytes, int32_t available) const {
    uint32_t value = 0;
    for (int32_t length = 1; length <= std::min(available, maxCodeLength_); ++length) {
        value = value << 8 | bytes[length - 1];
        if (length >= minCodeLength_ && IsInCodespace(uint64_t{static_cast<uint32_t>(length)} << 32 | value)) {
            return length;
        }
    }
    return 0;
}

bool GFCMapImp::SplitCodes(const GBuffer& bytes, GArray<GCharCode>& codes) const {
    codes.RemoveAll();
    for (int32_t position = 0; position < bytes.GetLength();) {
        int32_t length = GetCodeLength(bytes.GetBytes() + position, bytes.GetLength() - position);
        if (length == 0) return false;
        GCharCode code;
        code.Assign(bytes.GetBytes() + position, length);
        codes.Append(std::move(code));
        position += length;
    }
    return true;
}

bool GFCMapImp::IsSameHeader(const GFCMapImp& other) const {
    if (!header_.IsSame(other.header_)) return false;
    if (!parent_ || !other.parent_) return !parent_ && !other.parent_;
    return parent_->IsSameSource(*other.parent_);
}

void GFCMap::UseCMap(const GFCMap& parent) {
    if (GetImp().GetMapKind() != parent.GetImp().GetMapKind()) throw GFException(kGFCMapTypeMismatch);
    GetImp().SetUseCMap(&parent.GetImp());
}

bool GFCMap::GetUseCMap(GFCMap& parent) const {
    GFCMapImp* imp = GetImp().GetUseCMap();
    if (imp) parent.SetImp(imp);
    return imp;
}

bool GFCMap::GetUseCMapName(std::string& name) const {
    const std::string& own = GetImp().GetHeader().useCMapName;
    if (!own.empty()) name = own;
    return !own.empty();
}

void GFCMap::GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const {
    const GFCMapImp* root = &GetImp();
    while (root->GetUseCMap()) root = root->GetUseCMap();
    ranges.RemoveAll();
    for (const auto& range : root->GetHeader().codespace.GetEntries()) {
        ranges.Append(GCharCodeRange(static_cast<uint32_t>(range.low), static_cast<uint32_t>(range.GetHigh()),
                                     static_cast<int32_t>(range.low >> 32)));
    }
}

std::unique_ptr<GInStream> GFCMap::GetStream() const {
    const std::shared_ptr<GInStream>& source = GetImp().GetHeader().source;
    if (!source) throw GFException(kGFCMapNotFound);
    std::unique_ptr<GInStream> stream = source->Clone();
    stream->Reset();
    return stream;
}
