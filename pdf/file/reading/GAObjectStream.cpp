#include "pdf/file/reading/GAObjectStream.h"

#include <algorithm>

#include "foundation/GLimits.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GPartialInStream.h"
#include "pdf/file/reading/GANativeComprObjStream.h"
#include "pdf/file/reading/GANativeObjectParser.h"
#include "pdf/file/reading/GAXRefScanner.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAArrayNativeImp.h"
#include "pdf/objects/values/GAValues.h"

namespace {

const GNameKey kN("N");
const GNameKey kFirst("First");

int32_t GetCount(const GAStream& stream) {
    return std::clamp(stream.GetDict().GetNumber(kN).GetInt(), 0, kMaxObjectNumber);
}
int32_t GetFirst(const GAStream& stream) {
    return std::max(stream.GetDict().GetNumber(kFirst).GetInt(), 0);
}

// Pairs of an object number and an offset, as far as there are any. data must end where the first object begins: an
// object may follow the last offset without a space, and would belong to the same word.
std::vector<GAObjectStream::Member> ReadList(GInStream& data, int32_t count) {
    std::vector<GAObjectStream::Member> members;
    GAXRefScanner scanner(data);
    const auto findInteger = [&] {
        GAXRefScanner::Word word = scanner.Next();
        while (word == GAXRefScanner::Word::Other) word = scanner.Next();
        return word == GAXRefScanner::Word::Integer;
    };
    for (int32_t i = 0; i < count && findInteger(); ++i) {
        const auto number = static_cast<uint32_t>(scanner.GetInteger()) & GAObjectID::kNumberMask;
        if (!findInteger()) break;
        members.push_back({number, static_cast<int32_t>(std::clamp<int64_t>(scanner.GetInteger(), -1, INT32_MAX)), i});
    }
    return members;
}

}  // namespace

std::vector<GAObjectStream::Member> GAObjectStream::ReadMembers(const GAStream& stream, int32_t& bytesLeft) {
    const int32_t size = std::min(GetFirst(stream), bytesLeft);
    bytesLeft -= size;
    GPartialInStream list(stream.GetStream(true), 0, size);
    return ReadList(list, GetCount(stream));
}

GAObjectStream::GAObjectStream(const GAStream& stream) : first_(GetFirst(stream)) {
    const int32_t count = GetCount(stream);
    GAReadUpToDamage(*stream.GetStream(true), data_);
    const GBuffer beforeObjects = GBuffer::Borrow(data_.GetData(), std::min(first_, data_.GetLength()));
    GMemoryInStream list(beforeObjects);
    members_ = ReadList(list, count);
    if (static_cast<int32_t>(members_.size()) < count) throw GASimpleException(kGAErrorParser);
    for (const Member& member : members_) offsets_.push_back(member.offset);
    std::ranges::sort(offsets_);
    std::ranges::stable_sort(members_, {}, &Member::number);
}

GAObjectStream::Value GAObjectStream::Parse(uint32_t number) {
    const auto member = std::ranges::lower_bound(members_, number, {}, &Member::number);
    if (member == members_.end() || member->number != number) return {};
    const auto next = std::ranges::upper_bound(offsets_, member->offset);
    if (Value object = ParseAt(member->offset, next == offsets_.end() ? INT32_MAX : *next, true)) return object;
    if (GetArrayCount() != static_cast<int32_t>(members_.size())) {
        if (Value object = ParseAt(member->offset, INT32_MAX, false)) return object;
    }
    return TakeInOrder(member->index);
}

// Null when there is no object, or when it has to reach to the end and doesn't.
GAObjectStream::Value GAObjectStream::ParseAt(int32_t offset, int32_t end, bool toEnd) const {
    const int32_t size = data_.GetLength() - std::min(first_, data_.GetLength());
    end = std::min(end, size);
    if (offset < 0 || offset >= end) return {};
    const GBuffer text = GBuffer::Borrow(data_.GetData() + first_ + offset, end - offset);
    GMemoryInStream input(text);
    GANativeObjectParser parser(input);
    try {
        Value object = parser.ParseDirect();
        return !toEnd || parser.IsAtEnd() ? object : Value();
    } catch (const GASimpleException&) {
        return {};
    }
}

int32_t GAObjectStream::GetArrayCount() {
    if (!hasArray_) ParseArray();
    return static_cast<int32_t>(taken_.size());
}

GAObjectStream::Value GAObjectStream::TakeInOrder(int32_t index) {
    if (index >= GetArrayCount()) throw GASimpleException(kGAErrorParser);
    // Whoever took an object may have changed it and let it go, and wants it anew.
    if (taken_[index]) ParseArray();
    taken_[index] = true;
    return static_cast<GAArrayNativeImp*>(array_->AsArray())->TakeParsed(index);
}

void GAObjectStream::ParseArray() {
    hasArray_ = true;
    const int32_t start = std::min(first_, data_.GetLength());
    const GBuffer body = GBuffer::Borrow(data_.GetData() + start, data_.GetLength() - start);
    GMemoryInStream source(body);
    GANativeComprObjStream input(source);
    try {
        array_ = GANativeObjectParser(input).ParseDirect();
        taken_.assign(static_cast<GAArrayNativeImp*>(array_->AsArray())->GetCount(), false);
    } catch (const GASimpleException&) {
        // Then the offsets are all there is.
    }
}

uint32_t GAObjectStream::FindObjectWith(std::string_view words) const {
    const size_t found = data_.GetView().rfind(words);
    const Member* owner = nullptr;
    for (const Member& member : members_) {
        const int64_t start = int64_t{first_} + member.offset;
        if (found == std::string_view::npos || start > static_cast<int64_t>(found)) continue;
        if (!owner || member.offset > owner->offset) owner = &member;
    }
    return owner ? owner->number : 0;
}
