#include "platform/files/GFileSystem.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <string>
#include <string_view>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GExceptionContext.h"
#include "foundation/text/GDateTime.h"
#include "platform/GPlatformErrors.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GFileFormat.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileType.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/files/GTemporaryFile.h"
#include "platform/system/PUNIXFileSystem.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

constexpr uint32_t kNewFileMode = 0666;  // less what the user's mask takes away
constexpr uint32_t kPrivateFileMode = 0600;

template <class Question>
bool IsTrueWithoutFailure(const GPathName& path, Question question) {
    if (path.IsRelative()) return false;
    try {
        return question(path);
    } catch (const GException&) {
        return false;
    }
}

PItem LookForExisting(const GPathName& path) {
    GFileSystem::CheckAbsolute(path);
    const PItem item = PUNIXFileSystem::Look(path, true);
    if (!item.exists) {
        const GExceptionContextScope context(path);
        throw GSimpleException(kErrorItemNotFound);
    }
    return item;
}

void MakeParent(const GPathName& path) {
    const GPathName parent = path.GetParent();
    if (!GFileSystem::IsFolder(parent)) GFileSystem::CreateFolder(parent);
}

[[noreturn]] void FailAsDuplicate(const GPathName& path) {
    const GExceptionContextScope context(path);
    throw GSimpleException(kErrorDuplicateItem);
}

// The run of "X" that a unique name replaces. Templates put theirs behind the name of a user's file, which may have an
// "X" of its own, so the last one counts.
struct Run {
    size_t start;
    size_t length;
};

Run FindRun(std::string_view name) {
    const size_t marked = name.rfind("_X");
    size_t start = marked == name.npos ? name.rfind('X') : marked + 1;
    if (marked == name.npos) start = name.find_last_not_of('X', start) + 1;
    return {start, std::min(name.find_first_not_of('X', start), name.size()) - start};
}

}  // namespace

void GFileSystem::CheckAbsolute(const GPathName& path) {
    if (path.IsRelative()) throw GSimpleException(kErrorInvalidPath);
}

bool GFileSystem::IsFile(const GPathName& path) {
    CheckAbsolute(path);
    const PItem item = PUNIXFileSystem::Look(path, true);
    return item.exists ? !item.isFolder : PUNIXFileSystem::Look(path, false).exists;
}

bool GFileSystem::IsFolder(const GPathName& path) {
    CheckAbsolute(path);
    return PUNIXFileSystem::Look(path, true).isFolder;
}

bool GFileSystem::IsExistingFile(const GPathName& path) {
    return IsTrueWithoutFailure(path, IsFile);
}

bool GFileSystem::IsExistingFolder(const GPathName& path) {
    return IsTrueWithoutFailure(path, IsFolder);
}

bool GFileSystem::IsHidden(const GPathName& path) {
    CheckAbsolute(path);
    return path.GetFileName().GetBytes().GetView().starts_with('.');
}

bool GFileSystem::IsBundle(const GPathName& path) {
    if (!IsFolder(path)) return false;
    const GString extension = path.GetExtension();
    for (const char* known : {"app", "bundle", "pkg", "mpkg"})
        if (extension == known) return true;
    return IsFile(path.Combine("Contents/PkgInfo"));
}

bool GFileSystem::IsFileOfFormat(const GPathName& path, int32_t kind) {
    if (!IsFile(path)) return false;
    GFileInStream stream(path);
    return GDetectFileFormat(stream, kind);
}

bool GFileSystem::CreateFolder(const GPathName& path) {
    CheckAbsolute(path);
    if (path.GetPathString() == "/") return false;
    MakeParent(path);
    if (PUNIXFileSystem::MakeFolder(path)) return true;
    if (!IsFolder(path)) FailAsDuplicate(path);
    return false;
}

bool GFileSystem::CreateFile(const GPathName& path) {
    CheckAbsolute(path);
    MakeParent(path);
    if (PUNIXFileSystem::MakeFile(path, kNewFileMode)) return true;
    if (!IsFile(path)) FailAsDuplicate(path);
    return false;
}

bool GFileSystem::CreateFileOfType(GPathName& path, const GFileType* type, bool setExtension) {
    if (type && setExtension) path.SetExtension(type->GetExtension());
    return CreateFile(path);
}

