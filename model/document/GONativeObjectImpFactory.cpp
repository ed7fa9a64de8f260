#include "model/document/GONativeDocumentImp.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/catalog/GONativeBookmarkImp.h"
#include "model/document/layers/GOOCProperties.h"
#include "model/document/metadata/GOXMPMetadataImp.h"
#include "model/document/pages/GONativePageImp.h"
#include "model/interactive/signatures/GONativeDigitalSignatureSupportImp.h"
#include "model/interactive/signatures/GONativeSignatureFieldImp.h"

// Apart from Set, which every program calls at its end. Beside it the compiler would inline this destructor there, and
// with its table of virtual operations a thumbnail's program would link all editing and OpenSSL's signing, 5 MB.

GONativeObjectImpFactory::GONativeObjectImpFactory()
    : signatureSupport_(std::make_unique<GONativeDigitalSignatureSupportImp>()) {}

GONativeObjectImpFactory::~GONativeObjectImpFactory() = default;

std::unique_ptr<GOPageImp> GONativeObjectImpFactory::CreatePageImp(GOPage& page) {
    return std::make_unique<GONativePageImp>(page);
}

std::unique_ptr<GODocumentImp> GONativeObjectImpFactory::CreateDocumentImp(GODocument& document) {
    return std::make_unique<GONativeDocumentImp>(document);
}

std::unique_ptr<GOBookmarkImp> GONativeObjectImpFactory::CreateBookmarkImp(GOBookmark& bookmark) {
    return std::make_unique<GONativeBookmarkImp>(bookmark);
}

std::unique_ptr<GOOCGroupImp> GONativeObjectImpFactory::CreateOCGroupImp(GOOCGroup&) {
    return std::make_unique<GONativeOCGroupImp>();
}

std::unique_ptr<GOOCPropertiesImp> GONativeObjectImpFactory::CreateOCPropertiesImp(GOOCProperties& properties) {
    return std::make_unique<GONativeOCPropertiesImp>(properties);
}

std::unique_ptr<GOOCConfigDictImp> GONativeObjectImpFactory::CreateOCConfigDictImp(GOOCConfigDict& config) {
    return std::make_unique<GONativeOCConfigDictImp>(config);
}

std::unique_ptr<GOSignatureFieldImp> GONativeObjectImpFactory::CreateSignatureFieldImp(GOInteractiveFormField& field) {
    return std::make_unique<GONativeSignatureFieldImp>(field);
}

std::unique_ptr<GOXMPMetadataImp> GONativeObjectImpFactory::CreateXMPMetadataImp() {
    return std::make_unique<GONativeXMPMetadataImp>();
}
