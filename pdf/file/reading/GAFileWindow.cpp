#include "pdf/file/reading/GAFileWindow.h"

#include <algorithm>

#include "pdf/file/storage/GAPDFFile.h"

GAFileWindow::GAFileWindow(GAPDFFile& file) : file_(file), fileSize_(file.GetSize()) {}

bool GAFileWindow::Load(int64_t position) {
    constexpr int32_t kWindow = 1024 * 1024;
    // Words are looked at more than once, also those that lie across the end of a window.
    constexpr int64_t kKeptBefore = 256;
    if (position < 0 || position >= fileSize_) return false;
    start_ = std::max<int64_t>(position - kKeptBefore, 0);
    file_.Seek(start_);
    size_ = std::max(file_.Read(read_, kWindow), 0);
    bytes_ = read_.GetBytes();
    return static_cast<uint64_t>(position - start_) < size_;
}

bool GAFileWindow::Take(int64_t& position, std::string_view word) {
    for (size_t i = 0; i < word.size(); ++i) {
        if (At(position + static_cast<int64_t>(i)) != static_cast<uint8_t>(word[i])) return false;
    }
    position += static_cast<int64_t>(word.size());
    return true;
}

bool GAFileWindow::SkipSpace(int64_t& position) {
    const int64_t start = position;
    for (int c = At(position); c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == 0;) {
        c = At(++position);
    }
    return position > start;
}

void GAFileWindow::Copy(int64_t position, GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (At(position) == -1) return;
    const int64_t count = std::min<int64_t>(max, start_ + static_cast<int64_t>(size_) - position);
    out.AppendBytes(bytes_ + (position - start_), static_cast<int32_t>(count));
}
