#pragma once

#include <cstdint>

#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"

class GBuffer;

// Walks over the page tree of files that may declare anything: nodes among their own children, counts that are wrong,
// children that are missing.

// Producers may leave the type out: then a node is told by its children.
bool GOIsPage(const GADict& dict);
// Not set when the node has none.
GAArray GOGetPageTreeKids(const GADict& node);
// The pages below a node, as it declares them; -1 when it doesn't say.
int32_t GOGetDeclaredPageCount(const GADict& node);

// The page at the place, counted from 0. Not set when there is none.
GADict GOFindPageInTree(const GADict& root, int32_t index);
// The number of pages before this one in the tree.
int32_t GOCountPagesBefore(const GADict& page);

// The node above a page or node. Not set at the top. Whoever goes up stops after kMaxPageTreeDepth steps.
GADict GOGetPageTreeParent(const GADict& node);

// The value that the page has itself or inherits: the first of the type on the way up. The null object without any.
GAObject GOFindInheritedEntry(const GADict& page, const GNameKey& key, GAType type);

// Makes a tree ready for pages to come, go and move: every page gets the attributes that it inherited so far, every kid
// is a page or node that stands nowhere else, and counts, types and parents are right. Throws GAExWrongObjectType when
// the root is no node.
void GOPreparePageTree(const GADict& root);

// The value of a name in a name tree: nodes hold either pairs of names and values, or children with the range of
// theirs. The null object when there is none.
GAObject GOFindInNameTree(const GAObject& root, const GBuffer& name);
