#pragma once

#include <vector>

#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocFactory.h"

// Makes documents over PDF files and keeps each of them until nobody else does.
class GADocNativeFactory : public GADocFactory {
  public:
    ~GADocNativeFactory() override;

    GADoc NewDocument() override;
    // There is no search by path: a file opened twice gives two documents.
    GADoc OpenDocument(const GPathName& path, const GBuffer& password, bool writable) override;
    void GetTempFolder(GPathName& out) override;

  private:
    // Closes and lets go the documents that nobody else holds.
    void PurgeUnusedDocuments();

    std::vector<GADoc> documents_;
};
