#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>
#include <utility>

template <class T>
class GArray;
class GCharCode;

// A string of bytes without an encoding. It owns a block of the pool, or borrows memory that must outlive it and all
// copies made of it; a borrowing buffer takes an own block when it is changed. An owned block always has room for two
// bytes behind the data, so that it serves as an 8-bit or 16-bit C string at any time.
//
// Positions and counts are the caller's affair unless a comment says otherwise. Where memory is missing, or more than
// 2^31-1 bytes are asked for, GMemoryException is thrown.
class GBuffer {
  public:
    GBuffer() = default;
    GBuffer(const void* data, int32_t length) { AssignBytes(data, length); }
    GBuffer(const char* text) { AssignCString(text); }
    explicit GBuffer(std::string_view bytes) { AssignBytes(bytes.data(), static_cast<int32_t>(bytes.size())); }
    // A copy of a borrowing buffer borrows the same memory.
    GBuffer(const GBuffer& other);
    GBuffer(GBuffer&& other) noexcept { Swap(other); }
    GBuffer& operator=(const GBuffer& other);
    GBuffer& operator=(GBuffer&& other) noexcept {
        Swap(other);
        return *this;
    }
    ~GBuffer() {
        if (IsOwned()) FreeBlock();
    }
    // A buffer that borrows, for a literal or to look something up without a copy.
    static GBuffer Borrow(const void* data, int32_t length);
    static GBuffer Borrow(const char* text) { return Borrow(text, static_cast<int32_t>(std::strlen(text))); }

    int32_t GetLength() const { return length_; }
    bool IsEmpty() const { return length_ == 0; }
    int32_t GetCapacity() const { return GetBlockSize() > 2 ? GetBlockSize() - 2 : 0; }
    bool IsOwned() const { return capacity_ & kOwned; }
    // The bytes as they lie, without a terminator; null in a buffer that never had any.
    const char* GetData() const { return data_; }
    const uint8_t* GetBytes() const { return reinterpret_cast<const uint8_t*>(data_); }
    std::string_view GetView() const { return {data_, static_cast<size_t>(length_)}; }
    uint8_t operator[](int32_t index) const { return static_cast<uint8_t>(data_[index]); }
    // Owned, writable and terminated; null when there is no data.
    char* GetWritableData();
    // Terminated by two zero bytes, by one if the bytes are borrowed; never null.
    const char* GetCString() const;

    friend bool operator==(const GBuffer& a, const GBuffer& b) {
        return a.length_ == b.length_ && (a.length_ == 0 || std::memcmp(a.data_, b.data_, a.length_) == 0);
    }
    friend bool operator==(const GBuffer& a, const char* b) { return a.GetView() == b; }
    // Bytewise and unsigned; a prefix comes first.
    friend bool operator<(const GBuffer& a, const GBuffer& b) { return a.GetView() < b.GetView(); }
    friend bool operator<=(const GBuffer& a, const GBuffer& b) { return a.GetView() <= b.GetView(); }
    friend bool operator>(const GBuffer& a, const GBuffer& b) { return a.GetView() > b.GetView(); }
    friend bool operator>=(const GBuffer& a, const GBuffer& b) { return a.GetView() >= b.GetView(); }
    int32_t Hash() const {
        uint32_t hash = static_cast<uint32_t>(length_);
        for (int32_t i = 0; i < length_; ++i) hash = (hash << 4 | hash >> 28) ^ static_cast<uint8_t>(data_[i]);
        return static_cast<int32_t>(hash);
    }

    // Searches answer -1 when nothing is found. The forms with Unit16 count in 16-bit units.
    int32_t Find(const GBuffer& needle, int32_t from = 0, bool wide = false) const;
    int32_t FindByte(uint8_t byte, int32_t from = 0) const;
    int32_t FindAnyByteOf(const uint8_t* set, int32_t count, int32_t from = 0) const;
    int32_t FindByteNotOf(const uint8_t* set, int32_t count, int32_t from = 0) const;
    // The last place not after limit.
    int32_t FindLastByte(uint8_t byte, int32_t limit) const;
    int32_t FindUnit16(uint16_t unit, int32_t from = 0) const;
    int32_t FindAnyUnit16Of(const uint16_t* set, int32_t count, int32_t from = 0) const;
    int32_t FindUnit16NotOf(const uint16_t* set, int32_t count, int32_t from = 0) const;

