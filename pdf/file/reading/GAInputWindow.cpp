#include "pdf/file/reading/GAInputWindow.h"

#include <algorithm>
#include <string>

#include "foundation/streams/GInStream.h"

bool GAInputWindow::ReadMore(int32_t needed) {
    constexpr int32_t kLargestRead = 65536;
    while (end_ - at_ < needed) {
        if (inputEnded_) return false;
        const std::string rest(at_, end_);
        const int32_t count = input_.Read(read_, nextRead_);
        inputEnded_ = count <= 0;
        inputRead_ += std::max(count, 0);
        nextRead_ = std::min(nextRead_ * 4, kLargestRead);

        const bool join = !rest.empty() || inputEnded_;
        if (join) {
            joined_.SetLength(0);
            joined_.AppendBytes(rest.data(), static_cast<int32_t>(rest.size()));
            if (!inputEnded_) joined_ += read_;
        }
        const GBuffer& block = join ? joined_ : read_;
        at_ = block.GetBytes();
        end_ = at_ + block.GetLength();
    }
    return true;
}
