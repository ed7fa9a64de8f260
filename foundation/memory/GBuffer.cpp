#include "foundation/memory/GBuffer.h"

#include <algorithm>

#include "foundation/encodings/GCharCode.h"
#include "foundation/memory/GAllocator.h"

static constexpr int64_t kMaxBlock = INT32_MAX;
static constexpr int64_t kTerminator = 2;

static char* AllocateBlock(int64_t size) {
    if (size > kMaxBlock) GThrowMemoryException();
    return static_cast<char*>(GAllocator::GetGlobal().Allocate(static_cast<size_t>(size)));
}

// The size of a grown block, within the limit as long as what is needed is.
static int64_t LimitGrowth(int64_t needed, int64_t grown) {
    return needed > kMaxBlock ? needed : std::min(grown, kMaxBlock);
}

void GBuffer::FreeBlock() const noexcept {
    GAllocator::GetGlobal().Free(data_, static_cast<size_t>(GetBlockSize()));
}

// The contents move along. Blocks only ever grow here.
void GBuffer::MoveToNewBlock(int64_t blockSize) const {
    char* block = AllocateBlock(blockSize);
    if (length_ > 0) std::memcpy(block, data_, length_);
    if (IsOwned()) FreeBlock();
    data_ = block;
    capacity_ = static_cast<uint32_t>(blockSize) | kOwned;
}

GBuffer::GBuffer(const GBuffer& other) {
    if (other.IsOwned()) {
        AssignBytes(other.data_, other.length_);
    } else {
        data_ = other.data_;
        length_ = other.length_;
        capacity_ = other.capacity_;
    }
}

GBuffer& GBuffer::operator=(const GBuffer& other) {
    if (this == &other) return *this;
    if (other.IsOwned()) {
        AssignBytes(other.data_, other.length_);
    } else {
        *this = GBuffer(other);
    }
    return *this;
}

GBuffer GBuffer::Borrow(const void* data, int32_t length) {
    GBuffer buffer;
    buffer.Attach(data, length, kConstant);
    return buffer;
}

void GBuffer::Assign(const void* data, int32_t length, int32_t bytesToCopy) {
    if (!data || length <= 0) {
        length_ = 0;
        return;
    }
    int64_t needed = length + kTerminator;
    size_t copied = static_cast<size_t>(std::min<int64_t>(bytesToCopy, needed));
    if (IsOwned() && GetBlockSize() >= needed) {
        std::memmove(data_, data, copied);
    } else {
        char* block = AllocateBlock(needed);
        std::memcpy(block, data, copied);
        if (IsOwned()) FreeBlock();
        data_ = block;
        capacity_ = static_cast<uint32_t>(needed) | kOwned;
    }
    length_ = length;
}

void GBuffer::Attach(const void* data, int32_t length, int32_t capacity) {
    if (!data || length <= 0) {
        length_ = 0;
        return;
    }
    if (IsOwned()) FreeBlock();
    data_ = static_cast<char*>(const_cast<void*>(data));
    length_ = length;
    capacity_ = capacity == -1 ? kConstantWithNextByte : capacity == 1 ? kConstant : static_cast<uint32_t>(capacity);
}

char* GBuffer::GetWritableData() {
    if (!data_) return nullptr;
    if (!IsOwned()) MoveToNewBlock(length_ + kTerminator);
    std::memset(data_ + length_, 0, kTerminator);
    return data_;
}

const char* GBuffer::GetCString() const {
    if (!data_) return "\0";
    if (!IsOwned()) {
        const bool hasNextByte = length_ < GetBlockSize() || capacity_ == kConstantWithNextByte;
        if (hasNextByte && data_[length_] == 0) return data_;
        MoveToNewBlock(length_ + kTerminator);
    }
    std::memset(data_ + length_, 0, kTerminator);
    return data_;
}

void GBuffer::Reserve(int32_t length) {
    if (length < 0 || GetBlockSize() >= length + kTerminator) return;
    MoveToNewBlock(std::max(length, length_) + kTerminator);
}

void GBuffer::GrowForAppend(int32_t count) {
    int64_t needed = int64_t{length_} + count + kTerminator;
    int64_t grown = std::max<int64_t>(needed - kTerminator + (int64_t{length_} + count) / 3, 8) + kTerminator;
    MoveToNewBlock(LimitGrowth(needed, grown));
}

void GBuffer::AppendBytes(const void* data, int32_t count) {
    if (!data || count <= 0) return;
    int64_t needed = int64_t{length_} + count + kTerminator;
    if (IsOwned() && GetBlockSize() >= needed) {
        std::memcpy(data_ + length_, data, count);
        length_ += count;
    } else {
        Replace(length_, 0, data, count);
    }
}

