#pragma once

#include "model/interactive/signatures/GOSignatureField.h"

// Verifies a detached PKCS#7 signature against the file that the document has open.
class GONativeSignatureFieldImp : public GOSignatureFieldImp {
  public:
    explicit GONativeSignatureFieldImp(const GOInteractiveFormField& field) : field_(field) {}

    bool Verify() override;

  private:
    const GOInteractiveFormField& field_;
};
