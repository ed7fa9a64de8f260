#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"

// Walks over the page tree of files that may declare anything: nodes among their own children, counts that are wrong,
// children that are missing.

// Producers may leave the type out: then a node is told by its children.
bool GOIsPage(const GADict& dict);
// Not set when the node has none.
GAArray GOGetPageTreeKids(const GADict& node);
// The pages below a node, as it declares them; -1 when it doesn't say.
int32_t GOGetDeclaredPageCount(const GADict& node);

// The pages below a node in their order, whatever the counts say. A node that stands in the tree several times gives
// its pages once.
class GOPageWalk {
  public:
    explicit GOPageWalk(const GADict& root);

    // Not set after the last one.
    GADict Next();
    // False when it had to pass over nodes below kMaxPageTreeDepth others.
    bool IsWhole() const { return isWhole_; }

  private:
    struct Level {
        GAArray kids;
        int32_t next = 0;
    };

    // A root that is a page itself.
    GADict single_;
    std::vector<Level> levels_;
    bool isWhole_ = true;
    // Held, so that no other object can take the place of one that was seen.
    std::unordered_set<GAObject, GAObjectIdentityHash> seen_;
};

// The page at the place, counted from 0. Not set when there is none. Who asks for many keeps a GOPagePlaces.
GADict GOFindPageInTree(const GADict& root, int32_t index);
// The same for a tree whose counts were mended.
GADict GOFindPageByLeaves(const GADict& root, int32_t index);
std::vector<GADict> GOGetAllPages(const GADict& root);

// Tells pages and their places from each other, in a tree that doesn't change meanwhile. A sound tree is read only
// above the pages that are asked for, and each node once; any other is walked as a whole, once.
class GOPagePlaces {
  public:
    explicit GOPagePlaces(const GADict& root) : root_(root), walk_(root) {}

    const GADict& GetRoot() const { return root_; }

    // The page at the place; not set when there is none.
    GADict Get(int32_t place);
    // A place at which Get answers this page; -1 when there is none.
    int32_t Find(const GADict& page);
    // Whether the tree has the page, at whatever place.
    bool Holds(const GADict& page) { return FindAmongLeaves(page) >= 0; }

  private:
    using Places = std::unordered_map<GAObject, int32_t, GAObjectIdentityHash>;
    // The pages up to the end of each kid, as far as they were counted.
    using Ends = std::vector<int64_t>;

    GADict GetByCounts(int32_t place);
    GADict GetLeaf(int32_t place);
    int32_t FindByParents(const GADict& page);
    int32_t FindAmongLeaves(const GADict& page);
    // The pages before each kid; empty for a node whose count isn't that of its kids.
    const Places& GetOffsets(const GADict& node);

    const GADict root_;
    std::unordered_map<GAObject, Ends, GAObjectIdentityHash> ends_;
    std::unordered_map<GAObject, Places, GAObjectIdentityHash> offsets_;
    // Those that the walk has come by.
    GOPageWalk walk_;
    std::vector<GADict> leaves_;
    Places leafPlaces_;
};

// The node above a page or node. Not set at the top. Whoever goes up stops after kMaxPageTreeDepth steps.
GADict GOGetPageTreeParent(const GADict& node);

// What a page takes from the nodes above it, unless it has a value of that type itself.
struct GOInheritedAttribute {
    GNameKey key;
    GAType type;

    // A box also has to be four numbers.
    bool IsUsable(const GAObject& value) const;
};
const std::array<GOInheritedAttribute, 4>& GOGetInheritedAttributes();

// The entry in which a page or annotation keeps its own values while it shows others to other viewers.
const GNameKey& GOGetViewModeKey();
// Where the page's own value of such an attribute belongs: in the page, or for Resources after writing back, in there.
GADict GOGetAttributeHolder(const GADict& page, const GNameKey& key);

// The value that the page has itself or inherits: the first of the type on the way up. The null object without any.
GAObject GOFindInheritedEntry(const GADict& page, const GNameKey& key, GAType type);

// A dictionary for another page like this one, in the same document. It has annotations, viewing modes and a group of
// its own, is in no article, and shares all else.
GADict GOCopyPageDict(const GADict& page);

// Makes a tree ready for pages to come, go and move: every page gets the attributes that it inherited so far, every kid
// is a page or node that stands nowhere else, and counts, types and parents are right. Throws a GAException, with
// nothing changed, when the root is no node or pages would be lost: some that can't be parsed, or that lie too deep.
void GOPreparePageTree(const GADict& catalog);
