#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/memory/GBuffer.h"

class GAPDFFile;

// Looks at the bytes of a file by their position, in any order: a window of a mebibyte moves to where they are asked
// for. Whoever walks through a file reads each byte once and leaps over what it knows to be data.
class GAFileWindow {
  public:
    explicit GAFileWindow(GAPDFFile& file);

    // The byte at a position; -1 behind the end.
    int At(int64_t position) {
        const auto distance = static_cast<uint64_t>(position - start_);
        return distance < size_ || Load(position) ? bytes_[position - start_] : -1;
    }
    // Goes behind the word when it stands at the position.
    bool Take(int64_t& position, std::string_view word);
    // Goes behind white space: NUL, tab, line ends, form feed and space. False when there is none.
    bool SkipSpace(int64_t& position);
    // Replaces out by the bytes at hand from the position on, at most max.
    void Copy(int64_t position, GBuffer& out, int32_t max);

    int64_t GetFileSize() const { return fileSize_; }

  private:
    bool Load(int64_t position);

    GAPDFFile& file_;
    const int64_t fileSize_;
    GBuffer read_;
    const uint8_t* bytes_ = nullptr;
    int64_t start_ = 0;
    uint64_t size_ = 0;
};
