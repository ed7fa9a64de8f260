#include "pdf/file/storage/GAPDFFile.h"

#include <algorithm>
#include <string_view>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/GAException.h"

namespace {

constexpr int32_t kHeaderWindow = 1048;
constexpr int64_t kEndWindow = 1024;
constexpr int32_t kOffsetWindow = 15;
constexpr int32_t kTrailerBlock = 4096;

// Old PostScript comments may carry the PDF mark: "%!PS-Adobe-3.0 PDF-1.3".
size_t FindPostScriptHeader(std::string_view start) {
    const size_t header = start.find("%!PS-Adobe-");
    if (header == std::string_view::npos) return header;
    const size_t mark = start.find(" PDF-", header);
    const size_t nextComment = start.find('%', header + 1);
    return mark != std::string_view::npos && mark < nextComment ? header : std::string_view::npos;
}

// Storage in blocks fills files up with zeros. If they counted as damage, nothing could be appended to such a file, and
// every save would cost its signatures.
int64_t SkipPadding(GAPDFFile& file, int64_t end) {
    for (GBuffer bytes; end > 0;) {
        const int64_t start = std::max<int64_t>(end - kTrailerBlock, 0);
        file.Seek(start);
        file.Read(bytes, static_cast<int32_t>(end - start));
        const size_t last = bytes.GetView().find_last_not_of('\0');
        if (last != std::string_view::npos) return start + static_cast<int64_t>(last) + 1;
        end = start;
    }
    return 0;
}

}  // namespace

int64_t GAPDFFile::CheckHeader() {
    if (headerOffset_ >= 0) return headerOffset_;
    GBuffer bytes;
    Seek(0);
    Read(bytes, kHeaderWindow);
    const std::string_view start = bytes.GetView();
    size_t header = start.find("%PDF-");
    if (header == std::string_view::npos) header = FindPostScriptHeader(start);
    if (header == std::string_view::npos) throw GASimpleException(kGAErrorNoHeader);
    headerOffset_ = static_cast<int64_t>(header);
    return headerOffset_;
}

int64_t GAPDFFile::FindLastStartXRef(int64_t end) {
    end = SkipPadding(*this, end);
    const int64_t start = std::max<int64_t>(end - kEndWindow, 0);
    GBuffer bytes;
    Seek(start);
    Read(bytes, static_cast<int32_t>(end - start));
    const size_t found = bytes.GetView().rfind("startxref");
    if (found == std::string_view::npos) throw GASimpleException(kGAErrorNoTrailer);
    return start + static_cast<int64_t>(found);
}

int64_t GAPDFFile::FindStartXRef(int64_t end) {
    constexpr int64_t kKeywordAndLineEnd = 10;
    const int64_t keyword = FindLastStartXRef(end);
    GBuffer number;
    Seek(keyword + kKeywordAndLineEnd);
    const int64_t offset = Read(number, kOffsetWindow) > 0 ? number.ToInt64() : 0;
    if (offset <= 0) throw GASimpleException(kGAErrorNoTrailer);
    return offset;
}

int64_t GAPDFFile::FindTrailer(int64_t end) {
    constexpr std::string_view kKeyword = "trailer";
    const int64_t section = FindStartXRef(end);
    const int64_t header = CheckHeader();
    if (section >= GetSize() - header) return 0;
    GBuffer block;
    for (int64_t position = section + header;;) {
        Seek(position);
        if (Read(block, kTrailerBlock) < static_cast<int32_t>(kKeyword.size())) return 0;
        const size_t found = block.GetView().find(kKeyword);
        if (found != std::string_view::npos) return position + static_cast<int64_t>(found + kKeyword.size());
        position += block.GetLength() - static_cast<int64_t>(kKeyword.size()) + 1;
    }
}
