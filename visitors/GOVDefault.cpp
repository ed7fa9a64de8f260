#include "visitors/GOVDefault.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOMark.h"
#include "model/content/elements/GOUnknownObject.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/forms/GOPSXObject.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOSubPath.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/content/text/GOText.h"
#include "model/document/GODocument.h"
#include "model/document/layers/GOOCGroup.h"
#include "model/document/pages/GOPage.h"
#include "model/document/resources/GOPropertiesResource.h"
#include "model/interactive/GOAnnotation.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageResource.h"
#include "model/resources/images/GOInlineImage.h"

void GOVDefault::VisitObject(GOObject&) {}

void GOVDefault::BeginDocument(GODocument& document) {
    VisitObject(document);
}
void GOVDefault::EndDocument(GODocument&) {}
void GOVDefault::BeginPage(GOPage& page) {
    VisitObject(page);
}
void GOVDefault::EndPage(GOPage&) {}
void GOVDefault::VisitAnnotation(GOAnnotation& annotation) {
    VisitObject(annotation);
}

void GOVDefault::VisitOCGroup(GOOCGroup& group) {
    VisitObject(group);
}

void GOVDefault::BeginContent(GOContent& content) {
    VisitObject(content);
}
void GOVDefault::EndContent(GOContent&) {}
void GOVDefault::BeginPageContent(GOContent& content) {
    BeginContent(content);
}
void GOVDefault::EndPageContent(GOContent& content) {
    EndContent(content);
}
void GOVDefault::BeginFormContent(GOContent& content) {
    BeginContent(content);
}
void GOVDefault::EndFormContent(GOContent& content) {
    EndContent(content);
}
void GOVDefault::BeginTilingPatternContent(GOContent& content) {
    BeginContent(content);
}
void GOVDefault::EndTilingPatternContent(GOContent& content) {
    EndContent(content);
}
void GOVDefault::BeginType3GlyphContent(GOContent& content) {
    BeginContent(content);
}
void GOVDefault::EndType3GlyphContent(GOContent& content) {
    EndContent(content);
}

void GOVDefault::VisitContentObject(GOContentObject& object) {
    VisitObject(object);
}
void GOVDefault::VisitPath(GOPath& path) {
    VisitContentObject(path);
}
void GOVDefault::VisitSubPath(GOSubPath& subPath) {
    VisitContentObject(subPath);
}
void GOVDefault::VisitText(GOText& text) {
    VisitContentObject(text);
}
void GOVDefault::VisitShading(GOShading& shading) {
    VisitContentObject(shading);
}
void GOVDefault::VisitInlineImage(GOInlineImage& image) {
    VisitContentObject(image);
}
void GOVDefault::VisitInlinePS(GOInlinePS& postScript) {
    VisitContentObject(postScript);
}
void GOVDefault::VisitMark(GOMark& mark) {
    VisitContentObject(mark);
}
void GOVDefault::VisitUnknownObject(GOUnknownObject& object) {
    VisitContentObject(object);
}
void GOVDefault::VisitXObject(GOXObject& object) {
    VisitContentObject(object);
}
void GOVDefault::VisitImage(GOImage& image) {
    VisitXObject(image);
}
void GOVDefault::VisitPSXObject(GOPSXObject& postScript) {
    VisitXObject(postScript);
}
void GOVDefault::BeginForm(GOForm& form) {
    VisitXObject(form);
}
void GOVDefault::EndForm(GOForm&) {}

void GOVDefault::VisitClipPath(GOClipPath& clip) {
    VisitContentObject(clip);
}
void GOVDefault::VisitClipText(GOClipText& clip) {
    VisitContentObject(clip);
}
void GOVDefault::BeginClippingGroup(GOClippingGroup& group) {
    VisitContentObject(group);
}
void GOVDefault::EndClippingGroup(GOClippingGroup&) {}
void GOVDefault::BeginTextClippingGroup(GOTextClippingGroup& group) {
    BeginClippingGroup(group);
}
void GOVDefault::EndTextClippingGroup(GOTextClippingGroup& group) {
    EndClippingGroup(group);
}

void GOVDefault::VisitResource(GOResource& resource) {
    VisitObject(resource);
}
void GOVDefault::VisitColorSpace(GOColorSpaceResource& space) {
    VisitResource(space);
}
void GOVDefault::VisitExtGState(GOExtGStateResource& state) {
    VisitResource(state);
}
void GOVDefault::VisitFontResource(GOFontResource& font) {
    VisitResource(font);
}
void GOVDefault::VisitProperties(GOPropertiesResource& properties) {
    VisitResource(properties);
}
void GOVDefault::VisitShadingResource(GOShadingResource& shading) {
    VisitResource(shading);
}
void GOVDefault::VisitXObjectResource(GOXObjectResource& object) {
    VisitResource(object);
}
void GOVDefault::VisitFormResource(GOFormResource& form) {
    VisitXObjectResource(form);
}
void GOVDefault::VisitImageResource(GOImageResource& image) {
    VisitXObjectResource(image);
}
