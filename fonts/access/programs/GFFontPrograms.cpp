#include "fonts/access/programs/GFFontPrograms.h"

#include <freetype/freetype.h>
#include <freetype/ftfntfmt.h>
#include <freetype/tttables.h>

#include <algorithm>
#include <bit>
#include <optional>
#include <string_view>

#include "fonts/access/programs/GFFontImp.h"
#include "fonts/formats/cff/GFType1Text.h"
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

void StoreBig(GBuffer& out, int32_t at, uint32_t value) {
    for (int32_t i = 0; i < 4; ++i) out.GetWritableData()[at + i] = static_cast<char>(value >> (24 - 8 * i));
}

// The first of the zeros that end a Type 1 font, with their line ends; the end of the program when there are none. They
// should be 512: a few more are the end of the encrypted part.
int32_t FindTrailer(const GBuffer& program, int32_t from) {
    constexpr int32_t kFewestZeros = 400;
    constexpr int32_t kUsualZeros = 512;
    constexpr int32_t kMostByChance = 8;
    int32_t zeros = 0;
    int32_t start = 0;
    int32_t usualStart = 0;
    for (int32_t i = program.GetLength() - 1; i >= from; --i) {
        if (program[i] == '0') {
            start = i;
            if (++zeros <= kUsualZeros) usualStart = i;
        } else if (!IsSpace(program[i])) {
            if (zeros >= kFewestZeros) break;
            zeros = 0;
        }
    }
    if (zeros < kFewestZeros) return program.GetLength();
    return zeros <= kUsualZeros + kMostByChance ? usualStart : start;
}

// Whether the encrypted part is written in hexadecimal digits, which its first four bytes tell.
bool IsHexText(std::string_view part) {
    constexpr size_t kTested = 4;
    return part.size() >= kTested &&
           std::ranges::all_of(part.substr(0, kTested), [](char c) { return GHexDigit(c) >= 0; });
}

// Where the three parts of a Type 1 program meet.
struct Type1Parts {
    int32_t encrypted = 0;
    int32_t trailer = 0;
    bool isHex = false;
};

std::optional<Type1Parts> FindParts(const GBuffer& program) {
    // The word alone may also stand in a comment.
    const std::string_view text = program.GetView();
    constexpr std::string_view kWord = "eexec";
    const size_t phrase = text.find("currentfile eexec");
    const size_t word = text.find(kWord, phrase == text.npos ? 0 : phrase);
    if (word == text.npos) return {};
    auto start = static_cast<int32_t>(word + kWord.size());
    while (start < program.GetLength() && IsSpace(program[start])) ++start;
    const int32_t trailer = FindTrailer(program, start);
    const std::string_view part = text.substr(static_cast<size_t>(start), static_cast<size_t>(trailer - start));
    if (!IsHexText(part)) return Type1Parts{start, trailer, false};
    const bool splitsPair = std::ranges::count_if(part, [](char c) { return GHexDigit(c) >= 0; }) % 2 != 0;
    return Type1Parts{start, trailer + (splitsPair && trailer < program.GetLength()), true};
}

// PC files put 0x80, a kind and a length, lowest byte first, before each segment. This takes them out, and tells the
// parts by them where there is a binary one.
std::optional<Type1Parts> JoinSegments(GBuffer& program) {
    constexpr uint8_t kMarker = 0x80;
    constexpr uint8_t kBinary = 2;
    constexpr int32_t kHeader = 6;
    if (program.IsEmpty() || program[0] != kMarker) return {};
    GBuffer joined;
    std::optional<Type1Parts> parts;
    for (int32_t at = 0; at + kHeader <= program.GetLength() && program[at] == kMarker && program[at + 1] <= kBinary;) {
        const bool isBinary = program[at + 1] == kBinary;
        const int64_t length = __builtin_bswap32(Read32(program, at + 2));
        at += kHeader;
        const int32_t count = GToInt32(std::min<int64_t>(length, program.GetLength() - at));
        if (isBinary) parts = {parts ? parts->encrypted : joined.GetLength(), joined.GetLength() + count, false};
        joined.AppendBytes(program.GetData() + at, count);
        at += count;
    }
    program = std::move(joined);
    return parts;
}

// Of the program as it is afterwards, without headers of segments.
std::optional<Type1Parts> TakeApart(GBuffer& program) {
    const std::optional<Type1Parts> stated = JoinSegments(program);
    return stated ? stated : FindParts(program);
}

GArray<uint32_t> GetTableTags(FT_Face face) {
    GArray<uint32_t> tags;
    FT_ULong count = 0;
    FT_Sfnt_Table_Info(face, 0, nullptr, &count);
    int64_t total = 0;
    for (FT_UInt i = 0; i < count; ++i) {
        FT_ULong tag = 0;
        FT_ULong length = 0;
        if (FT_Sfnt_Table_Info(face, i, &tag, &length)) continue;
        tags.Append(static_cast<uint32_t>(tag));
        // Tables may overlap, and so be far more than the file.
        total += static_cast<int64_t>(length);
        if (total > kMaxFontBytes) throw GFException(kGFFormatNotSupported);
    }
    return tags;
}

