#pragma once

class GOAnnotation;
class GOClipPath;
class GOClippingGroup;
class GOClipText;
class GOColorSpaceResource;
class GOContent;
class GOContentObject;
class GODocument;
class GOExceptionHandler;
class GOExtGStateResource;
class GOFontResource;
class GOForm;
class GOFormResource;
class GOImage;
class GOImageResource;
class GOInlineImage;
class GOInlinePS;
class GOMark;
class GOObject;
class GOOCGroup;
class GOPage;
class GOPath;
class GOProcessingStrategy;
class GOPropertiesResource;
class GOPSXObject;
class GOResource;
class GOShading;
class GOShadingResource;
class GOSubPath;
class GOText;
class GOTextClippingGroup;
class GOUnknownObject;
class GOXObject;
class GOXObjectResource;

// A walk over the object model. Every model object's Accept calls the operation of its own kind; what has children is
// enclosed in a Begin and an End. What is visited at all, and in which order, is up to the strategy; what happens to a
// failure inside one object is up to the handler. Both live as long as the visitor.
//
// The contents of pages, forms, patterns, glyphs and soft masks come as GOContent, because a content that is handed on
// while it is parsed presents itself as one of them without being of its class.
class GOVisitor {
  public:
    virtual ~GOVisitor() = default;

    virtual GOProcessingStrategy& GetProcessingStrategy() = 0;
    virtual GOExceptionHandler& GetExceptionHandler() = 0;

    virtual void VisitObject(GOObject& object) = 0;

    virtual void BeginDocument(GODocument& document) = 0;
    virtual void EndDocument(GODocument& document) = 0;
    virtual void BeginPage(GOPage& page) = 0;
    virtual void EndPage(GOPage& page) = 0;
    virtual void VisitAnnotation(GOAnnotation& annotation) = 0;
    virtual void VisitOCGroup(GOOCGroup& group) = 0;

    virtual void BeginContent(GOContent& content) = 0;
    virtual void EndContent(GOContent& content) = 0;
    virtual void BeginPageContent(GOContent& content) = 0;
    virtual void EndPageContent(GOContent& content) = 0;
    virtual void BeginFormContent(GOContent& content) = 0;
    virtual void EndFormContent(GOContent& content) = 0;
    virtual void BeginTilingPatternContent(GOContent& content) = 0;
    virtual void EndTilingPatternContent(GOContent& content) = 0;
    virtual void BeginType3GlyphContent(GOContent& content) = 0;
    virtual void EndType3GlyphContent(GOContent& content) = 0;

    virtual void VisitContentObject(GOContentObject& object) = 0;
    virtual void VisitPath(GOPath& path) = 0;
    virtual void VisitSubPath(GOSubPath& subPath) = 0;
    virtual void VisitText(GOText& text) = 0;
    virtual void VisitShading(GOShading& shading) = 0;
    virtual void VisitInlineImage(GOInlineImage& image) = 0;
    virtual void VisitInlinePS(GOInlinePS& postScript) = 0;
    virtual void VisitMark(GOMark& mark) = 0;
    virtual void VisitUnknownObject(GOUnknownObject& object) = 0;
    virtual void VisitXObject(GOXObject& object) = 0;
    virtual void VisitImage(GOImage& image) = 0;
    virtual void VisitPSXObject(GOPSXObject& postScript) = 0;
    virtual void BeginForm(GOForm& form) = 0;
    virtual void EndForm(GOForm& form) = 0;

    virtual void VisitClipPath(GOClipPath& clip) = 0;
    virtual void VisitClipText(GOClipText& clip) = 0;
    virtual void BeginClippingGroup(GOClippingGroup& group) = 0;
    virtual void EndClippingGroup(GOClippingGroup& group) = 0;
    virtual void BeginTextClippingGroup(GOTextClippingGroup& group) = 0;
    virtual void EndTextClippingGroup(GOTextClippingGroup& group) = 0;

    virtual void VisitResource(GOResource& resource) = 0;
    virtual void VisitColorSpace(GOColorSpaceResource& space) = 0;
    virtual void VisitExtGState(GOExtGStateResource& state) = 0;
    virtual void VisitFontResource(GOFontResource& font) = 0;
    virtual void VisitProperties(GOPropertiesResource& properties) = 0;
    virtual void VisitShadingResource(GOShadingResource& shading) = 0;
    virtual void VisitXObjectResource(GOXObjectResource& object) = 0;
    virtual void VisitFormResource(GOFormResource& form) = 0;
    virtual void VisitImageResource(GOImageResource& image) = 0;
};
