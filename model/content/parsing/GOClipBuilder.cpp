#include "model/content/parsing/GOClipBuilder.h"

#include <vector>

#include "model/content/clips/GOClippingGroup.h"

// Content that paints and clips in turn makes a new clip for each thing painted. If each were a full list, content of a
// few kilobytes would fill the memory. So a list that is copied never holds more than a few clips of one height: a run
// of them becomes a group one higher, which all later clips share. Copying then takes time and space in the logarithm
// of the number of clips, and a walk that shows each group once sees each clip once.
namespace {

constexpr size_t kRunLength = 8;

using Clip = GSharedObject<GOClippingObject>;

struct Member {
    Clip clip;
    int32_t height;
};

int32_t GetHeight(GOClippingObject* clip) {
    int32_t height = 0;
    for (GOClippingGroup* group = GOAsPlainGroup(clip); group && group->GetCount() > 0; ++height) {
        clip = group->GetAt(0);
        group = GOAsPlainGroup(clip);
    }
    return height;
}

GSharedObject<GOClippingGroup> MakeGroup(const Member* members, size_t count, GOContent* parent) {
    auto group = GMakeShared<GOClippingGroup>();
    group->SetParent(parent);
    for (size_t i = 0; i < count; ++i) group->Append(members[i].clip.Get());
    return group;
}

bool EndsInFullRun(const std::vector<Member>& members) {
    return members.size() >= kRunLength && members[members.size() - kRunLength].height == members.back().height;
}

GSharedObject<GOClippingGroup> CopyGroup(const GOClippingGroup& source, GOContent* parent) {
    std::vector<Member> members;
    for (int32_t i = 0; i < source.GetCount(); ++i) {
        members.push_back({source.GetAt(i), GetHeight(source.GetAt(i))});
        while (EndsInFullRun(members)) {
            Member merged{MakeGroup(&members[members.size() - kRunLength], kRunLength, parent),
                          members.back().height + 1};
            members.resize(members.size() - kRunLength);
            members.push_back(merged);
        }
    }
    return MakeGroup(members.data(), members.size(), parent);
}

}  // namespace

void GOAddClip(Clip& clip, GOClippingObject& added, GOContent* parent) {
    if (!clip) {
        clip = &added;
        return;
    }
    GSharedObject<GOClippingGroup> group(GOAsPlainGroup(clip.Get()));
    if (!group) {
        const Member only{clip, 0};
        group = MakeGroup(&only, 1, parent);
        clip = group;
    } else if (clip->GetRefCount() > 2) {  // this holder, `group`, and others
        group = CopyGroup(*group, parent);
        clip = group;
    }
    group->Append(&added);
}
