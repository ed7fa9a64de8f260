#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GNonCopyable.h"
#include "foundation/text/GString.h"
#include "model/document/layers/GOOCGroup.h"
#include "pdf/objects/values/GADict.h"

class GAArray;
class GOOCConfigDict;
class GOOCProperties;

// An entry of the list in which people find the layers: a group, or a heading.
struct GOOCOrderNode {
    // Of a heading.
    GString label;
    // Null for headings and the root.
    GOOCGroup* group = nullptr;
    GArray<std::unique_ptr<GOOCOrderNode>> children;
};

// Layers that are switched together when the document is viewed, printed or exported.
struct GOOCUsageApplication {
    GADict dict;
};

// How the list of a configuration is changed in what it is stored as.
class GOOCConfigDictImp : GNonCopyable {
  public:
    virtual ~GOOCConfigDictImp() = default;
    virtual void AddToOrder(GOOCGroup& group) = 0;
    virtual void WriteOrder() = 0;
};

enum class GOOCBaseState : int32_t { On, Off, Unchanged };

// One configuration of a document's layers: which are on, and in what order people find them. It is the root of that
// list, which stands in arrays like this:
//
//     [a [b c] [(More) d]]    a, with b and c below it, and below the heading "More" d
class GOOCConfigDict : public GOOCOrderNode, GNonCopyable {
  public:
    GOOCConfigDict(GOOCProperties& properties, const GADict& dict);
    ~GOOCConfigDict();

    const GADict& GetDict() const { return dict_; }
    GOOCConfigDictImp& GetImp() const { return *imp_; }

    GOOCBaseState GetBaseState() const;
    void GetOnGroups(GArray<GOOCGroup*>& groups) const;
    void GetOffGroups(GArray<GOOCGroup*>& groups) const;
    // Replaces the states by those of all groups.
    void ApplyTo(GOOCStateMap& states) const;

    // Makes the list anew from the dictionary.
    void ReadOrder();
    // With all that stands below it in the list.
    void RemoveGroup(GOOCGroup& removed);

  private:
    struct Parse;
    static void ParseOrder(GOOCProperties& properties, const GAArray& array, GOOCOrderNode& node, Parse& parse);

    GOOCProperties& properties_;
    const GADict dict_;
    GArray<GOOCUsageApplication> usageApplications_;
    std::unique_ptr<GOOCConfigDictImp> imp_;
};

class GONativeOCConfigDictImp : public GOOCConfigDictImp {
  public:
    explicit GONativeOCConfigDictImp(GOOCConfigDict& config) : config_(config) {}

    void AddToOrder(GOOCGroup& group) override;
    // Headings without anything below them are left out.
    void WriteOrder() override;

  private:
    GOOCConfigDict& config_;
};