// Tries numbers until one is free. Every process begins elsewhere and goes on where it stopped, so that names are
// rarely met twice.
void GFileSystem::CreateUniqueFile(const GPathName& nameTemplate, GPathName& out, const GFileType* type,
                                   bool setExtension) {
    static std::atomic<uint32_t> next = PUNIXFileSystem::GetRandomNumber();
    constexpr size_t kMostDigits = 9;

    CheckAbsolute(nameTemplate);
    MakeParent(nameTemplate);

    std::string name(nameTemplate.GetFileName().GetBytes().GetView());
    const int32_t baseLength = nameTemplate.GetBaseName().GetBytes().GetLength();
    if (name.find('X') == name.npos) name.insert(static_cast<size_t>(baseLength), "XXXXX");
    const Run run = FindRun(name);
    uint32_t limit = 1;
    for (size_t i = 0; i < std::min(run.length, kMostDigits); ++i) limit *= 10;
    for (uint32_t tries = 0; tries < limit; ++tries) {
        const std::string number = std::to_string(next++ % limit);
        name.replace(run.start, run.length, std::string(run.length - number.size(), '0') + number);
        out = nameTemplate;
        out.SetFileName(GString(name.c_str(), GUTF8Encoding::GetGlobal(), true));
        if (type && setExtension) out.SetExtension(type->GetExtension());
        if (PUNIXFileSystem::MakeFile(out, kPrivateFileMode)) return;
    }
    out.Clear();
    throw GSimpleException(kErrorNoUniqueName);
}

void GFileSystem::CreateSymbolicLink(const GPathName& link, const GPathName& target) {
    CheckAbsolute(link);
    const GExceptionContextScope context(kMessageLinking, link, target);
    if (IsExistingFile(link)) throw GSimpleException(kErrorDuplicateItem);
    PUNIXFileSystem::MakeLink(link, target);
}

bool GFileSystem::Delete(const GPathName& path) {
    if (IsFolder(path)) {
        const GExceptionContextScope context(path);
        throw GSimpleException(kErrorItemIsFolder);
    }
    return PUNIXFileSystem::Remove(path);
}

bool GFileSystem::TryDelete(const GPathName& path) {
    return IsTrueWithoutFailure(path, [](const GPathName& item) {
        Delete(item);
        return true;
    });
}

void GFileSystem::Copy(const GPathName& source, const GPathName& destination, bool replace, bool followLinks) {
    CheckAbsolute(source);
    CheckAbsolute(destination);
    const GExceptionContextScope context(kMessageCopying, source, destination);
    const GPathName from = followLinks ? ResolveLinkOrAlias(source) : source;
    const GPathName to = followLinks ? ResolveLinkOrAlias(destination) : destination;

    const PItem old = PUNIXFileSystem::Look(to, false);
    if (old.exists && (!replace || old.isFolder || (!old.isAlias && IsSameFile(from, to))))
        throw GSimpleException(kErrorDuplicateItem);
    try {
        GTemporaryFile copy(to.GetParent());
        if (PUNIXFileSystem::Look(from, false).isAlias) {
            copy.BecomeLink(PUNIXFileSystem::ReadLink(from));
        } else {
            GFileInStream content(from);
            GCopyStream(content, copy.GetOutStream());
        }
        copy.MoveTo(to, replace);
    } catch (const PUNIXSystemException& failure) {
        PUNIXFileSystem::Fail(failure.GetErrorNumber(), from);
    }
}

void GFileSystem::Rename(GPathName& path, const GString& newName, const GFileType* type, bool setExtension) {
    GPathName target = path;
    target.SetFileName(newName);
    if (type && setExtension) target.SetExtension(type->GetExtension());
    const GPathName old = path;
    const GExceptionContextScope context(kMessageMoving, old, target);
    if (!IsExistingFile(path)) throw GSimpleException(kErrorItemNotFound);
    PUNIXFileSystem::Rename(path, target, false);
    path = target;
}

bool GFileSystem::IsAlias(const GPathName& path) {
    CheckAbsolute(path);
    return PUNIXFileSystem::Look(path, false).isAlias;
}

bool GFileSystem::ResolveAlias(const GPathName& path, GPathName& target) {
    const bool isAlias = IsAlias(path);
    const GPathName resolved = isAlias ? PUNIXFileSystem::Resolve(path) : path;
    target.Clear();
    LookForExisting(isAlias && resolved.IsEmpty() ? path : resolved);
    target = resolved;
    return isAlias;
}

