#include "model/interactive/fields/GOInteractiveFormField.h"

#include "foundation/GLimits.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

// Names and destructors go up through the parents.
static int32_t CheckDepth(int32_t depth) {
    if (depth > kMaxFieldDepth) throw GAExWrongObjectType();
    return depth;
}

// Before anything is written: a parent that has lost its dictionary, or belongs to another document, won't do.
static const GADoc& CheckParent(const GADoc& doc, const GOInteractiveFormField::Parent& parent) {
    if (parent && parent->GetDict().ToDict().GetDoc() != doc) throw GAExWrongObjectType();
    return doc;
}

GOInteractiveFormField::GOInteractiveFormField(const GADict& dict, const Parent& parent)
    : parent_(parent),
      depth_(CheckDepth(parent ? parent->depth_ + 1 : 1)),
      dict_(dict),
      type_(dict.GetName(GNameKey("FT")).GetName()),
      partialName_(dict.GetString(GNameKey("T")).GetText()) {}

GOInteractiveFormField::GOInteractiveFormField(const GADoc& doc, const Parent& parent, const GBuffer& type,
                                               const GString& partialName)
    : parent_(parent),
      depth_(CheckDepth(parent ? parent->depth_ + 1 : 1)),
      dict_(CheckParent(doc, parent), GAStorage::Indirect),
      type_(type),
      partialName_(partialName) {
    const GADict dict = GetDict();
    if (parent) GOAddKid(parent->GetDict(), dict);
    dict.Put(GNameKey("FT"), GAName(doc, type, GAStorage::Direct));
    dict.Put(GNameKey("T"), GAString(doc, partialName, GAStorage::Direct));
}

std::unique_ptr<GOInteractiveFormField> GOInteractiveFormField::Create(const GADict& dict, const Parent& parent) {
    const GAObject type = dict.Get(GNameKey("FT"));
    if (type.GetType() != GAType::Name) return nullptr;
    if (GAIsName(type, "Tx")) return std::make_unique<GOTextField>(dict, parent);
    if (GAIsName(type, "Sig")) return std::make_unique<GOSignatureField>(dict, parent);
    return std::make_unique<GOInteractiveFormField>(dict, parent);
}

GOClone GOInteractiveFormField::Clone(GOCloneStrategy& strategy) const {
    GAObject copy = GetDict();
    if (!copy.IsSet()) return nullptr;
    strategy.ClonePDFObject(copy);
    const GADict dict = copy.ToDict();
    if (strategy.GetPDFStrategy() && !GOIsTopLevelField(dict))
        GOGetOrCreateAcroFormFields(strategy.GetTargetDoc()).Append(dict);
    return GSharedObject<GOInteractiveFormField>(GOObjectFactory::Get()->GetFormField(dict));
}

void GOInteractiveFormField::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitObject(*this); });
}

GString GOInteractiveFormField::GetFullName() const {
    return parent_ ? parent_->GetFullName() + GString(".") + partialName_ : partialName_;
}

bool GOInteractiveFormField::HasWidgets() const {
    return HasWidgets(GOIsTopLevelField);
}

bool GOInteractiveFormField::HasWidgets(const std::function<bool(const GADict&)>& isTopLevel) const {
    const GADict dict = GetDict();
    if (!dict.IsSet()) return false;
    const GNameKey key("Kids");
    const GAArray kids = dict.Get(key).IsNull() ? GAArray() : dict.GetArray(key);
    for (int32_t i = 0; kids.IsSet() && i < kids.GetCount(); ++i) {
        // A save leaves null for those that were on deleted pages.
        if (!kids.Get(i).IsNull()) return !isTopLevel(kids.GetDict(i));
    }
    return GAIsName(dict.Get(GNameKey("Subtype")), "Widget");
}
