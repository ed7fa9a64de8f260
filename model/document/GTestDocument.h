#pragma once

#include <string>
#include <string_view>

#include "model/document/GODocument.h"
#include "model/document/GOModel.h"
#include "model/document/pages/GOPage.h"
#include "pdf/file/GTestPdf.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVPrintTree.h"

// A started object model for as long as a test runs.
struct GTestModel {
    GTestModel() { GOInitialize(); }
    ~GTestModel() { GOTerminate(); }
};

// A document from PDF text; see GMakeTestPdf.
class GTestDocument {
  public:
    explicit GTestDocument(std::string_view text) : file_(GMakeTestPdf(text)), document_(file_.GetPath()) {}
    GODocument* operator->() { return &document_; }
    GODocument& operator*() { return document_; }

  private:
    GTestModel model_;
    GTestFile file_;
    GODocument document_;
};

inline std::string GPrintPage(GODocument& document, int32_t index = 0) {
    std::string tree;
    GOVPrintTree printer(tree);
    document.GetPage(index)->Accept(printer);
    return tree;
}

// The first page as other viewers see it after its content was written back.
inline GSharedObject<GOPage> GGetWrittenPage(GODocument& document) {
    GAObject dict = document.GetPage(0)->GetPageDict();
    GAShallowCloneStrategy sharing;
    dict.Clone(sharing, document.GetGADoc());
    dict.ToDict().Remove(GNameKey("TQVM:ViewModeSupport"));
    return GSharedObject<GOPage>(new GOPage(document, dict.ToDict(), 0));
}

// A document of one page. The resources are the entries of their dictionary; further objects begin with number 10.
inline std::string GMakePageText(const std::string& content, const std::string& resources = "",
                                 const std::string& objects = "") {
    return "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
           "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R /Resources << " +
           resources + " >> >> endobj\n4 0 obj << /Length @ >> stream\n" + content + "\nendstream endobj\n" + objects +
           "\ntrailer << /Root 1 0 R >>\n";
}
