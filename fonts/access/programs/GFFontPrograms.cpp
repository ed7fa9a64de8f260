#include "fonts/access/programs/GFFontPrograms.h"

#include <freetype/freetype.h>
#include <freetype/tttables.h>

#include <bit>
#include <cstring>
#include <string_view>

#include "fonts/access/programs/GFFontImp.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GHexText.h"

namespace {

void AppendBig(GBuffer& out, uint32_t value, int32_t size) {
    for (int32_t shift = (size - 1) * 8; shift >= 0; shift -= 8) out.AppendByte(static_cast<uint8_t>(value >> shift));
}

uint32_t Read32(const GBuffer& bytes, int32_t at) {
    uint32_t value = 0;
    for (int32_t i = at; i < at + 4; ++i) value = value << 8 | (i < bytes.GetLength() ? bytes[i] : 0);
    return value;
}

uint32_t GetChecksum(const GBuffer& table) {
    uint32_t sum = 0;
    for (int32_t at = 0; at < table.GetLength(); at += 4) sum += Read32(table, at);
    return sum;
}

bool IsSpace(uint8_t byte) {
    return byte == ' ' || byte == '\t' || byte == '\r' || byte == '\n';
}

// Where the zeros start that end a Type 1 font, with their line ends; the end of the program when there are none.
int32_t FindTrailer(const GBuffer& program, int32_t from) {
    constexpr int32_t kFewestZeros = 400;
    int32_t zeros = 0;
    int32_t start = program.GetLength();
    for (int32_t i = program.GetLength() - 1; i >= from; --i) {
        if (program[i] == '0') {
            ++zeros;
            start = i;
        } else if (!IsSpace(program[i])) {
            if (zeros >= kFewestZeros) return start;
            zeros = 0;
        }
    }
    return zeros >= kFewestZeros ? start : program.GetLength();
}

// PC files put 0x80, a kind and a length in the machine's order before each segment.
GBuffer JoinSegments(const GBuffer& program) {
    constexpr int32_t kHeader = 6;
    constexpr uint8_t kLastKind = 2;
    GBuffer joined;
    for (int32_t at = 0; at + kHeader <= program.GetLength() && program[at] == 0x80 && program[at + 1] <= kLastKind;) {
        const int64_t length = __builtin_bswap32(Read32(program, at + 2));
        at += kHeader;
        const int32_t count = GToInt32(std::min<int64_t>(length, program.GetLength() - at));
        joined.AppendBytes(program.GetData() + at, count);
        at += count;
    }
    return joined;
}

GBuffer DecodeHex(const GBuffer& program, int32_t from, int32_t end) {
    GBuffer bytes;
    int32_t high = -1;
    for (int32_t i = from; i < end; ++i) {
        const int32_t digit = GHexDigit(program[i]);
        if (digit < 0) continue;
        if (high >= 0) bytes.AppendByte(static_cast<uint8_t>(high << 4 | digit));
        high = high >= 0 ? -1 : digit;
    }
    return bytes;
}

}  // namespace

std::unique_ptr<GInStream> GFOpenBytes(GBuffer&& bytes) {
    return std::make_unique<GMemoryInStream>(std::move(bytes));
}

GBuffer GFReadFaceData(const GFFontImp& font) {
    const FT_Stream stream = font.GetFace()->stream;
    const int32_t size = GToInt32(static_cast<int64_t>(stream->size));
    if (!stream->read) return GBuffer(stream->base, size);
    GBuffer data;
    data.SetLength(size);
    const unsigned long count = stream->read(stream, 0, reinterpret_cast<unsigned char*>(data.GetWritableData()),
                                             static_cast<unsigned long>(size));
    data.SetLength(GToInt32(static_cast<int64_t>(count)));
    return data;
}

GBuffer GFReadSfntTable(const GFFontImp& font, uint32_t tag) {
    GBuffer table;
    FT_ULong length = 0;
    if (FT_Load_Sfnt_Table(font.GetFace(), tag, 0, nullptr, &length) || length == 0) return table;
    if (length > static_cast<FT_ULong>(kMaxDataInMemory)) return table;
    table.SetLength(static_cast<int32_t>(length));
    if (FT_Load_Sfnt_Table(font.GetFace(), tag, 0, reinterpret_cast<FT_Byte*>(table.GetWritableData()), &length)) {
        table.SetLength(0);
    }
    return table;
}

GBuffer GFReadStandaloneSfnt(const GFFontImp& font) {
    constexpr uint32_t kCollection = GFourCharacters("ttcf");
    constexpr uint32_t kTrueType = 0x00010000;
    GBuffer file = GFReadFaceData(font);
    if (Read32(file, 0) != kCollection) return file;

    GArray<uint32_t> tags;
    FT_ULong count = 0;
    FT_Sfnt_Table_Info(font.GetFace(), 0, nullptr, &count);
    for (FT_UInt i = 0; i < count; ++i) {
        FT_ULong tag = 0;
        FT_ULong length = 0;
        if (FT_Sfnt_Table_Info(font.GetFace(), i, &tag, &length) == 0) tags.Append(static_cast<uint32_t>(tag));
    }

    const auto tables = static_cast<uint32_t>(tags.GetCount());
    const uint32_t power = std::bit_floor(tables);
    GBuffer out;
    AppendBig(out, kTrueType, 4);
    AppendBig(out, tables, 2);
    AppendBig(out, power * 16, 2);
    AppendBig(out, static_cast<uint32_t>(std::bit_width(power)) - (power ? 1 : 0), 2);
    AppendBig(out, (tables - power) * 16, 2);
    GBuffer body;
    const uint32_t bodyStart = 12 + tables * 16;
    for (const uint32_t tag : tags) {
        const GBuffer table = GFReadSfntTable(font, tag);
        AppendBig(out, tag, 4);
        AppendBig(out, GetChecksum(table), 4);
        AppendBig(out, bodyStart + static_cast<uint32_t>(body.GetLength()), 4);
        AppendBig(out, static_cast<uint32_t>(table.GetLength()), 4);
        body += table;
        while (body.GetLength() % 4 != 0) body.AppendByte(0);
    }
    out += body;
    return out;
}

bool GFGetType1Lengths(const GBuffer& program, int32_t& length1, int32_t& length2, int32_t& length3) {
    constexpr std::string_view kEncryptedPart = "eexec";
    const int32_t word = program.Find(GBuffer(kEncryptedPart));
    if (word < 0) return false;
    length1 = word + static_cast<int32_t>(kEncryptedPart.size());
    while (length1 < program.GetLength() && IsSpace(program[length1])) ++length1;
    const int32_t trailer = FindTrailer(program, length1);
    length2 = trailer - length1;
    length3 = program.GetLength() - trailer;
    return true;
}

GBuffer GFCleanType1(GBuffer program) {
    constexpr int32_t kTested = 4;  // that many digits at its start make the encrypted part text
    if (!program.IsEmpty() && program[0] == 0x80) program = JoinSegments(program);
    int32_t clear = 0;
    int32_t encrypted = 0;
    int32_t trailer = 0;
    if (!GFGetType1Lengths(program, clear, encrypted, trailer) || encrypted < kTested) return program;
    for (int32_t i = clear; i < clear + kTested; ++i) {
        if (GHexDigit(program[i]) < 0) return program;
    }
    int32_t wordEnd = clear;
    while (IsSpace(program[wordEnd - 1])) --wordEnd;
    GBuffer cleaned = program.Substring(0, wordEnd);
    cleaned.AppendByte('\n');
    cleaned += DecodeHex(program, clear, clear + encrypted);
    cleaned += program.Substring(clear + encrypted);
    return cleaned;
}