void GBuffer::AppendCharCode(const GCharCode& code) {
    AppendBytes(code.GetBytes(), code.GetLength());
}

void GBuffer::Replace(int32_t position, int32_t count, const void* data, int32_t length) {
    if (!data || length < 0) length = 0;
    int32_t tail = length_ - position - count;
    int64_t needed = int64_t{position} + length + tail + kTerminator;
    const char* bytes = static_cast<const char*>(data);
    bool overlaps = data_ && bytes < data_ + GetBlockSize() && bytes + length > data_;
    if (IsOwned() && GetBlockSize() >= needed && !overlaps) {
        if (tail > 0) std::memmove(data_ + position + length, data_ + position + count, tail);
        if (length > 0) std::memcpy(data_ + position, bytes, length);
    } else {
        // The new bytes may be some of the old ones, which therefore go last.
        int64_t size = LimitGrowth(needed, std::max<int64_t>(needed + needed / 3, 8));
        char* block = AllocateBlock(size);
        if (position > 0) std::memcpy(block, data_, position);
        if (length > 0) std::memcpy(block + position, bytes, length);
        if (tail > 0) std::memcpy(block + position + length, data_ + position + count, tail);
        if (IsOwned()) FreeBlock();
        data_ = block;
        capacity_ = static_cast<uint32_t>(size) | kOwned;
    }
    length_ = static_cast<int32_t>(needed - kTerminator);
}

void GBuffer::CopySubstring(GBuffer& target, int32_t position, int32_t count) const {
    if (position > length_) return target.SetLength(0);
    if (count < 0 || count > length_ - position) count = length_ - position;
    target.AssignBytes(data_ ? data_ + position : nullptr, count);
}

GBuffer GBuffer::Substring(int32_t position, int32_t count) const {
    GBuffer part;
    CopySubstring(part, position, count);
    return part;
}

int32_t GBuffer::Find(const GBuffer& needle, int32_t from, bool wide) const {
    if (needle.length_ == 0) return 0;
    if (length_ == 0) return -1;
    size_t found = static_cast<size_t>(from) * (wide ? 2 : 1);
    // A match of 16-bit units must begin at an even place.
    while ((found = GetView().find(needle.GetView(), found)) != std::string_view::npos) {
        if (!wide) return static_cast<int32_t>(found);
        if (found % 2 == 0) return static_cast<int32_t>(found / 2);
        ++found;
    }
    return -1;
}

int32_t GBuffer::FindByte(uint8_t byte, int32_t from) const {
    return static_cast<int32_t>(GetView().find(static_cast<char>(byte), static_cast<size_t>(from)));
}

int32_t GBuffer::FindLastByte(uint8_t byte, int32_t limit) const {
    if (limit < 0) return -1;
    return static_cast<int32_t>(GetView().rfind(static_cast<char>(byte), static_cast<size_t>(limit)));
}

int32_t GBuffer::FindAnyByteOf(const uint8_t* set, int32_t count, int32_t from) const {
    std::string_view bytes(reinterpret_cast<const char*>(set), static_cast<size_t>(count));
    return static_cast<int32_t>(GetView().find_first_of(bytes, static_cast<size_t>(from)));
}

int32_t GBuffer::FindByteNotOf(const uint8_t* set, int32_t count, int32_t from) const {
    std::string_view bytes(reinterpret_cast<const char*>(set), static_cast<size_t>(count));
    return static_cast<int32_t>(GetView().find_first_not_of(bytes, static_cast<size_t>(from)));
}

// The first unit that is in the set, or with inSet false the first that isn't.
static int32_t FindUnit(std::string_view bytes, const uint16_t* set, int32_t count, int32_t from, bool inSet) {
    for (int32_t i = from; i < static_cast<int32_t>(bytes.size() / 2); ++i) {
        uint16_t unit;
        std::memcpy(&unit, bytes.data() + size_t{2} * i, 2);
        if ((std::find(set, set + count, unit) != set + count) == inSet) return i;
    }
    return -1;
}

int32_t GBuffer::FindUnit16(uint16_t unit, int32_t from) const {
    return FindUnit(GetView(), &unit, 1, from, true);
}

int32_t GBuffer::FindAnyUnit16Of(const uint16_t* set, int32_t count, int32_t from) const {
    return FindUnit(GetView(), set, count, from, true);
}

int32_t GBuffer::FindUnit16NotOf(const uint16_t* set, int32_t count, int32_t from) const {
    return FindUnit(GetView(), set, count, from, false);
}
