#pragma once

#include <memory>

class GODocument;
class GODocumentImp;
class GOPage;
class GOPageImp;

// Makes the objects through which documents and pages edit the PDF structure that they stand on. The native ones, made
// unless another factory is installed, edit the PDF objects themselves.
class GOObjectImpFactory {
  public:
    virtual ~GOObjectImpFactory() = default;

    virtual std::unique_ptr<GOPageImp> CreatePageImp(GOPage& page) = 0;
    virtual std::unique_ptr<GODocumentImp> CreateDocumentImp(GODocument& document) = 0;

    // Never null.
    static GOObjectImpFactory& Get();
    // Null removes the installed one.
    static void Set(std::unique_ptr<GOObjectImpFactory> factory);
};

class GONativeObjectImpFactory : public GOObjectImpFactory {
  public:
    std::unique_ptr<GOPageImp> CreatePageImp(GOPage& page) override;
    std::unique_ptr<GODocumentImp> CreateDocumentImp(GODocument& document) override;
};
