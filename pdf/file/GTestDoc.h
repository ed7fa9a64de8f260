#pragma once

#include "foundation/memory/GBuffer.h"
#include "pdf/file/GTestPdf.h"
#include "pdf/objects/GAObjectLayer.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocFactory.h"

// A document for tests, opened from PDF text (see GTestPdf.h) while the layer is started for it.
//
//     GTestDoc doc(R"(1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>)");
//     doc->GetCatalog()
class GTestDoc {
  public:
    explicit GTestDoc(std::string_view text, bool writable = false, GTestXRef form = GTestXRef::Table)
        : file_(GMakeTestPdf(text, form)) {
        doc_ = GADocFactory::Get()->OpenDocument(file_.GetPath(), GBuffer(), writable);
    }
    ~GTestDoc() {
        if (doc_.IsSet()) doc_.Close();
    }

    const GADoc& Get() const { return doc_; }
    const GADoc& operator*() const { return doc_; }
    const GADoc* operator->() const { return &doc_; }

  private:
    struct Layer {
        Layer() { GAInitialize(); }
        ~Layer() { GATerminate(); }
    };

    Layer layer_;
    GTestFile file_;
    GADoc doc_;
};