    // Assigning copies bytesToCopy bytes, at most length + 2; Attach borrows. Both only empty the buffer when there is
    // no data or length.
    void Assign(const void* data, int32_t length, int32_t bytesToCopy);
    void AssignBytes(const void* data, int32_t length) { Assign(data, length, length); }
    void AssignCString(const char* text) {
        int32_t length = text ? static_cast<int32_t>(std::strlen(text)) : 0;
        Assign(text, length, length + 1);
    }
    void Attach(const void* data, int32_t length, int32_t capacity = -1);
    void AttachCString(const char* text) {
        int32_t length = static_cast<int32_t>(std::strlen(text));
        Attach(text, length, length + 1);
    }
    void Swap(GBuffer& other) noexcept {
        std::swap(data_, other.data_);
        std::swap(length_, other.length_);
        std::swap(capacity_, other.capacity_);
    }

    void AppendBytes(const void* data, int32_t count);
    void AppendCString(const char* text) { AppendBytes(text, static_cast<int32_t>(std::strlen(text))); }
    GBuffer& operator+=(const GBuffer& other) {
        AppendBytes(other.data_, other.length_);
        return *this;
    }
    friend GBuffer operator+(const GBuffer& a, const GBuffer& b) {
        GBuffer sum(a);
        sum += b;
        return sum;
    }
    void AppendCharCode(const GCharCode& code);
    void AppendByte(uint8_t byte) {
        if (GetBlockSize() < int64_t{length_} + 3) GrowForAppend(1);
        data_[length_++] = static_cast<char>(byte);
    }
    void AppendUnit16(uint16_t unit) {
        if (GetBlockSize() < int64_t{length_} + 4) GrowForAppend(2);
        std::memcpy(data_ + length_, &unit, 2);
        length_ += 2;
    }

    // Makes room for length bytes. A borrowing buffer with room enough is left as it is.
    void Reserve(int32_t length);
    // Bytes beyond the old length are undefined.
    void SetLength(int32_t length) {
        if (length < 0) length = 0;
        Reserve(length);
        length_ = length;
    }
    void Replace(int32_t position, int32_t count, const void* data, int32_t length);
    void ReplaceWithBuffer(int32_t position, int32_t count, const GBuffer& other) {
        Replace(position, count, other.data_, other.length_);
    }
    void Erase(int32_t position, int32_t count) { Replace(position, count, nullptr, 0); }
    // Cut to what there is; a count of -1 reaches to the end.
    void CopySubstring(GBuffer& target, int32_t position, int32_t count) const;
    GBuffer Substring(int32_t position, int32_t count = -1) const;

    // Numbers as text; the rules stand in GNumberText.h.
    explicit GBuffer(int32_t value);
    explicit GBuffer(uint32_t value);
    explicit GBuffer(int64_t value);
    explicit GBuffer(long long value) : GBuffer(int64_t{value}) {}
    explicit GBuffer(double value);
    GBuffer(double value, const GBuffer& format);
    void SetInt(int32_t value);
    void SetIntPadded(int32_t value, int32_t digits);
    void SetReal(double value) { SetRealDigits(value, 6); }
    void SetRealDigits(double value, uint32_t digits);
    void SetRealFormatted(double value, const GBuffer& format);
    // Text that is no number gives 0.
    int64_t ToInt64() const;
    int32_t ToLong() const;
    double ToDouble() const;

  private:
    static constexpr uint32_t kOwned = 0x80000000;

    int32_t GetBlockSize() const { return static_cast<int32_t>(capacity_ & ~kOwned); }
    void FreeBlock() const noexcept;
    void MoveToNewBlock(int64_t blockSize) const;
    void GrowForAppend(int32_t count);

    // Reading a borrowed buffer as a C string may have to give it a block of its own.
    mutable char* data_ = nullptr;
    int32_t length_ = 0;
    mutable uint32_t capacity_ = 0;  // the size of the block, and whether it is owned
};

// Every byte that is one of the separators ends a part. Without keepEmpty, empty parts are left out.
void GBufferSplit(const GBuffer& text, const GArray<char>& separators, GArray<GBuffer>& parts, bool keepEmpty);
void GBufferJoin(const GArray<GBuffer>& parts, const GBuffer& separator, GBuffer& out);
// wide: of 16-bit units.
void GBufferTrimTrailingZeros(GBuffer& buffer, bool wide);
// Exchanges the bytes of every 16-bit unit.
void GStringSwapBytes(GBuffer& buffer);

// The line end that the conversions below write, process-wide.
void GSetLineEndMode(bool writeCR, bool writeLF);
// Turn every CR, LF and CR LF into that line end.
void GConvertLineEnds(GBuffer& text);
void GConvertLineEnds16(GBuffer& text);

// Whether a byte is a backslash in some single-byte encoding.
constexpr bool GIsBackslashByte(uint32_t byte) {
    return byte == 92 || byte == 128 || byte == 165;
}
// Backslash escapes of quotes, backslashes, tabs and line ends in 16-bit text.
void GUnescapeText16(GBuffer& text);
void GEscapeText16(GBuffer& text);
