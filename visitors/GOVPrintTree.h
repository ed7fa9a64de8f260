#pragma once

#include <string>

#include "visitors/GOVisitorBase.h"

// Writes what a page consists of, one line for each object, those inside another set in by two spaces. For people who
// want to see what was understood of a page, and for tests.
class GOVPrintTree : public GOVisitorBase {
  public:
    explicit GOVPrintTree(std::string& out);

    // Failures are told to the error reporter.
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }

    void BeginPage(GOPage& page) override;
    void EndPage(GOPage& page) override;
    void VisitAnnotation(GOAnnotation& annotation) override;
    void BeginContent(GOContent& content) override;
    void EndContent(GOContent& content) override;

    void VisitPath(GOPath& path) override;
    void VisitText(GOText& text) override;
    void VisitShading(GOShading& shading) override;
    void VisitInlineImage(GOInlineImage& image) override;
    void VisitInlinePS(GOInlinePS& postScript) override;
    void VisitMark(GOMark& mark) override;
    void VisitUnknownObject(GOUnknownObject& object) override;
    void VisitXObject(GOXObject& object) override;
    void VisitImage(GOImage& image) override;
    void BeginForm(GOForm& form) override;
    void EndForm(GOForm& form) override;

  private:
    void Begin(const std::string& line);
    void End();
    void Write(const std::string& line);
    void WriteObject(const std::string& line, GOContentObject& object);

    GODefaultExHandler handler_;
    std::string& out_;
    int depth_ = 0;
};
