#pragma once

#include <memory>

#include "foundation/memory/GNonCopyable.h"

class GOBookmark;
class GOBookmarkImp;
class GODigitalSignatureSupportImp;
class GODocument;
class GODocumentImp;
class GOInteractiveFormField;
class GOOCConfigDict;
class GOOCConfigDictImp;
class GOOCGroup;
class GOOCGroupImp;
class GOOCProperties;
class GOOCPropertiesImp;
class GOPage;
class GOPageImp;
class GOSignatureFieldImp;
class GOXMPMetadataImp;

// Makes what documents, and the parts of them, change themselves through.
class GOObjectImpFactory : GNonCopyable {
  public:
    virtual ~GOObjectImpFactory() = default;

    // The installed factory; on first use a GONativeObjectImpFactory.
    static GOObjectImpFactory& Get();
    // Null: the next use installs a new native one.
    static void Set(std::unique_ptr<GOObjectImpFactory> factory);

    virtual std::unique_ptr<GOPageImp> CreatePageImp(GOPage& page) = 0;
    virtual std::unique_ptr<GODocumentImp> CreateDocumentImp(GODocument& document) = 0;
    virtual std::unique_ptr<GOBookmarkImp> CreateBookmarkImp(GOBookmark& bookmark) = 0;
    virtual std::unique_ptr<GOOCGroupImp> CreateOCGroupImp(GOOCGroup& group) = 0;
    virtual std::unique_ptr<GOOCPropertiesImp> CreateOCPropertiesImp(GOOCProperties& properties) = 0;
    virtual std::unique_ptr<GOOCConfigDictImp> CreateOCConfigDictImp(GOOCConfigDict& config) = 0;
    virtual std::unique_ptr<GOSignatureFieldImp> CreateSignatureFieldImp(GOInteractiveFormField& field) = 0;
    virtual std::unique_ptr<GOXMPMetadataImp> CreateXMPMetadataImp() = 0;
    // The same for all documents.
    virtual GODigitalSignatureSupportImp& GetDigitalSignatureSupport() = 0;
};

// Its objects work on the PDF values of the document.
class GONativeObjectImpFactory : public GOObjectImpFactory {
  public:
    GONativeObjectImpFactory();
    ~GONativeObjectImpFactory() override;

    std::unique_ptr<GOPageImp> CreatePageImp(GOPage& page) override;
    std::unique_ptr<GODocumentImp> CreateDocumentImp(GODocument& document) override;
    std::unique_ptr<GOBookmarkImp> CreateBookmarkImp(GOBookmark& bookmark) override;
    std::unique_ptr<GOOCGroupImp> CreateOCGroupImp(GOOCGroup& group) override;
    std::unique_ptr<GOOCPropertiesImp> CreateOCPropertiesImp(GOOCProperties& properties) override;
    std::unique_ptr<GOOCConfigDictImp> CreateOCConfigDictImp(GOOCConfigDict& config) override;
    std::unique_ptr<GOSignatureFieldImp> CreateSignatureFieldImp(GOInteractiveFormField& field) override;
    std::unique_ptr<GOXMPMetadataImp> CreateXMPMetadataImp() override;
    GODigitalSignatureSupportImp& GetDigitalSignatureSupport() override { return *signatureSupport_; }

  private:
    const std::unique_ptr<GODigitalSignatureSupportImp> signatureSupport_;
};
