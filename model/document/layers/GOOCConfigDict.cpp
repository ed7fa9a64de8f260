#include "model/document/layers/GOOCConfigDict.h"

#include <unordered_set>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/layers/GOOCProperties.h"
#include "pdf/objects/values/GAValues.h"

namespace {

struct Keys {
    GNameKey groups{"OCGs"}, on{"ON"}, off{"OFF"}, order{"Order"};
};

const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

// The array itself stays, even empty.
void RemoveFromArray(const GADict& dict, GNameKey key, const GADict& group) {
    const GAObject groups = dict.Get(key);
    if (groups.GetType() == GAType::Array) groups.ToArray().RemoveObject(group);
}

void RemoveFromStates(const GADict& config, GNameKey key, const GADict& group) {
    RemoveFromArray(config, key, group);
    const GAObject left = config.Get(key);
    if (left == group || (left.GetType() == GAType::Array && left.ToArray().GetCount() == 0)) config.Remove(key);
}

bool RemoveFromNode(GOOCOrderNode& node, const GOOCGroup& group) {
    bool isAnyGone = false;
    for (int32_t i = node.children.GetCount(); i-- > 0;) {
        const bool isGone = node.children[i]->group == &group;
        if (isGone) node.children.RemoveAt(i);
        isAnyGone |= isGone || RemoveFromNode(*node.children[i], group);
    }
    return isAnyGone;
}

void WriteNode(const GOOCOrderNode& node, const GAArray& array) {
    const GADoc doc = array.GetDoc();
    if (!node.label.IsEmpty()) array.Append(GAString(doc, node.label, GAStorage::Indirect));
    for (const auto& child : node.children) {
        if (child->group) array.Append(child->group->GetDict());
        if (child->children.IsEmpty()) continue;
        const GAArray below(doc, GAStorage::Indirect);
        array.Append(below);
        WriteNode(*child, below);
    }
}

}  // namespace

// An array that comes a second time, perhaps inside itself, is left out.
struct GOOCConfigDict::Parse {
    std::unordered_set<GAObject, GAObjectIdentityHash> seen;
    int32_t depth = 0;
};

GOOCConfigDict::GOOCConfigDict(GOOCProperties& properties, const GADict& dict)
    : properties_(properties), dict_(dict), imp_(GOObjectImpFactory::Get().CreateOCConfigDictImp(*this)) {
    const GAObject applications = dict.Get(GNameKey("AS"));
    for (int32_t i = 0; applications.GetType() == GAType::Array && i < applications.ToArray().GetCount(); ++i) {
        usageApplications_.Append({applications.ToArray().GetDict(i)});
    }
    ReadOrder();
}

GOOCConfigDict::~GOOCConfigDict() = default;

GOOCBaseState GOOCConfigDict::GetBaseState() const {
    const GNameKey key("BaseState");
    if (!dict_.Has(key)) return GOOCBaseState::On;
    const GAName state = dict_.GetName(key);
    if (state.EqualsText("OFF")) return GOOCBaseState::Off;
    return state.EqualsText("Unchanged") ? GOOCBaseState::Unchanged : GOOCBaseState::On;
}

void GOOCConfigDict::GetOnGroups(GArray<GOOCGroup*>& groups) const {
    properties_.GetGroups(dict_.Get(GetKeys().on), groups);
}

void GOOCConfigDict::GetOffGroups(GArray<GOOCGroup*>& groups) const {
    properties_.GetGroups(dict_.Get(GetKeys().off), groups);
}

void GOOCConfigDict::ApplyTo(GOOCStateMap& states) const {
    const bool isOn = GetBaseState() != GOOCBaseState::Off;
    GArray<GOOCGroup*> all, exceptions;
    properties_.GetAllGroups(all);
    isOn ? GetOffGroups(exceptions) : GetOnGroups(exceptions);
    states.RemoveAll();
    for (GOOCGroup* layer : all) states[layer] = isOn;
    for (GOOCGroup* layer : exceptions) states[layer] = !isOn;
}

void GOOCConfigDict::ReadOrder() {
    children.RemoveAll();
    label.Clear();
    Parse parse;
    const GAObject order = dict_.Get(GetKeys().order);
    if (order.GetType() == GAType::Array) ParseOrder(properties_, order.ToArray(), *this, parse);
}

void GOOCConfigDict::ParseOrder(GOOCProperties& properties, const GAArray& array, GOOCOrderNode& node, Parse& parse) {
    const GDepthGuard guard(parse.depth, kMaxNestedObjects);
    if (!guard || !parse.seen.insert(array).second) return;
    const bool hasLabel = array.Get(0).GetType() == GAType::String;
    if (hasLabel) node.label = array.GetString(0).GetText();
    for (int32_t i = hasLabel; i < array.GetCount(); ++i) {
        const GAObject element = array.Get(i);
        if (element.GetType() == GAType::Dict) {
            node.children.Append(std::make_unique<GOOCOrderNode>());
            node.children.GetLast()->group = properties.GetGroup(element);
        } else if (element.GetType() == GAType::Array) {
            const GAArray below = element.ToArray();
            const bool isHeading = below.Get(0).GetType() == GAType::String;
            if (isHeading) node.children.Append(std::make_unique<GOOCOrderNode>());
            if (!node.children.IsEmpty()) ParseOrder(properties, below, *node.children.GetLast(), parse);
        }
    }
}

void GOOCConfigDict::RemoveGroup(GOOCGroup& removed) {
    RemoveFromStates(dict_, GetKeys().on, removed.GetDict());
    RemoveFromStates(dict_, GetKeys().off, removed.GetDict());
    if (RemoveFromNode(*this, removed)) imp_->WriteOrder();
    for (const GOOCUsageApplication& application : usageApplications_) {
        RemoveFromArray(application.dict, GetKeys().groups, removed.GetDict());
    }
}

void GONativeOCConfigDictImp::AddToOrder(GOOCGroup& group) {
    const GADict& dict = config_.GetDict();
    if (dict.Get(GetKeys().order).GetType() != GAType::Array) {
        dict.Put(GetKeys().order, GAArray(dict.GetDoc(), GAStorage::Indirect));
    }
    dict.GetArray(GetKeys().order).Append(group.GetDict());
    config_.ReadOrder();
}

void GONativeOCConfigDictImp::WriteOrder() {
    const GADict& dict = config_.GetDict();
    const bool hasArray = dict.Get(GetKeys().order).GetType() == GAType::Array;
    if (config_.children.IsEmpty()) {
        if (hasArray) dict.Remove(GetKeys().order);
        return;
    }
    if (!hasArray) dict.Put(GetKeys().order, GAArray(dict.GetDoc(), GAStorage::Indirect));
    const GAArray order = dict.GetArray(GetKeys().order);
    order.Clear();
    WriteNode(config_, order);
}
