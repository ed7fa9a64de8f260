#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectPair.h"

// What becomes of an element or entry when its container is cloned. Direct values are never shared, since they belong
// to one container: Share clones them.
enum class GACloneAction : int32_t { Clone = 0, Share = 1, Skip = 2, Replace = 3 };

// The policy of a clone, and its memory: every indirect object is cloned once, however many paths lead to it.
//
// A container's Clone makes the new container, tells AddClone of it and hands its contents to CloneContents. The first
// such call fills all containers that follow, one after the other; calls made meanwhile only note theirs down. So a
// chain of 100,000 objects costs no stack, and a clone is whole when the outermost call returns.
class GACloneStrategy {
  public:
    virtual ~GACloneStrategy() = default;

    virtual GACloneAction GetElementAction(const GAObject& element) = 0;
    virtual GACloneAction GetEntryAction(GNameKey key, const GAObject& value) = 0;
    // Asked after the action Replace.
    virtual GAObject GetElementReplacement(const GAObject& element);
    virtual GAObject GetEntryReplacement(GNameKey key, const GAObject& value);

    // Remembers the clones of indirect objects, and that of the first object whatever its storage.
    virtual void AddClone(const GAObject& source, const GAObject& clone);
    virtual void RemoveClone(const GAObject& source);
    // A clone whose document was saved or closed since isn't found.
    virtual bool FindClone(const GAObject& source, GAObject& clone);
    // FindClone, for a clone that lives in target and may be stored there.
    bool FindCloneIn(const GADoc& target, const GAObject& source, GAObject& clone);
    // Before a new clone that starts at another root.
    void ResetFirst() { first_ = true; }

    // Fill a new container under this policy.
    void CloneContents(const GAArray& source, const GAArray& clone, const GADoc& target);
    void CloneContents(const GADict& source, const GADict& clone, const GADoc& target);
    // Takes every entry, except those under the key except. Only what is indirect, in the target already and to be
    // shared isn't cloned.
    void CloneAllEntries(const GADict& source, const GADict& clone, const GADoc& target, GNameKey except = GNameKey());

  protected:
    // Sets the clone of source, whatever its storage.
    void SetClone(const GAObject& source, const GAObject& clone);

  private:
    enum class Contents { Array, Dict, AllEntries };
    struct Job {
        Contents contents;
        GAObject source;
        GAObject clone;
        GADoc target;
        GNameKey except;
    };

    void Run(Job job);
    void Fill(const Job& job);
    void FillArray(const GAArray& source, const GAArray& clone, const GADoc& target);
    void FillDict(const GADict& source, const GADict& clone, const GADoc& target);
    void FillAllEntries(const GADict& source, const GADict& clone, const GADoc& target, GNameKey except);

    std::unordered_map<GAObjectPair, GAObjectPair> clones_;
    std::vector<Job> jobs_;
    bool running_ = false;
    bool first_ = true;
};

// Copies everything reachable.
class GADeepCloneStrategy : public GACloneStrategy {
  public:
    GACloneAction GetElementAction(const GAObject&) override { return GACloneAction::Clone; }
    GACloneAction GetEntryAction(GNameKey, const GAObject&) override { return GACloneAction::Clone; }
};

// Copies a container and its direct contents, and shares every indirect object below.
class GAShallowCloneStrategy : public GACloneStrategy {
  public:
    GACloneAction GetElementAction(const GAObject&) override { return GACloneAction::Share; }
    GACloneAction GetEntryAction(GNameKey, const GAObject&) override { return GACloneAction::Share; }
};

// Such a copy, whose entries can be replaced; without a target, in the object's own document.
GAObject GACloneShallow(const GAObject& object, const GADoc& target);
GAObject GACloneShallow(const GAObject& object);

// Clones the entries under the keys that were added and shares everything else.
class GACloneKeepStrategy : public GACloneStrategy {
  public:
    void AddKey(GNameKey key) { keys_.push_back(key); }
    GACloneAction GetElementAction(const GAObject&) override { return GACloneAction::Share; }
    GACloneAction GetEntryAction(GNameKey key, const GAObject&) override;

  private:
    std::vector<GNameKey> keys_;
};

using GAReplacementMap = std::unordered_map<GAObject, GAObject, GAObjectIdentityHash>;

// A shallow clone in which the objects of a table are replaced, at any depth. The table learns every clone made. It
// belongs to the caller and must outlive the strategy.
class GAShallowCloneReplaceStrategy : public GACloneStrategy {
  public:
    explicit GAShallowCloneReplaceStrategy(GAReplacementMap& replacements);

    GACloneAction GetElementAction(const GAObject& element) override;
    GACloneAction GetEntryAction(GNameKey key, const GAObject& value) override;
    GAObject GetElementReplacement(const GAObject& element) override;
    GAObject GetEntryReplacement(GNameKey key, const GAObject& value) override;
    void AddClone(const GAObject& source, const GAObject& clone) override;

  private:
    bool ReplaceInside(GAObject& object, int32_t depth);
    bool ReplaceInArray(GAObject& object, int32_t depth);
    bool ReplaceInDict(GAObject& object, int32_t depth);

    GAReplacementMap& replacements_;
    // Containers that are being searched, or held nothing to replace when the table had this size.
    std::unordered_set<GAObject, GAObjectIdentityHash> searched_;
    size_t searchedAtSize_ = 0;
    GAReplacementMap handedOut_;
};
