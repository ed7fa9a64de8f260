#include "platform/files/GFileSystemIterator.h"

#include <string>
#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXFileSystem.h"

// The open folders lie on a stack of their own, so that no depth of folders can exhaust that of the program.
struct GFileSystemIterator::Walk {
    struct Level {
        GPathName folder;
        std::vector<PFolderEntry> entries;
        size_t next = 0;
    };

    int32_t yield;
    int32_t descend;
    std::vector<Level> levels;
    GVisitedSet<std::pair<uint64_t, uint64_t>> visited;
    GPathName aliasToFollow;
    GPathName current;

    bool Advance();
    void Enter(const GPathName& folder);
    bool Decide(const GPathName& path, bool isFolder, bool isAlias);
    bool FollowAlias();
};

void GFileSystemIterator::Walk::Enter(const GPathName& folder) {
    if (!GFileSystem::IsExistingFolder(folder)) return;
    const PItem item = PUNIXFileSystem::Look(folder, true);
    if (!visited.Add({item.device, item.number})) return;
    Level level{folder, {}};
    if (PUNIXFileSystem::List(folder, level.entries)) levels.push_back(std::move(level));
}

// Whether the item is yielded; what it leads to is walked next.
bool GFileSystemIterator::Walk::Decide(const GPathName& path, bool isFolder, bool isAlias) {
    const int32_t kind = isFolder ? kItemFolders : isAlias ? kItemAliases : kItemFiles;
    const bool isHidden = GFileSystem::IsHidden(path);
    const auto wants = [&](int32_t options) { return (options & kind) && (!isHidden || (options & kItemHidden)); };

    current = path;
    if (wants(descend)) {
        if (isFolder) Enter(path);
        if (isAlias) aliasToFollow = path;
    }
    return wants(yield);
}

bool GFileSystemIterator::Walk::FollowAlias() {
    const GPathName target = PUNIXFileSystem::Resolve(std::exchange(aliasToFollow, GPathName()));
    return !target.IsEmpty() && Decide(target, GFileSystem::IsExistingFolder(target), false);
}

bool GFileSystemIterator::Walk::Advance() {
    for (;;) {
        if (!aliasToFollow.IsEmpty()) {
            if (FollowAlias()) return true;
            continue;
        }
        while (!levels.empty() && levels.back().next == levels.back().entries.size()) levels.pop_back();
        if (levels.empty()) return false;
        Level& level = levels.back();
        const PFolderEntry entry = level.entries[level.next++];
        GPathName path = level.folder;
        path.AppendComponent(GString(entry.name.c_str(), GUTF8Encoding::GetGlobal(), true));
        if (Decide(path, entry.isFolder, entry.isAlias)) return true;
    }
}

GFileSystemIterator::GFileSystemIterator() = default;
GFileSystemIterator::GFileSystemIterator(GFileSystemIterator&&) noexcept = default;
GFileSystemIterator::~GFileSystemIterator() = default;

GFileSystemIterator::GFileSystemIterator(const GPathName& folder, int32_t yield, int32_t descend)
    : walk_(std::make_unique<Walk>()) {
    GFileSystem::CheckAbsolute(folder);
    walk_->yield = yield;
    walk_->descend = descend;
    walk_->Enter(folder);
    Next();
}

const GPathName* GFileSystemIterator::GetCurrent() const {
    return walk_ ? &walk_->current : nullptr;
}

void GFileSystemIterator::Next() {
    if (walk_ && !walk_->Advance()) walk_.reset();
}

bool GFileSystemIterator::operator!=(const GFileSystemIterator& other) const {
    if (!walk_ || !other.walk_) return walk_ != other.walk_;
    return !(walk_->current == other.walk_->current);
}
