#include "platform/files/GFileOutStream.h"

#include "platform/files/GFileSystem.h"

GFileOutStream::GFileOutStream(const GPathName& path, bool truncate)
    : owned_(std::make_unique<GFileBase<PUNIXFileImp>>(path)), file_(owned_.get()) {
    if (!GFileSystem::IsExistingFile(path)) GFileSystem::CreateFile(path);
    file_->Open(kOpenWrite | kOpenCreate | (truncate ? kOpenTruncate : 0));
}

GFileOutStream::GFileOutStream(GFileBase<PUNIXFileImp>* file) : file_(file) {
    Rewind();
}

GFileOutStream::~GFileOutStream() = default;

int32_t GFileOutStream::Write(const GBuffer& data) {
    return file_->Write(data);
}

int64_t GFileOutStream::Seek(int64_t delta) {
    const int64_t old = file_->GetPosition();
    const int64_t position = old + delta < 0 ? 0 : old + delta;
    file_->SetCachedPosition(position);
    return position - old;
}

void GFileOutStream::Rewind() {
    file_->SetCachedPosition(0);
}

int64_t GFileOutStream::GetLength() {
    return file_->GetSize();
}
