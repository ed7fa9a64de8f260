#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GNonCopyable.h"
#include "model/document/layers/GOOCConfigDict.h"
#include "model/document/layers/GOOCGroup.h"
#include "model/document/layers/GOOCMemberDict.h"
#include "pdf/objects/document/GADoc.h"

class GODocument;
class GOOCPropertiesImp;

// The layers of a document: its groups, and the configurations that say which are on. GODocument::EnsureOCProperties
// lends it.
class GOOCProperties : GNonCopyable {
  public:
    // For a document that has no layers yet.
    explicit GOOCProperties(GODocument& document);
    // Adds what the dictionary lacks. Throws GOSimpleException 1122300 when that fails.
    GOOCProperties(GODocument& document, const GADict& dict);
    ~GOOCProperties();

    GOOCPropertiesImp& GetImp() const { return *imp_; }

    // Null for what is no dictionary; any other gives a group.
    GOOCGroup* GetGroup(const GAObject& object);
    // Replaces groups by those of an array. Throws GAExWrongObjectType when another thing stands in it.
    void GetGroups(const GAObject& object, GArray<GOOCGroup*>& groups);
    void GetAllGroups(GArray<GOOCGroup*>& groups);
    int32_t GetGroupCount() const;
    // Whether there were groups when the dictionary was read, and are none now.
    bool AllGroupsRemoved() const;

  private:
    std::unique_ptr<GOOCPropertiesImp> imp_;
};

// Holds the layers' dictionary and all objects made for it, and keeps the configurations in step with the groups.
// Groups that were removed stay valid.
class GOOCPropertiesImp : GNonCopyable {
  public:
    explicit GOOCPropertiesImp(GOOCProperties& properties) : properties_(properties) {}
    virtual ~GOOCPropertiesImp() = default;

    void Create(const GADoc& doc);
    void Read(const GADoc& doc, const GADict& dict);

    virtual void ApplyDefaultConfig(GOOCStateMap& states);
    // Lists the group once more if it is there already.
    virtual GOOCGroup* AddGroup(const GADict& dict, bool addToOrder) = 0;
    virtual GOOCGroup* CreateGroup(const GString& name, bool addToOrder) = 0;
    virtual void RemoveGroup(GOOCGroup& group) = 0;
    // Without any condition. The caller refers to its dictionary somewhere.
    virtual GOOCMemberDict* CreateMemberDict();

    GOOCConfigDict* GetDefaultConfig();
    // These replace configs.
    void GetAlternateConfigs(GArray<GOOCConfigDict*>& configs);
    void GetAllConfigs(GArray<GOOCConfigDict*>& configs);

    const GADict& GetDict() const { return dict_; }
    GOOCGroup* GetGroup(const GADict& dict);
    int32_t GetInitialGroupCount() const { return initialGroupCount_; }

  private:
    template <class T>
    using Table = std::unordered_map<GAObject, std::unique_ptr<T>, GAObjectIdentityHash>;

    void CreateDefaultConfig();

    GOOCProperties& properties_;
    GADict dict_;
    int32_t initialGroupCount_ = 0;
    std::unique_ptr<GOOCConfigDict> defaultConfig_;
    GArray<std::unique_ptr<GOOCConfigDict>> alternateConfigs_;
    Table<GOOCGroup> groups_;
    Table<GOOCMemberDict> memberDicts_;
};

class GONativeOCPropertiesImp : public GOOCPropertiesImp {
  public:
    using GOOCPropertiesImp::GOOCPropertiesImp;

    GOOCGroup* AddGroup(const GADict& dict, bool addToOrder) override;
    GOOCGroup* CreateGroup(const GString& name, bool addToOrder) override;
    void RemoveGroup(GOOCGroup& group) override;
};
