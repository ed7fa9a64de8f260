#pragma once

#include "visitors/GOVisitor.h"

// Forwards each visit and each Begin to the next more general kind, and in the end to VisitObject, which does nothing.
// An End is forwarded to the more general End alone.
class GOVDefault : public GOVisitor {
  public:
    void VisitObject(GOObject& object) override;

    void BeginDocument(GODocument& document) override;
    void EndDocument(GODocument& document) override;
    void BeginPage(GOPage& page) override;
    void EndPage(GOPage& page) override;
    void VisitAnnotation(GOAnnotation& annotation) override;
    void VisitOCGroup(GOOCGroup& group) override;

    void BeginContent(GOContent& content) override;
    void EndContent(GOContent& content) override;
    void BeginPageContent(GOContent& content) override;
    void EndPageContent(GOContent& content) override;
    void BeginFormContent(GOContent& content) override;
    void EndFormContent(GOContent& content) override;
    void BeginTilingPatternContent(GOContent& content) override;
    void EndTilingPatternContent(GOContent& content) override;
    void BeginType3GlyphContent(GOContent& content) override;
    void EndType3GlyphContent(GOContent& content) override;

    void VisitContentObject(GOContentObject& object) override;
    void VisitPath(GOPath& path) override;
    void VisitSubPath(GOSubPath& subPath) override;
    void VisitText(GOText& text) override;
    void VisitShading(GOShading& shading) override;
    void VisitInlineImage(GOInlineImage& image) override;
    void VisitInlinePS(GOInlinePS& postScript) override;
    void VisitMark(GOMark& mark) override;
    void VisitUnknownObject(GOUnknownObject& object) override;
    void VisitXObject(GOXObject& object) override;
    void VisitImage(GOImage& image) override;
    void VisitPSXObject(GOPSXObject& postScript) override;
    void BeginForm(GOForm& form) override;
    void EndForm(GOForm& form) override;

    void VisitClipPath(GOClipPath& clip) override;
    void VisitClipText(GOClipText& clip) override;
    void BeginClippingGroup(GOClippingGroup& group) override;
    void EndClippingGroup(GOClippingGroup& group) override;
    void BeginTextClippingGroup(GOTextClippingGroup& group) override;
    void EndTextClippingGroup(GOTextClippingGroup& group) override;

    void VisitResource(GOResource& resource) override;
    void VisitColorSpace(GOColorSpaceResource& space) override;
    void VisitExtGState(GOExtGStateResource& state) override;
    void VisitFontResource(GOFontResource& font) override;
    void VisitProperties(GOPropertiesResource& properties) override;
    void VisitShadingResource(GOShadingResource& shading) override;
    void VisitXObjectResource(GOXObjectResource& object) override;
    void VisitFormResource(GOFormResource& form) override;
    void VisitImageResource(GOImageResource& image) override;
};