GBuffer MakeSfntHeader(uint32_t version, uint32_t tables) {
    const uint32_t power = std::bit_floor(tables);
    GBuffer header;
    AppendBig(header, version, 4);
    AppendBig(header, tables, 2);
    AppendBig(header, power * 16, 2);
    AppendBig(header, static_cast<uint32_t>(std::bit_width(power)) - (power ? 1 : 0), 2);
    AppendBig(header, (tables - power) * 16, 2);
    return header;
}

}  // namespace

std::unique_ptr<GInStream> GFOpenBytes(GBuffer&& bytes) {
    return std::make_unique<GMemoryInStream>(std::move(bytes));
}

GBuffer GFReadFaceData(const GFFontImp& font) {
    GBuffer data = GFBorrowFaceData(font.GetFace());
    return data.IsOwned() ? std::move(data) : GBuffer(data.GetView());
}

GBuffer GFBorrowFaceData(FT_FaceRec_* face) {
    const FT_Stream stream = face->stream;
    const int32_t size = GToInt32(static_cast<int64_t>(stream->size));
    if (!stream->read) return GBuffer::Borrow(stream->base, size);
    GBuffer data;
    data.SetLength(size);
    const unsigned long count = stream->read(stream, 0, reinterpret_cast<unsigned char*>(data.GetWritableData()),
                                             static_cast<unsigned long>(size));
    data.SetLength(GToInt32(static_cast<int64_t>(count)));
    return data;
}

bool GFHasSfntTable(const GFFontImp& font, uint32_t tag) {
    FT_ULong length = 0;
    return FT_Load_Sfnt_Table(font.GetFace(), tag, 0, nullptr, &length) == 0 && length > 0;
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

// The table 'head' has a field that brings the sum of the whole file to a fixed number. Its own sum is taken without.
GBuffer GFReadStandaloneSfnt(const GFFontImp& font) {
    constexpr uint32_t kTrueType = 0x00010000;
    constexpr uint32_t kFileSum = 0xB1B0AFBA;
    constexpr int32_t kAdjustmentInHead = 8;
    if (Read32(GFBorrowFaceData(font.GetFace()), 0) != GFourCharacters("ttcf")) return GFReadFaceData(font);

    const GArray<uint32_t> tags = GetTableTags(font.GetFace());
    const bool isTrueType = std::string_view(FT_Get_Font_Format(font.GetFace())) == "TrueType";
    GBuffer out =
        MakeSfntHeader(isTrueType ? kTrueType : GFourCharacters("OTTO"), static_cast<uint32_t>(tags.GetCount()));
    const int32_t bodyStart = out.GetLength() + tags.GetCount() * 16;
    GBuffer body;
    int32_t adjustmentAt = 0;
    for (const uint32_t tag : tags) {
        GBuffer table = GFReadSfntTable(font, tag);
        const int32_t start = bodyStart + body.GetLength();
        if (tag == GFourCharacters("head") && table.GetLength() >= kAdjustmentInHead + 4) {
            StoreBig(table, kAdjustmentInHead, 0);
            adjustmentAt = start + kAdjustmentInHead;
        }
        AppendBig(out, tag, 4);
        AppendBig(out, GetChecksum(table), 4);
        AppendBig(out, static_cast<uint32_t>(start), 4);
        AppendBig(out, static_cast<uint32_t>(table.GetLength()), 4);
        body += table;
        while (body.GetLength() % 4 != 0) body.AppendByte(0);
    }
    out += body;
    if (adjustmentAt) StoreBig(out, adjustmentAt, kFileSum - GetChecksum(out));
    return out;
}

bool GFGetType1Lengths(const GBuffer& program, int32_t& length1, int32_t& length2, int32_t& length3) {
    GBuffer joined = GBuffer::Borrow(program.GetData(), program.GetLength());
    const std::optional<Type1Parts> parts = TakeApart(joined);
    if (!parts) return false;
    length1 = parts->encrypted;
    length2 = parts->trailer - parts->encrypted;
    length3 = joined.GetLength() - parts->trailer;
    return true;
}

GBuffer GFCleanType1(GBuffer program) {
    const std::optional<Type1Parts> parts = TakeApart(program);
    if (!parts || !parts->isHex) return program;
    int32_t wordEnd = parts->encrypted;
    while (IsSpace(program[wordEnd - 1])) --wordEnd;
    GBuffer cleaned = program.Substring(0, wordEnd);
    cleaned.AppendByte('\n');
    cleaned += GFDecodeType1Hex(program.Substring(parts->encrypted, parts->trailer - parts->encrypted).GetView());
    cleaned += program.Substring(parts->trailer);
    return cleaned;
}
