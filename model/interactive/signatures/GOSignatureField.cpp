#include "model/interactive/signatures/GOSignatureField.h"

#include "model/document/GOObjectImpFactory.h"
#include "model/interactive/fields/GOAcroForm.h"

GOSignatureField::GOSignatureField(const GADict& dict, const Parent& parent)
    : GOInteractiveFormField(dict, parent), imp_(GOObjectImpFactory::Get().CreateSignatureFieldImp(*this)) {}

GOSignatureField::GOSignatureField(const GADoc& doc, const Parent& parent, const GString& partialName)
    : GOInteractiveFormField(doc, parent, "Sig", partialName),
      imp_(GOObjectImpFactory::Get().CreateSignatureFieldImp(*this)) {
    GOSetSigFlags(doc, GOGetSigFlags(doc) | kGOSignaturesExist);
}

// A value that can't be read, where the file refers to one, is a broken signature.
bool GOSignatureField::IsSigned() const {
    const GADict dict = GetDict();
    return dict.IsSet() && dict.Has(GNameKey("V"));
}
