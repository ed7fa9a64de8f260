#include "foundation/streams/GBin2TextStream.h"

#include <string_view>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GInStream.h"

namespace {

constexpr std::string_view kWhiteSpace = " \t\n\r";
constexpr std::string_view kBlanks = " \t";
constexpr std::string_view kLineEnds = "\n\r";
constexpr int32_t kChunkUnits = 256;

// Separators are ASCII, which is the same unit in every encoding that texts are read in.
bool IsOneOf(uint16_t unit, std::string_view set) {
    return unit < 0x80 && set.find(static_cast<char>(unit)) != set.npos;
}

}  // namespace

GBin2TextStream::GBin2TextStream(GBufferedInStream& source, GEncoding* encoding) : source_(source) {
    DetectEncoding(encoding);
}

void GBin2TextStream::SetEncoding(GEncoding* encoding) {
    if (encoding != encoding_) DetectEncoding(encoding);
}

void GBin2TextStream::DetectEncoding(GEncoding* encoding) {
    GEncoding* unicode = GUnicodeEncoding::GetGlobal();
    GEncoding* utf8 = GUTF8Encoding::GetGlobal();
    if (!encoding || encoding == unicode) {
        if (ConsumeMark("\xFF\xFE")) return UseEncoding(unicode, false);
        if (ConsumeMark("\xFE\xFF")) return UseEncoding(unicode, true);
    }
    if ((!encoding || encoding == utf8) && ConsumeMark("\xEF\xBB\xBF")) return UseEncoding(utf8, false);
    UseEncoding(encoding ? encoding : GPlatformEncoding::GetSystem(), false);
}

bool GBin2TextStream::ConsumeMark(const char* mark) {
    GBuffer expected = GBuffer::Borrow(mark);
    GBuffer bytes;
    int32_t count = source_.Read(bytes, expected.GetLength());
    if (bytes == expected) return true;
    if (count > 0) source_.Unread(count);
    return false;
}

void GBin2TextStream::UseEncoding(GEncoding* encoding, bool isSwapped) {
    encoding_ = encoding;
    unitSize_ = encoding == GUnicodeEncoding::GetGlobal() ? 2 : 1;
    isSwapped_ = isSwapped;
}

int32_t GBin2TextStream::ReadChunk(int32_t count) {
    source_.Read(chunk_, count * unitSize_);
    return chunk_.GetLength() / unitSize_;
}

void GBin2TextStream::UnreadFrom(int32_t index) {
    int32_t count = chunk_.GetLength() - index * unitSize_;
    if (count > 0) source_.Unread(count);
}

uint16_t GBin2TextStream::GetUnit(int32_t index) const {
    if (unitSize_ == 1) return chunk_[index];
    uint8_t low = chunk_[2 * index + isSwapped_];
    uint8_t high = chunk_[2 * index + !isSwapped_];
    return static_cast<uint16_t>(high << 8 | low);
}

void GBin2TextStream::Collect(uint16_t unit) {
    if (unitSize_ == 1) {
        collected_.AppendByte(static_cast<uint8_t>(unit));
    } else {
        collected_.AppendUnit16(unit);
    }
}

bool GBin2TextStream::ReadUntil(const GBuffer& separators, GString& out) {
    collected_.SetLength(0);
    bool hasRead = false;
    bool isFound = false;
    while (!isFound) {
        int32_t count = ReadChunk(kChunkUnits);
        if (count == 0) break;
        hasRead = true;
        int32_t i = 0;
        for (; i < count && !isFound; ++i) {
            isFound = IsOneOf(GetUnit(i), separators.GetView());
            if (!isFound) Collect(GetUnit(i));
        }
        if (isFound) UnreadFrom(i - 1);
    }
    if (GIsLosslessText(collected_, encoding_)) {
        out.AssignBuffer(collected_, encoding_, true);
    } else {
        out.Clear();
    }
    return hasRead;
}

bool GBin2TextStream::ReadLine(GString& out) {
    bool hasRead = ReadUntil(GBuffer(kLineEnds), out);
    if (ReadChunk(1) == 0 || GetUnit(0) != '\r') return hasRead;
    if (ReadChunk(1) > 0 && GetUnit(0) != '\n') UnreadFrom(0);
    return hasRead;
}

bool GBin2TextStream::ReadWord(GString& out) {
    SkipBlanks(true);
    return ReadUntil(GBuffer(kWhiteSpace), out);
}

bool GBin2TextStream::ReadChars(int32_t count, GString& out) {
    collected_.SetLength(0);
    int32_t read = ReadChunk(count);
    for (int32_t i = 0; i < read; ++i) Collect(GetUnit(i));
    out.AssignBuffer(collected_, encoding_, true);
    return read > 0;
}

void GBin2TextStream::SkipBlanks(bool alsoLineEnds) {
    std::string_view set = alsoLineEnds ? kWhiteSpace : kBlanks;
    while (int32_t count = ReadChunk(20)) {
        for (int32_t i = 0; i < count; ++i) {
            if (!IsOneOf(GetUnit(i), set)) return UnreadFrom(i);
        }
    }
}

bool GBin2TextStream::ReadQuoted(GString& out) {
    out.Clear();
    if (ReadChunk(1) == 0) return false;
    if (GetUnit(0) != '"') {
        UnreadFrom(0);
        return false;
    }
    collected_.SetLength(0);
    bool isEscape = false;
    bool isClosed = false;
    while (!isClosed) {
        int32_t count = ReadChunk(kChunkUnits);
        if (count == 0) break;
        int32_t i = 0;
        for (; i < count && !isClosed; ++i) {
            uint16_t unit = GetUnit(i);
            if (isEscape) {
                CollectEscape(unit);
                isEscape = false;
            } else if (unit == '\\') {
                isEscape = true;
            } else if (unit == '"') {
                isClosed = true;
            } else {
                Collect(unit);
            }
        }
        if (isClosed) UnreadFrom(i);
    }
    if (isEscape) Collect('\\');
    out.AssignBuffer(collected_, encoding_, true);
    return isClosed;
}

void GBin2TextStream::CollectEscape(uint16_t unit) {
    if (unit == 't') return Collect('\t');
    if (unit == 'n') {
        GBuffer lineEnd("\n");
        GConvertLineEnds(lineEnd);
        for (char c : lineEnd.GetView()) Collect(static_cast<uint8_t>(c));
        return;
    }
    if (!IsOneOf(unit, "\"'\\")) Collect('\\');
    Collect(unit);
}
