#include "model/interactive/signatures/GONativeSignatureFieldImp.h"

#include <optional>

#include "EncryptionLayer/GCrypt.h"
#include "EncryptionLayer/GPKCS7.h"
#include "foundation/streams/GInStream.h"
#include "foundation/text/GHexText.h"
#include "model/interactive/signatures/GOSignedBytes.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// ByteRange is the forger's to choose. Whatever it leaves out, apart from the signature itself, could be anything.

static std::optional<GOSignedBytes> ReadRanges(const GAObject& ranges, int64_t fileSize) {
    if (ranges.GetType() != GAType::Array || ranges.ToArray().GetCount() != 4) return std::nullopt;
    const auto at = [&](int32_t index) { return ranges.ToArray().GetNumber(index).GetInt64(); };
    const int64_t start = at(0), gapStart = at(1), gapEnd = at(2), rest = at(3);
    const bool isInOrder = start == 0 && gapStart > 0 && gapEnd > gapStart && gapEnd <= fileSize;
    if (!isInOrder || rest < 0 || rest > fileSize - gapEnd) return std::nullopt;
    return GOSignedBytes{gapStart, gapEnd, gapEnd + rest};
}

// Whether the gap is this string in hexadecimal, from bracket to bracket. It may be broken into lines.
static bool IsGapOnly(const GBuffer& contents, const GOSignedBytes& bytes, GAPDFFile& file) {
    const int64_t length = bytes.gapEnd - bytes.gapStart;
    if (length > 3 * int64_t{contents.GetLength()} + 2 || length > INT32_MAX) return false;
    GBuffer gap;
    file.NewPartialInStream(bytes.gapStart)->Read(gap, static_cast<int32_t>(length));
    GBuffer expected("<");
    GHexEncodeText(contents, expected);
    expected.AppendByte('>');
    GBuffer found;
    for (const char c : gap.GetView()) {
        if (!GIsWhitespace(c)) found.AppendByte(c >= 'A' && c <= 'F' ? c - 'A' + 'a' : c);
    }
    return found == expected && gap[0] == '<' && gap[gap.GetLength() - 1] == '>';
}

bool GONativeSignatureFieldImp::Verify() {
    const GADict dict = field_.GetDict();
    if (!dict.IsSet()) return false;
    const GADict value = GAAsDict(dict.Get(GNameKey("V")));
    GAPDFFile* const file = dict.GetDoc().GetFile();
    if (!value.IsSet() || !file || value.Get(GNameKey("Contents")).GetType() != GAType::String) return false;
    const GBuffer contents = value.GetString(GNameKey("Contents")).GetBytes();
    const std::optional<GOSignedBytes> bytes = ReadRanges(value.Get(GNameKey("ByteRange")), file->GetSize());
    if (!bytes || !IsGapOnly(contents, *bytes, *file)) return false;

    const std::unique_ptr<GInStream> content = bytes->NewInStream(*file);
    try {
        return GPKCS7::Parse(*content, contents).Verify();
    } catch (const GCryptException&) {
        return false;
    }
}
