#include "pdf/file/storage/GANativePDFFile.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GExceptionContext.h"
#include "foundation/streams/GPartialInStream.h"
#include "platform/files/GFileInStream.h"

GANativePDFFile::GANativePDFFile(const GPathName& path)
    : _path(path), _file(std::make_shared<GFileBase<PUNIXFileImp>>(path)) {
    GExceptionContextScope context(path);
    _file->Open(kOpenRead | kOpenWrite);
}

std::unique_ptr<GInStream> GANativePDFFile::NewPartialInStream(int64_t offset) {
    return std::make_unique<GPartialInStream>(std::make_unique<GFileInStream>(_file), offset, -1);
}

int64_t GANativePDFFile::GetSize() {
    GExceptionContextScope context(_path);
    return _file->GetSize();
}

int64_t GANativePDFFile::Tell() {
    return _file->GetPosition();
}

void GANativePDFFile::Seek(int64_t position) {
    _file->SetCachedPosition(position);
}

int32_t GANativePDFFile::Read(GBuffer& out, int32_t count) {
    const int32_t read = _file->Read(out, count);
    return read > 0 ? read : -1;
}

int32_t GANativePDFFile::Write(const GBuffer& data) {
    const int32_t written = _file->Write(data);
    return written > 0 ? written : -1;
}
