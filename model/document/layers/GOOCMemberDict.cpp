#include "model/document/layers/GOOCMemberDict.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GStringTables.h"
#include "model/document/errors/GOException.h"
#include "model/document/layers/GOOCProperties.h"
#include "pdf/objects/values/GAValues.h"

using Kind = GOOCExpression::Kind;

static std::unique_ptr<GOOCExpression> MakeNode(Kind kind) {
    auto node = std::make_unique<GOOCExpression>();
    node->kind = kind;
    return node;
}

bool GOOCExpression::IsTrue(const GOOCStateMap& states) const {
    const auto isTrue = [&](const std::unique_ptr<GOOCExpression>& operand) { return operand->IsTrue(states); };
    switch (kind) {
        case Kind::Group:
            return group->IsVisible(states);
        case Kind::Not:
            return !operands.IsEmpty() && !isTrue(operands[0]);
        case Kind::And:
            return std::all_of(operands.begin(), operands.end(), isTrue);
        default:
            return std::any_of(operands.begin(), operands.end(), isTrue);
    }
}

void GOOCExpression::AppendText(GString& text, bool isOutermost) const {
    if (kind == Kind::Group) {
        GString name;
        group->GetExpressionText(name);
        text += name;
        return;
    }
    if (operands.IsEmpty()) return;
    const GString word = GGetString(kind == Kind::Not ? kGOTextNot : kind == Kind::Or ? kGOTextOr : kGOTextAnd);
    const bool isSingle = operands.GetCount() == 1;
    const bool hasBrackets = !isOutermost && (kind == Kind::Not || !isSingle);
    if (hasBrackets) text += "( ";
    if (kind == Kind::Not) {
        text += word + " ";
        operands[0]->AppendText(text, false);
    } else {
        for (int32_t i = 0; i < operands.GetCount(); ++i) {
            if (i > 0) text += GString(" ") + word + " ";
            operands[i]->AppendText(text, isOutermost && isSingle);
        }
    }
    if (hasBrackets) text += " )";
}

// An array that comes a second time, perhaps inside itself, is left out.
struct GOOCMemberDict::Parse {
    std::unordered_set<GAObject, GAObjectIdentityHash> seen;
    GVisitedSet<GOOCGroup*> members;
    int32_t depth = 0;
};

GOOCMemberDict::GOOCMemberDict(GOOCProperties& properties, const GADict& dict) : properties_(properties), dict_(dict) {
    const GNameKey expression("VE");
    Parse parse;
    expression_ = dict.Has(expression) ? ParseExpression(dict.GetArray(expression), parse) : MakePolicy(parse);
}

void GOOCMemberDict::AddGroup(GOOCExpression& expression, const GAObject& dict, Parse& parse) {
    auto operand = MakeNode(Kind::Group);
    operand->group = properties_.GetGroup(dict);
    if (parse.members.Add(operand->group)) members_.Append(operand->group);
    expression.operands.Append(std::move(operand));
}

std::unique_ptr<GOOCExpression> GOOCMemberDict::ParseExpression(const GAArray& array, Parse& parse) {
    const GDepthGuard guard(parse.depth, kMaxNestedObjects);
    const GAObject first = array.Get(0);
    if (!guard || !parse.seen.insert(array).second || first.GetType() != GAType::Name) return nullptr;
    const GAName word = first.ToName();
    const bool isNot = word.EqualsText("Not"), isAnd = word.EqualsText("And");
    if (!isNot && !isAnd && !word.EqualsText("Or")) return nullptr;
    auto node = MakeNode(isNot ? Kind::Not : isAnd ? Kind::And : Kind::Or);
    for (int32_t i = 1; i < array.GetCount(); ++i) {
        const GAObject element = array.Get(i);
        if (element.GetType() == GAType::Dict) {
            AddGroup(*node, element, parse);
        } else if (element.GetType() == GAType::Array) {
            if (auto operand = ParseExpression(element.ToArray(), parse)) node->operands.Append(std::move(operand));
        }
    }
    return node;
}

std::unique_ptr<GOOCExpression> GOOCMemberDict::MakePolicy(Parse& parse) {
    const GNameKey groupsKey("OCGs"), policyKey("P");
    if (!dict_.Has(groupsKey)) return nullptr;
    const GAName policy = dict_.Has(policyKey) ? dict_.GetName(policyKey) : GAName();
    const auto isPolicy = [&](const char* name) { return policy.IsSet() && policy.EqualsText(name); };
    const bool isAnyOff = isPolicy("AnyOff");
    auto node = MakeNode(isAnyOff || isPolicy("AllOn") ? Kind::And : Kind::Or);
    const GAObject groups = dict_.Get(groupsKey);
    if (groups.GetType() == GAType::Dict) AddGroup(*node, groups, parse);
    for (int32_t i = 0; groups.GetType() == GAType::Array && i < groups.ToArray().GetCount(); ++i) {
        const GAObject element = groups.ToArray().Get(i);
        if (element.GetType() == GAType::Dict) AddGroup(*node, element, parse);
    }
    if (!isAnyOff && !isPolicy("AllOff")) return node;
    auto negation = MakeNode(Kind::Not);
    negation->operands.Append(std::move(node));
    return negation;
}

void GOOCMemberDict::GetExpressionText(GString& text) const {
    if (expression_) expression_->AppendText(text, true);
}

bool GOOCMemberDict::IsVisible(const GOOCStateMap& states) const {
    return !expression_ || expression_->IsTrue(states);
}

bool GOOCMemberDict::DependsOn(const GOOCGroup* group) const {
    return members_.Contains(const_cast<GOOCGroup*>(group));
}

void GOOCMemberDict::CollectGroups(GArray<GOOCGroup*>& groups) const {
    GVisitedSet<GOOCGroup*> present;
    for (GOOCGroup* group : groups) present.Add(group);
    for (GOOCGroup* member : members_) {
        if (present.Add(member)) groups.Append(member);
    }
}
