#include "platform/files/GTemporaryFile.h"

#include "foundation/messages/GException.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXFileSystem.h"

namespace {

constexpr int32_t kBufferSize = 1048576;

GPathName MakeFile(const GPathName& folder) {
    GPathName path;
    GFileSystem::CreateUniqueFile(folder.Combine(".SavingDoc_XXXXXXXXX"), path);
    return path;
}

GSharedFile Open(const GPathName& path) {
    auto file = std::make_shared<GFileBase<PUNIXFileImp>>(path);
    file->Open(kOpenRead | kOpenWrite | kOpenTruncate);
    return file;
}

}  // namespace

GTemporaryFile::GTemporaryFile(const GPathName& folder)
    : path_(MakeFile(folder)), file_(Open(path_)), direct_(file_.get()), out_(direct_, kBufferSize) {}

GTemporaryFile::~GTemporaryFile() {
    if (!path_.IsEmpty()) GFileSystem::TryDelete(path_);
}

std::unique_ptr<GInStream> GTemporaryFile::NewInStream() {
    out_.Flush();
    return std::make_unique<GFileInStream>(file_);
}

void GTemporaryFile::Replace(const GPathName& target) {
    out_.Flush();
    file_->SyncToDisk();
    // A target that is made here shows which permissions new files get.
    const bool isNew = GFileSystem::CreateFile(target);
    try {
        PUNIXFileSystem::SetMode(path_, PUNIXFileSystem::Look(target, true).mode);
        PUNIXFileSystem::Rename(path_, target, true);
    } catch (const GException&) {
        if (isNew) GFileSystem::TryDelete(target);
        throw;
    }
    path_.Clear();
}
