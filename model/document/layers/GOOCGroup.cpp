#include "model/document/layers/GOOCGroup.h"

#include "foundation/text/GString.h"
#include "model/document/GOObjectImpFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAString.h"
#include "visitors/GOVisitGuard.h"

GOOCGroup::GOOCGroup(const GADict& dict) : dict_(dict), imp_(GOObjectImpFactory::Get().CreateOCGroupImp(*this)) {}
GOOCGroup::~GOOCGroup() = default;

void GOOCGroup::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitOCGroup(*this); });
}

GString GOOCGroup::GetName() const {
    return dict_.GetString(GNameKey("Name")).GetText();
}

void GOOCGroup::SetName(const GString& name) {
    dict_.Put(GNameKey("Name"), GAString(dict_.GetDoc(), name, GAStorage::Direct));
    imp_->OnNameChanged(name);
}

void GOOCGroup::GetExpressionText(GString& text) const {
    text = GString("'") + GetName() + "'";
}

bool GOOCGroup::IsVisible(const GOOCStateMap& states) const {
    const bool* state = states.Find(const_cast<GOOCGroup*>(this));
    return !state || *state;
}

void GOOCGroup::CollectGroups(GArray<GOOCGroup*>& groups) const {
    groups.AppendIfAbsent(const_cast<GOOCGroup*>(this));
}
