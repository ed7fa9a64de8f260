#pragma once

#include <functional>
#include <memory>

#include "foundation/memory/GNonCopyable.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/text/GString.h"
#include "model/document/GOObject.h"
#include "model/interactive/fields/GOCachedFieldDict.h"

// One field of a document's interactive form. GOInteractiveFormManager makes and keeps them; unlike its dictionary, a
// field outlives saves. Its type and name are those that it had when it was made, and none is inherited.
class GOInteractiveFormField : public GOObject, public GRefCount, GNonCopyable {
  public:
    using Parent = GSharedObject<GOInteractiveFormField>;

    // GAExWrongObjectType unless FT is a name and T a string, and beyond kMaxFieldDepth.
    GOInteractiveFormField(const GADict& dict, const Parent& parent);
    // A new field, in the form's Fields and among its parent's Kids.
    GOInteractiveFormField(const GADoc& doc, const Parent& parent, const GBuffer& type, const GString& partialName);

    // An object of the class that FT asks for; null when that is no name.
    static std::unique_ptr<GOInteractiveFormField> Create(const GADict& dict, const Parent& parent);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::InteractiveFormField); }
    // A cloned dictionary joins the Fields of the target's form. Where the strategy shares PDF objects, it is this
    // field.
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    // Not set once the document is closed, or was saved without the field.
    GADict GetDict() const { return dict_.GetDict(); }
    const Parent& GetParent() const { return parent_; }
    // Such as "Sig" or "Tx".
    const GBuffer& GetFieldType() const { return type_; }
    const GString& GetPartialName() const { return partialName_; }
    // The partial names from the top down, joined with ".".
    GString GetFullName() const;
    // Whether it is its own widget, or has kids that aren't listed as fields. Throws when the first kid is no
    // dictionary.
    bool HasWidgets() const;
    // After the value was changed in the file, behind the document's back.
    void ReloadValue() { dict_.ReloadValue(); }

  private:
    friend class GOInteractiveFormManager;

    bool HasWidgets(const std::function<bool(const GADict&)>& isTopLevel) const;

    const Parent parent_;
    const int32_t depth_;
    GOCachedFieldDict dict_;
    const GBuffer type_;
    const GString partialName_;
};

class GOTextField : public GOInteractiveFormField {
  public:
    GOTextField(const GADict& dict, const Parent& parent) : GOInteractiveFormField(dict, parent) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TextField); }
};
