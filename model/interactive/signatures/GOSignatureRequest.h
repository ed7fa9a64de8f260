#pragma once

#include <memory>

#include "EncryptionLayer/GSecretBuffer.h"
#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

class GOSignatureRequestListener {
  public:
    virtual ~GOSignatureRequestListener() = default;
    // Why the document was saved without the signature.
    virtual void OnError(const GString& text) = 0;
};

// Asks the next GODocument::Save to sign a field that has a widget; see GODigitalSignatureSupportImp for a new one.
//
// When signing fails, the document is saved without the signature, and the listener is told why; without a listener
// Save then throws the failure. Only an incremental save leaves earlier signatures intact.
class GOSignatureRequest {
  public:
    // The credentials are a PKCS#12 file. Copies of the request share the listener, and each wipes its password.
    GOSignatureRequest(const GPathName& credentials, const GBuffer& password, const GString& fieldName,
                       std::shared_ptr<GOSignatureRequestListener> listener = nullptr)
        : credentials_(credentials), password_(password), fieldName_(fieldName), listener_(std::move(listener)) {}

    // The full name.
    const GString& GetFieldName() const { return fieldName_; }
    void GetCredentials(GPathName& file, GSecretBuffer& password) const {
        file = credentials_;
        password = password_;
    }

    bool HasListener() const { return listener_ != nullptr; }
    void ReportError(const GString& text) const {
        if (listener_) listener_->OnError(text);
    }

  private:
    GPathName credentials_;
    GSecretBuffer password_;
    GString fieldName_;
    std::shared_ptr<GOSignatureRequestListener> listener_;
};
