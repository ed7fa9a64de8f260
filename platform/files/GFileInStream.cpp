#include "platform/files/GFileInStream.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

GFileInStream::GFileInStream(const GPathName& path) : file_(std::make_shared<GFileBase<PUNIXFileImp>>(path)) {
    file_->Open(kOpenRead);
}

GFileInStream::GFileInStream(GSharedFile file) : file_(std::move(file)) {}

std::unique_ptr<GInStream> GFileInStream::Clone() {
    return std::make_unique<GFileInStream>(*this);
}

int32_t GFileInStream::Read(GBuffer& out, int32_t max) {
    const GLeafLock lock(file_->GetMutex());
    file_->SetCachedPosition(position_);
    const int32_t count = file_->Read(out, max);
    if (count <= 0) return -1;
    position_ += count;
    return count;
}

int64_t GFileInStream::Skip(int64_t count) {
    const int64_t distance = std::clamp<int64_t>(count, 0, std::max<int64_t>(GetSize() - position_, 0));
    position_ += distance;
    return distance;
}

void GFileInStream::Reset() {
    position_ = 0;
}

int64_t GFileInStream::GetSize() const {
    const GLeafLock lock(file_->GetMutex());
    return file_->GetSize();
}
