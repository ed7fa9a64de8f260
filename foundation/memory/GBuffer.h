#pragma once

#include <bit>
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
        GBuffer taken(std::move(other));
        Swap(taken);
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
        return a.length_ == b.length_ && HasSameBytes(a.data_, b.data_, a.length_);
    }
    friend bool operator==(const GBuffer& a, const char* b) { return a.GetView() == b; }
    // Bytewise and unsigned; a prefix comes first.
    friend bool operator<(const GBuffer& a, const GBuffer& b) { return a.GetView() < b.GetView(); }
    friend bool operator<=(const GBuffer& a, const GBuffer& b) { return a.GetView() <= b.GetView(); }
    friend bool operator>(const GBuffer& a, const GBuffer& b) { return a.GetView() > b.GetView(); }
    friend bool operator>=(const GBuffer& a, const GBuffer& b) { return a.GetView() >= b.GetView(); }
    // Starts with the length; each byte turns the hash by 4 bits and is put in by exclusive or.
    int32_t Hash() const;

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
    // Borrows. With a capacity the memory is the caller's room, into which single bytes are appended in place; without,
    // it is a constant whose next byte may be looked at.
    void Attach(const void* data, int32_t length, int32_t capacity = -1);
    void AttachCString(const char* text) { Attach(text, static_cast<int32_t>(std::strlen(text))); }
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
        if (length > length_ || !data_) Reserve(length);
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
    // The capacities of borrowed constants, in which nothing finds room.
    static constexpr uint32_t kConstant = 0;
    static constexpr uint32_t kConstantWithNextByte = 1;

    static bool HasSameBytes(const char* a, const char* b, int32_t length);
    int32_t GetBlockSize() const { return static_cast<int32_t>(capacity_ & ~kOwned); }
    void FreeBlock() const noexcept;
    void MoveToNewBlock(int64_t blockSize) const;
    void GrowForAppend(int32_t count);

    // Reading a borrowed buffer as a C string may have to give it a block of its own.
    mutable char* data_ = nullptr;
    int32_t length_ = 0;
    mutable uint32_t capacity_ = 0;  // the size of the block, and whether it is owned
};

// Names are short, and compared and hashed all the time: a call of memcmp would cost more than the comparison, and a
// hash byte by byte would wait for each byte before.
inline bool GBuffer::HasSameBytes(const char* a, const char* b, int32_t length) {
    auto differ = [&](auto word, int32_t place) {
        auto other = word;
        std::memcpy(&word, a + place, sizeof(word));
        std::memcpy(&other, b + place, sizeof(word));
        return word ^ other;
    };
    if (length > 16) return std::memcmp(a, b, length) == 0;
    if (length >= 8) return (differ(uint64_t{0}, 0) | differ(uint64_t{0}, length - 8)) == 0;
    if (length >= 4) return (differ(uint32_t{0}, 0) | differ(uint32_t{0}, length - 4)) == 0;
    for (int32_t i = 0; i < length; ++i) {
        if (a[i] != b[i]) return false;
    }
    return true;
}

// After eight bytes the hash has turned once, so words of eight are put in together.
inline int32_t GBuffer::Hash() const {
    auto read32 = [](const uint8_t* p) {
        uint32_t word;
        std::memcpy(&word, p, 4);
        return __builtin_bswap32(word);
    };
    auto read64 = [](const uint8_t* p) {
        uint64_t word;
        std::memcpy(&word, p, 8);
        return __builtin_bswap64(word);
    };
    // Up to eight bytes, the last one lowest, each turned as far as it has to be: neighbours, then pairs, then fours.
    auto fold = [](uint64_t w) {
        w = (w >> 4 & 0x0FF00FF00FF00FF0) ^ (w & 0x00FF00FF00FF00FF);
        w = (w >> 8 & 0x00FFFF0000FFFF00) ^ (w & 0x0000FFFF0000FFFF);
        return std::rotl(static_cast<uint32_t>(w >> 32), 16) ^ static_cast<uint32_t>(w);
    };
    const uint8_t* bytes = GetBytes();
    const int32_t n = length_;
    uint32_t hash = static_cast<uint32_t>(n);
    uint64_t last;
    if (n > 8) {
        uint64_t all = 0;
        for (int32_t i = 8; i <= n; i += 8) all ^= read64(bytes + i - 8);
        hash ^= fold(all);
        last = read64(bytes + n - 8) & ((uint64_t{1} << n % 8 * 8) - 1);
    } else if (n >= 4) {
        last = uint64_t{read32(bytes)} << (n - 4) * 8 | read32(bytes + n - 4);
    } else if (n > 0) {
        last = uint32_t{bytes[0]} << (n - 1) * 8 | uint32_t{bytes[n / 2]} << (n - 1 - n / 2) * 8 | bytes[n - 1];
    } else {
        return 0;
    }
    return static_cast<int32_t>(std::rotl(hash, n % 8 * 4) ^ fold(last));
}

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
