#include "model/document/layers/GOOCProperties.h"

#include "model/document/GODocument.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/values/GAValues.h"

static GNameKey GetGroupsKey() {
    return GNameKey("OCGs");
}

GOOCProperties::GOOCProperties(GODocument& document) : imp_(GOObjectImpFactory::Get().CreateOCPropertiesImp(*this)) {
    imp_->Create(document.GetGADoc());
}

GOOCProperties::GOOCProperties(GODocument& document, const GADict& dict)
    : imp_(GOObjectImpFactory::Get().CreateOCPropertiesImp(*this)) {
    imp_->Read(document.GetGADoc(), dict);
}

GOOCProperties::~GOOCProperties() = default;

GOOCGroup* GOOCProperties::GetGroup(const GAObject& object) {
    return object.GetType() == GAType::Dict ? imp_->GetGroup(object.ToDict()) : nullptr;
}

void GOOCProperties::GetGroups(const GAObject& object, GArray<GOOCGroup*>& groups) {
    groups.RemoveAll();
    if (object.GetType() != GAType::Array) return;
    const GAArray array = object.ToArray();
    for (int32_t i = 0; i < array.GetCount(); ++i) groups.Append(imp_->GetGroup(array.GetDict(i)));
}

void GOOCProperties::GetAllGroups(GArray<GOOCGroup*>& groups) {
    GetGroups(imp_->GetDict().Get(GetGroupsKey()), groups);
}

int32_t GOOCProperties::GetGroupCount() const {
    const GAObject groups = imp_->GetDict().Get(GetGroupsKey());
    return groups.GetType() == GAType::Array ? groups.ToArray().GetCount() : 0;
}

bool GOOCProperties::AllGroupsRemoved() const {
    return imp_->GetInitialGroupCount() > 0 && GetGroupCount() == 0;
}

void GOOCPropertiesImp::Create(const GADoc& doc) {
    dict_ = GADict(doc, GAStorage::Indirect);
    doc.GetCatalog().Put(GNameKey("OCProperties"), dict_);
    dict_.Put(GetGroupsKey(), GAArray(doc, GAStorage::Direct));
    CreateDefaultConfig();
    GetDefaultConfig();
}

// What is added while reading is no change of the document.
void GOOCPropertiesImp::Read(const GADoc& doc, const GADict& dict) {
    dict_ = dict;
    try {
        const GAUnnoticedEdit edit(doc);
        const GAObject groups = dict.Get(GetGroupsKey());
        if (groups.GetType() == GAType::Array) {
            initialGroupCount_ = groups.ToArray().GetCount();
        } else {
            dict.Put(GetGroupsKey(), GAArray(doc, GAStorage::Direct));
        }
        if (dict.Get(GNameKey("D")).GetType() != GAType::Dict) CreateDefaultConfig();
    } catch (const GAException&) {
        throw GOSimpleException(kGOLayerConfigMissing);
    }
    GArray<GOOCConfigDict*> configs;
    GetAllConfigs(configs);
}

void GOOCPropertiesImp::CreateDefaultConfig() {
    const GADoc doc = dict_.GetDoc();
    const GADict config(doc, GAStorage::Indirect);
    config.Put(GNameKey("Name"), GAString(doc, GBuffer("Default"), GAStorage::Direct));
    dict_.Put(GNameKey("D"), config);
}

GOOCGroup* GOOCPropertiesImp::GetGroup(const GADict& dict) {
    std::unique_ptr<GOOCGroup>& group = groups_[dict];
    if (!group) group = std::make_unique<GOOCGroup>(dict);
    return group.get();
}

void GOOCPropertiesImp::ApplyDefaultConfig(GOOCStateMap& states) {
    GetDefaultConfig()->ApplyTo(states);
}

GOOCMemberDict* GOOCPropertiesImp::CreateMemberDict() {
    const GADoc doc = dict_.GetDoc();
    const GADict dict(doc, GAStorage::Indirect);
    dict.Put(GNameKey("Type"), GAName(doc, GNameKey("OCMD"), GAStorage::Direct));
    return (memberDicts_[dict] = std::make_unique<GOOCMemberDict>(properties_, dict)).get();
}

GOOCConfigDict* GOOCPropertiesImp::GetDefaultConfig() {
    if (!defaultConfig_) {
        defaultConfig_ = std::make_unique<GOOCConfigDict>(properties_, dict_.GetDict(GNameKey("D")));
    }
    return defaultConfig_.get();
}

void GOOCPropertiesImp::GetAlternateConfigs(GArray<GOOCConfigDict*>& configs) {
    configs.RemoveAll();
    const GAObject all = dict_.Get(GNameKey("Configs"));
    if (alternateConfigs_.IsEmpty() && all.GetType() == GAType::Array) {
        const GAArray array = all.ToArray();
        GArray<std::unique_ptr<GOOCConfigDict>> read;
        for (int32_t i = 0; i < array.GetCount(); ++i) {
            read.Append(std::make_unique<GOOCConfigDict>(properties_, array.GetDict(i)));
        }
        alternateConfigs_.Swap(read);
    }
    for (const auto& config : alternateConfigs_) configs.Append(config.get());
}

void GOOCPropertiesImp::GetAllConfigs(GArray<GOOCConfigDict*>& configs) {
    GetAlternateConfigs(configs);
    configs.Insert(0, GetDefaultConfig());
}

GOOCGroup* GONativeOCPropertiesImp::AddGroup(const GADict& dict, bool addToOrder) {
    GetDict().GetArray(GetGroupsKey()).Append(dict);
    GOOCGroup* group = GetGroup(dict);
    if (addToOrder) GetDefaultConfig()->GetImp().AddToOrder(*group);
    return group;
}

GOOCGroup* GONativeOCPropertiesImp::CreateGroup(const GString& name, bool addToOrder) {
    const GADoc doc = GetDict().GetDoc();
    const GADict dict(doc, GAStorage::Indirect);
    dict.Put(GNameKey("Type"), GAName(doc, GNameKey("OCG"), GAStorage::Direct));
    GetGroup(dict)->SetName(name);
    return AddGroup(dict, addToOrder);
}

void GONativeOCPropertiesImp::RemoveGroup(GOOCGroup& group) {
    const GAObject groups = GetDict().Get(GetGroupsKey());
    if (groups.GetType() == GAType::Array) {
        groups.ToArray().RemoveObject(group.GetDict());
    } else if (groups == group.GetDict()) {
        GetDict().Remove(GetGroupsKey());
    }
    GArray<GOOCConfigDict*> configs;
    GetAllConfigs(configs);
    for (GOOCConfigDict* config : configs) config->RemoveGroup(group);
}
