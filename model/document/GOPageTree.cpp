#include "model/document/GOPageTree.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GNameKey.h"
#include "pdf/objects/GAValues.h"

namespace {

struct Keys {
    GNameKey type{"Type"}, kids{"Kids"}, count{"Count"}, parent{"Parent"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

GADict AsDict(const GAObject& object) {
    return object.GetType() == GAType::Dict ? object.ToDict() : GADict();
}

GAArray GetKids(const GADict& node) {
    const GAObject kids = node.Get(GetKeys().kids);
    return kids.GetType() == GAType::Array ? kids.ToArray() : GAArray();
}

// Some producers leave the type out: then a node is told by its children.
bool IsPage(const GADict& dict) {
    const GAObject type = dict.Get(GetKeys().type);
    if (type.GetType() == GAType::Name) {
        if (type.ToName().EqualsText("Page")) return true;
        if (type.ToName().EqualsText("Pages")) return false;
    }
    return !GetKids(dict).IsSet();
}

// -1 when the node doesn't say.
int32_t GetCount(const GADict& node) {
    const GAObject count = node.Get(GetKeys().count);
    return count.GetType() == GAType::Number ? count.ToNumber().GetInt() : -1;
}

// Passes over whole nodes by their counts, which must then be right.
GADict FindByCounts(GADict node, int32_t index) {
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (IsPage(node)) return index == 0 ? node : GADict();
        const GAArray kids = GetKids(node);
        node = GADict();
        for (int32_t i = 0; kids.IsSet() && i < kids.GetCount(); ++i) {
            const GADict kid = AsDict(kids.Get(i));
            if (!kid.IsSet()) continue;
            const int32_t pages = IsPage(kid) ? 1 : GetCount(kid);
            if (pages < 0) return {};
            if (index < pages) {
                node = kid;
                break;
            }
            index -= pages;
        }
    }
    return {};
}

GADict FindByLeaves(const GADict& root, int32_t index) {
    struct Level {
        GAArray kids;
        int32_t next = 0;
    };
    if (IsPage(root)) return index == 0 ? root : GADict();
    // Held, so that no other object can take the place of one that was seen.
    std::unordered_set<GAObject, GAObjectIdentityHash> seen = {root};
    std::vector<Level> levels = {{GetKids(root)}};
    while (!levels.empty()) {
        Level& level = levels.back();
        if (!level.kids.IsSet() || level.next >= level.kids.GetCount()) {
            levels.pop_back();
            continue;
        }
        const GADict kid = AsDict(level.kids.Get(level.next++));
        if (!kid.IsSet()) continue;
        if (IsPage(kid)) {
            if (index-- == 0) return kid;
        } else if (levels.size() < size_t(kMaxPageTreeDepth) && seen.insert(kid).second) {
            levels.push_back({GetKids(kid)});
        }
    }
    return {};
}

}  // namespace

// The first page is found as fast without counts, and most documents are only asked for that one.
GADict GOFindPageInTree(const GADict& root, int32_t index) {
    if (index < 0) return {};
    const GADict page = index == 0 ? GADict() : FindByCounts(root, index);
    return page.IsSet() ? page : FindByLeaves(root, index);
}

GADict GOGetPageTreeParent(const GADict& node) {
    return AsDict(node.Get(GetKeys().parent));
}

GAObject GOFindInheritedEntry(const GADict& page, const GNameKey& key, GAType type) {
    GADict node = page;
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (const GAObject value = node.Get(key); value.GetType() == type) return value;
        node = GOGetPageTreeParent(node);
    }
    return GANull();
}

int32_t GOCountPagesBefore(const GADict& page) {
    int64_t before = 0;
    GADict node = page;
    for (int32_t depth = 0; depth < kMaxPageTreeDepth; ++depth) {
        const GADict parent = GOGetPageTreeParent(node);
        if (!parent.IsSet()) break;
        const GAArray kids = GetKids(parent);
        for (int32_t i = 0; kids.IsSet() && i < kids.GetCount(); ++i) {
            const GADict kid = AsDict(kids.Get(i));
            if (kid == node) break;
            if (kid.IsSet()) before += IsPage(kid) ? 1 : std::max(GetCount(kid), 0);
        }
        node = parent;
    }
    return GToInt32(before);
}

GAObject GOFindInNameTree(const GAObject& root, const GBuffer& name) {
    const GNameKey namesKey("Names"), limitsKey("Limits");
    GADict node = AsDict(root);
    for (int32_t depth = 0; node.IsSet() && depth < kMaxPageTreeDepth; ++depth) {
        if (const GAObject names = node.Get(namesKey); names.GetType() == GAType::Array) {
            const GAArray pairs = names.ToArray();
            for (int32_t i = 0; i + 1 < pairs.GetCount(); i += 2) {
                const GAObject key = pairs.Get(i);
                if (key.GetType() == GAType::String && key.ToString().PeekBytes() == name) return pairs.Get(i + 1);
            }
            return GANull();
        }
        const GAArray kids = GetKids(node);
        node = GADict();
        for (int32_t i = 0; kids.IsSet() && i < kids.GetCount() && !node.IsSet(); ++i) {
            const GADict kid = AsDict(kids.Get(i));
            const GAObject limits = kid.IsSet() ? kid.Get(limitsKey) : GANull();
            if (limits.GetType() != GAType::Array) continue;
            const GAObject last = limits.ToArray().Get(1);
            if (last.GetType() == GAType::String && name <= last.ToString().PeekBytes()) node = kid;
        }
    }
    return GANull();
}
