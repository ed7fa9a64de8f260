#include "platform/files/GTemporaryFile.h"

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

// The user's mask can't be read without changing it, and a folder may have rules of its own: so a file is made to see.
uint32_t FindModeOfNewFiles(const GPathName& uniqueName) {
    GPathName sample = uniqueName;
    sample.SetFileName(uniqueName.GetFileName() + ".mode");
    if (!GFileSystem::CreateFile(sample)) return PUNIXFileSystem::Look(uniqueName, false).mode;
    const uint32_t mode = PUNIXFileSystem::Look(sample, false).mode;
    PUNIXFileSystem::Remove(sample);
    return mode;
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

void GTemporaryFile::BecomeLink(const GPathName& text) {
    PUNIXFileSystem::Remove(path_);
    PUNIXFileSystem::MakeLink(path_, text);
}

void GTemporaryFile::MoveTo(const GPathName& target, bool replace) {
    out_.Flush();
    if (!GFileSystem::IsAlias(path_)) TakeOverAccess(target);
    file_->SyncToDisk();
    PUNIXFileSystem::Rename(path_, target, replace);
    path_.Clear();
    PUNIXFileSystem::SyncFolder(target.GetParent());
}

void GTemporaryFile::TakeOverAccess(const GPathName& target) const {
    const PItem old = PUNIXFileSystem::Look(target, false);
    if (!old.exists || old.isAlias) return PUNIXFileSystem::TryToSetMode(path_, FindModeOfNewFiles(path_));
    PUNIXFileSystem::TryToSetOwner(path_, old.owner, old.group);
    // Before the mode, whose bits for the group limit the access list where there is one.
    PUNIXFileSystem::CopyAttributes(target, path_);
    PUNIXFileSystem::TryToSetMode(path_, old.mode);
}