GPathName GFileSystem::ResolveLinkOrAlias(const GPathName& path) {
    if (!IsAlias(path)) return path;
    const GPathName target = PUNIXFileSystem::Resolve(path);
    if (!target.IsEmpty()) return target;
    const GPathName text = PUNIXFileSystem::ReadLink(path);
    return text.IsRelative() ? path.GetParent().Combine(text) : text;
}

void GFileSystem::ReadSymbolicLink(const GPathName& path, GPathName& text) {
    CheckAbsolute(path);
    text = PUNIXFileSystem::ReadLink(path);
}

bool GFileSystem::IsSameFile(const GPathName& a, const GPathName& b, bool) {
    CheckAbsolute(a);
    CheckAbsolute(b);
    const PItem first = PUNIXFileSystem::Look(a, true);
    const PItem second = PUNIXFileSystem::Look(b, true);
    return first.exists && second.exists && first.device == second.device && first.number == second.number;
}

GDateTime GFileSystem::GetModificationDate(const GPathName& path) {
    const time_t modified = LookForExisting(path).modified;
    tm fields = {};
    gmtime_r(&modified, &fields);
    GDateTime date;
    date.SetLocal(fields.tm_mday, fields.tm_mon + 1, fields.tm_year + 1900, fields.tm_hour, fields.tm_min,
                  fields.tm_sec, true);
    return date;
}

bool GFileSystem::IsNewer(const GPathName& a, const GPathName& b) {
    const PItem one = LookForExisting(a), other = LookForExisting(b);
    return std::pair(one.modified, one.modifiedNanoseconds) > std::pair(other.modified, other.modifiedNanoseconds);
}

const GFileType* GFileSystem::GetFileType(const GPathName& path) {
    CheckAbsolute(path);
    return GFileType::FindByExtension(path.GetExtension());
}

void GFileSystem::SetFileType(const GPathName& path, const GFileType& type, bool setExtension) {
    GPathName item = path;
    if (IsAlias(path)) ResolveAlias(path, item);
    if (setExtension && item.GetExtension() != type.GetExtension())
        Rename(item, item.GetFileName(), &type, true);
    else if (!IsExistingFile(item))
        throw GSimpleException(kErrorItemIsFolder);
}

int32_t GFileSystem::GetLockState(const GPathName& path) {
    LookForExisting(path);
    return PUNIXFileSystem::IsOnReadOnlyVolume(path) ? kVolumeLocked : kWritable;
}

bool GFileSystem::IsWritable(const GPathName& path) {
    return (LookForExisting(path).mode & 0200) && PUNIXFileSystem::MayWrite(path);
}

void GFileSystem::SetWritable(const GPathName& path, bool writable) {
    const uint32_t mode = LookForExisting(path).mode;
    const uint32_t wanted = writable ? mode | 0200 : mode & ~0200u;
    if (mode != wanted) PUNIXFileSystem::SetMode(path, wanted);
}

bool GFileSystem::IsInUse(const GPathName& path) {
    return GetLockState(path) != kWritable || PUNIXFileImp::IsLockedByOther(path);
}

void GFileSystem::GetPermissions(const GPathName& path, int32_t permissionClass, bool* read, bool* write,
                                 bool* execute) {
    const PItem item = LookForExisting(path);
    if (permissionClass == kThisProcess) permissionClass = PUNIXFileSystem::GetOwnClass(item);
    const uint32_t bits = item.mode >> (permissionClass == kOwner ? 6 : permissionClass == kGroup ? 3 : 0);
    if (read) *read = bits & 4;
    if (write) *write = bits & 2;
    if (execute) *execute = bits & 1;
}

void GFileSystem::SetPermissions(const GPathName& path, int32_t classes, bool read, bool write, bool execute) {
    const PItem item = LookForExisting(path);
    if (classes & kThisProcess) classes |= PUNIXFileSystem::GetOwnClass(item);
    const uint32_t bits = (read ? 4 : 0) | (write ? 2 : 0) | (execute ? 1 : 0);
    uint32_t mode = item.mode;
    for (const auto& [permissionClass, shift] : {std::pair(kOwner, 6), std::pair(kGroup, 3), std::pair(kOther, 0)})
        if (classes & permissionClass) mode = (mode & ~(7u << shift)) | bits << shift;
    if (mode != item.mode) PUNIXFileSystem::SetMode(path, mode);
}

GPathName GFileSystem::GetExecutablePath() {
    return PUNIXFileSystem::GetExecutable();
}

GPathName GFileSystem::GetTraceFolder() {
    return GSpecialFolder(kFolderTemporary).Combine("TessaryDebug");
}
