#pragma once

#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GNonCopyable.h"
#include "model/document/GOObject.h"
#include "pdf/objects/values/GADict.h"

class GOOCGroup;
class GString;

// Which groups are on. Those that aren't there are.
using GOOCStateMap = GHashMap<GOOCGroup*, bool>;

// What content can belong to, so that it shows or not: one group, or a condition on several. The document's
// optional-content properties make these objects and keep them as long as they live.
class GOOCGroupBase : GNonCopyable {
  public:
    virtual ~GOOCGroupBase() = default;

    virtual bool IsMemberDict() const = 0;
    // The condition as people read it: 'a' AND ( 'b' OR 'c' ). A group replaces text, a condition appends to it.
    virtual void GetExpressionText(GString& text) const = 0;
    virtual bool IsVisible(const GOOCStateMap& states) const = 0;
    virtual bool DependsOn(const GOOCGroup* group) const = 0;
    // Appends the groups that aren't there yet.
    virtual void CollectGroups(GArray<GOOCGroup*>& groups) const = 0;
};

// How a group is changed in what it is stored as.
class GOOCGroupImp : GNonCopyable {
  public:
    virtual ~GOOCGroupImp() = default;
    virtual void OnNameChanged(const GString& name) = 0;
};

// A document's own dictionaries need nothing more than the new name.
class GONativeOCGroupImp : public GOOCGroupImp {
  public:
    void OnNameChanged(const GString&) override {}
};

// A layer.
class GOOCGroup : public GOObject, public GOOCGroupBase {
  public:
    explicit GOOCGroup(const GADict& dict);
    ~GOOCGroup() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::OCGroup); }
    // Groups aren't copied: null.
    GOClone Clone(GOCloneStrategy&) const override { return nullptr; }
    void Accept(GOVisitor& visitor) override;

    const GADict& GetDict() const { return dict_; }
    // Throws GAExWrongObjectType when the group has none.
    GString GetName() const;
    void SetName(const GString& name);

    bool IsMemberDict() const override { return false; }
    void GetExpressionText(GString& text) const override;
    bool IsVisible(const GOOCStateMap& states) const override;
    bool DependsOn(const GOOCGroup* group) const override { return group == this; }
    void CollectGroups(GArray<GOOCGroup*>& groups) const override;

  private:
    const GADict dict_;
    std::unique_ptr<GOOCGroupImp> imp_;
};
