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
        : _file(GMakeTestPdf(text, form)) {
        _doc = GADocFactory::Get()->OpenDocument(_file.GetPath(), GBuffer(), writable);
    }
    ~GTestDoc() {
        if (_doc.IsSet()) _doc.Close();
    }

    const GADoc& Get() const { return _doc; }
    const GADoc& operator*() const { return _doc; }
    const GADoc* operator->() const { return &_doc; }

  private:
    struct Layer {
        Layer() { GAInitialize(); }
        ~Layer() { GATerminate(); }
    };

    Layer _layer;
    GTestFile _file;
    GADoc _doc;
};
