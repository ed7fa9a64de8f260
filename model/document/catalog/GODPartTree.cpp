#include "model/document/catalog/GODPartTree.h"

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactoryTables.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

static GNameKey GetParentKey() {
    return GNameKey("Parent");
}

// The part above comes first, and makes all its children. Parts that are above themselves never come to an end.
GSharedObject<GODPartNode> GOObjectFactory::GetDPartNode(const GODPartTree& tree, const GADict& dict) {
    auto& parts = tables_->documentParts;
    if (const auto found = parts.find(dict); found != parts.end()) return found->second;
    const GDepthGuard guard(tables_->documentPartDepth, kMaxPageTreeDepth);
    if (!guard) throw GAExWrongObjectType();
    int32_t level = 0;
    if (const GADict above = dict.GetDict(GetParentKey()); above != tree.GetDict()) {
        level = GetDPartNode(tree, above)->GetLevel() + 1;
        if (const auto found = parts.find(dict); found != parts.end()) return found->second;
    }
    const GSharedObject<GODPartNode> node = new GODPartNode(dict, level, tree.GetLevelName(level));
    Change change(*tables_);
    parts[dict] = node;
    try {
        node->LoadChildren(tree);
    } catch (const GException&) {
        parts.erase(dict);
        throw;
    }
    return node;
}

GODPartNode::GODPartNode(const GADict& dict, int32_t level, const GString& levelName)
    : dict_(dict), level_(level), levelName_(levelName) {}

// Children that somebody holds stay, each by itself.
GODPartNode::~GODPartNode() {
    for (const GSharedObject<GODPartNode>& child : children_) {
        child->parent_ = child->next_ = child->prev_ = nullptr;
    }
}

// Only what names this node as its parent, and once, becomes a child: so the parts are a tree, whatever the file says.
void GODPartNode::LoadChildren(const GODPartTree& tree) {
    const GNameKey partsKey("DParts");
    if (!dict_.Has(partsKey)) return;
    const GAArray groups = dict_.GetArray(partsKey);
    for (int32_t i = 0; i < groups.GetCount(); ++i) {
        const GAArray group = groups.GetArray(i);
        for (int32_t j = 0; j < group.GetCount(); ++j) {
            const GADict dict = group.GetDict(j);
            if (dict.GetDict(GetParentKey()) != dict_) continue;
            const GSharedObject<GODPartNode> child = GOObjectFactory::Get()->GetDPartNode(tree, dict);
            if (child->parent_) continue;
            child->parent_ = this;
            if (!children_.IsEmpty()) {
                child->prev_ = children_.GetLast().Get();
                child->prev_->next_ = child.Get();
            }
            children_.Append(child);
        }
    }
}

void GODPartNode::DemoteManagedMetadata() const {
    const GNameKey metadataKey("DPM"), managedKey("GTS_Managed"), suspectKey("GTS_Suspect");
    if (!dict_.Has(metadataKey)) return;
    const GADict metadata = dict_.GetDict(metadataKey);
    if (!metadata.Has(managedKey)) return;
    const GADict managed = metadata.GetDict(managedKey);
    if (!metadata.Has(suspectKey)) metadata.Put(suspectKey, GADict(dict_.GetDoc(), GAStorage::Indirect));
    const GADict suspect = metadata.GetDict(suspectKey);
    GADictIterator entries(managed);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        managed.Remove(key);
        suspect.Put(key, value);
    }
    metadata.Remove(managedKey);
}

GODPartTree::GODPartTree(const GODocument& document) {
    const GNameKey treeKey("DPartRoot"), rootKey("DPartRootNode"), namesKey("NodeNameList");
    const GADict catalog = document.GetGADoc().GetCatalog();
    if (!catalog.Has(treeKey)) return;
    dict_ = catalog.GetDict(treeKey);
    if (dict_.Has(namesKey)) {
        const GAArray names = dict_.GetArray(namesKey);
        for (int32_t i = 0; i < names.GetCount(); ++i) {
            levelNames_.Append(GString(names.GetName(i).GetName(), GUTF8Encoding::GetGlobal(), true));
        }
    }
    if (dict_.Has(rootKey)) root_ = GOObjectFactory::Get()->GetDPartNode(*this, dict_.GetDict(rootKey));
}

GString GODPartTree::GetLevelName(int32_t level) const {
    return level < levelNames_.GetCount() ? levelNames_[level] : GString();
}
