#pragma once

#include <cstdint>
#include <memory>

#include "model/document/layers/GOOCGroup.h"

class GAArray;
class GOOCProperties;

// A node of a condition: a group, or what becomes of the nodes below it.
struct GOOCExpression {
    enum class Kind : int32_t { Group = 1, Not, And, Or };

    bool IsTrue(const GOOCStateMap& states) const;
    // Only an inner node puts brackets around itself.
    void AppendText(GString& text, bool isOutermost) const;

    Kind kind;
    GOOCGroup* group = nullptr;
    GArray<std::unique_ptr<GOOCExpression>> operands;
};

// A condition on groups: either an expression of any form, or groups and what all or any of them must be. It is read
// once. What has no condition is visible.
class GOOCMemberDict : public GOOCGroupBase {
  public:
    GOOCMemberDict(GOOCProperties& properties, const GADict& dict);

    const GADict& GetDict() const { return dict_; }

    bool IsMemberDict() const override { return true; }
    void GetExpressionText(GString& text) const override;
    bool IsVisible(const GOOCStateMap& states) const override;
    bool DependsOn(const GOOCGroup* group) const override;
    void CollectGroups(GArray<GOOCGroup*>& groups) const override;

  private:
    struct Parse;

    std::unique_ptr<GOOCExpression> ParseExpression(const GAArray& array, Parse& parse);
    std::unique_ptr<GOOCExpression> MakePolicy(Parse& parse);
    void AddGroup(GOOCExpression& expression, const GAObject& dict, Parse& parse);

    GOOCProperties& properties_;
    const GADict dict_;
    GArray<GOOCGroup*> members_;
    std::unique_ptr<GOOCExpression> expression_;
};
