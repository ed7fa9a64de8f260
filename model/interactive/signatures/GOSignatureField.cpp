#include "model/interactive/signatures/GOSignatureField.h"

#include "model/document/GOObjectImpFactory.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"

GOSignatureField::GOSignatureField(const GADict& dict, const Parent& parent)
    : GOInteractiveFormField(dict, parent), imp_(GOObjectImpFactory::Get().CreateSignatureFieldImp(*this)) {}

GOSignatureField::GOSignatureField(const GADoc& doc, const Parent& parent, const GString& partialName)
    : GOInteractiveFormField(doc, parent, "Sig", partialName),
      imp_(GOObjectImpFactory::Get().CreateSignatureFieldImp(*this)) {
    GOSetSigFlags(doc, GOGetSigFlags(doc) | kGOSignaturesExist);
}

// A value that is there but can't be read is a broken signature.
bool GOSignatureField::IsSigned() const {
    const GADict dict = GetDict();
    const GNameKey key("V");
    if (!dict.IsSet() || !dict.Has(key)) return false;
    return !dict.Get(key).IsNull() || dict.GetDoc().RequireObjectFactory().IsUnreadable(dict.GetReferenceID(key));
}
