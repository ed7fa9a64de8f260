#pragma once

#include <memory>

#include "model/interactive/fields/GOInteractiveFormField.h"

class GOSignatureFieldImp : GNonCopyable {
  public:
    virtual ~GOSignatureFieldImp() = default;
    virtual bool Verify() = 0;
};

// A field that holds a signature, or is to. GOSignatureRequest says how it gets one.
class GOSignatureField : public GOInteractiveFormField {
  public:
    GOSignatureField(const GADict& dict, const Parent& parent);
    // A new one; the form then says that it has signatures.
    GOSignatureField(const GADoc& doc, const Parent& parent, const GString& partialName);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SignatureField); }

    // Whether it has a value, sound or not.
    bool IsSigned() const;
    // True means no more than this: the file, from its start to where it ended when it was signed, is what the owner of
    // the enclosed certificate signed. Nobody checks who that is, and what was appended later may have changed
    // anything. It is the file that counts, not edits since it was opened; a full save breaks every signature.
    //
    // Throws when the file can't be read, and GAExWrongObjectType when ByteRange holds something other than numbers.
    bool Verify() const { return imp_->Verify(); }

  private:
    const std::unique_ptr<GOSignatureFieldImp> imp_;
};
