#include "visitors/GOVPrintTree.h"

#include <cstdio>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOShading.h"
#include "fonts/formats/encodings/GFEncoding.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/geometry/GPathData.h"
#include "foundation/text/GString.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOMark.h"
#include "model/content/elements/GOUnknownObject.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOPSXObject.h"
#include "model/content/paths/GOPath.h"
#include "model/content/text/GOText.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/GOAnnotation.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"

namespace {

std::string Print(const GBuffer& bytes) {
    return std::string(bytes.GetView());
}

std::string Print(std::initializer_list<double> numbers) {
    std::string out;
    for (double number : numbers) {
        char text[32];
        std::snprintf(text, sizeof(text), "%s%.6g", out.empty() ? "" : " ", number);
        out += text;
    }
    return out;
}

// GOTextBase::GetText has no text at all where the font lacks a single character.
std::string PrintCharacters(const GOText& text) {
    GBuffer utf16;
    GFEncoding* encoding = text.GetFont() ? text.GetFont()->GetEncoding() : nullptr;
    if (encoding) encoding->ToUnicode(text.GetAllBytes(), utf16);
    return Print(GString(utf16, GUnicodeEncoding::GetGlobal(), false).EncodeToBuffer(GPlatformEncoding::GetSystem()));
}

std::string Print(const GOColor& color) {
    if (!color.HasColorSpace()) return "none";
    GBuffer family;
    color.GetColorSpace()->GetFamilyName(family);
    std::string out = Print(family);
    GArray<double> components;
    if (color.GetValue()) color.GetValue()->GetComponents(components);
    for (double component : components) out += " " + Print({component});
    return out;
}

std::string Print(const GPathData& data) {
    std::string out;
    for (GPathDataIterator record(data); record.Next();) {
        const GPoint a = record.GetPoint(), b = record.GetPoint2(), c = record.GetPoint3();
        if (!out.empty()) out += " ";
        switch (record.GetOpcode()) {
            case GPathOpcode::MoveTo:
                out += Print({a.x, a.y}) + " m";
                break;
            case GPathOpcode::LineTo:
                out += Print({a.x, a.y}) + " l";
                break;
            case GPathOpcode::Rect:
                out += Print({a.x, a.y, b.x, b.y}) + " re";
                break;
            case GPathOpcode::CurveTo:
                out += Print({a.x, a.y, b.x, b.y, c.x, c.y}) + " c";
                break;
            case GPathOpcode::CurveTo5:
                out += Print({a.x, a.y, b.x, b.y}) + " v";
                break;
            case GPathOpcode::CurveTo6:
                out += Print({a.x, a.y, b.x, b.y}) + " y";
                break;
            default:
                out += "h";
        }
    }
    return out;
}

int32_t CountClips(const GOClippingObject* clip) {
    if (!clip) return 0;
    if (!clip->IsKindOf(GOType::ClippingGroup)) return 1;
    const auto& group = static_cast<const GOClippingGroup&>(*clip);
    int32_t count = 0;
    for (int32_t i = 0; i < group.GetCount(); ++i) count += CountClips(group.GetAt(i));
    return count;
}

}  // namespace

GOVPrintTree::GOVPrintTree(std::string& out) : out_(out) {
    GOTypeMask& wanted = GetProcessingStrategy().EditWantedClasses();
    wanted = GOType::Contents;
    wanted |= GOType::Annotation;
}

void GOVPrintTree::Write(const std::string& line) {
    out_ += std::string(size_t(depth_) * 2, ' ') + line + "\n";
}

void GOVPrintTree::Begin(const std::string& line) {
    Write(line);
    ++depth_;
}

void GOVPrintTree::End() {
    --depth_;
}

void GOVPrintTree::WriteObject(const std::string& line, GOContentObject& object) {
    std::string suffix;
    if (object.IsKindOf(GOType::Element)) {
        const auto& element = static_cast<const GOElement&>(object);
        const GMatrix& m = element.GetMatrix();
        if (!(m == GMatrix())) suffix += " [" + Print({m.a, m.b, m.c, m.d, m.e, m.f}) + "]";
        if (const int32_t clips = CountClips(element.GetClipGroup())) suffix += " clips " + std::to_string(clips);
    }
    for (const GSharedObject<GOMarkedContentProperty>& item : object.GetItems()) suffix += " /" + Print(item->GetTag());
    Write(line + suffix);
}

void GOVPrintTree::BeginPage(GOPage& page) {
    const GRect box = page.GetBox(GOBox::Crop, true, GOPageSpace::Page);
    Begin("page " + Print({box.x0, box.y0, box.x1, box.y1}));
}
void GOVPrintTree::EndPage(GOPage&) {
    End();
}

void GOVPrintTree::VisitAnnotation(GOAnnotation& annotation) {
    Write("annotation " + Print(annotation.GetSubtype()));
}

void GOVPrintTree::BeginContent(GOContent& content) {
    Begin(content.IsComplete() ? "content" : "content, ends early");
}
void GOVPrintTree::EndContent(GOContent&) {
    End();
}

void GOVPrintTree::VisitPath(GOPath& path) {
    std::string line = "path";
    if (path.IsFilled()) line += (path.GetFillRule() == 1 ? " fill* " : " fill ") + Print(path.GetFillColor());
    if (path.IsStroked()) line += " stroke " + Print(path.GetStrokeColor());
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) {
        line += (i ? ", " : ": ") + Print(path.GetSubPath(i)->GetPathData());
    }
    WriteObject(line, path);
}

void GOVPrintTree::VisitText(GOText& text) {
    WriteObject("text " + Print({text.GetFontSize()}) + ": " + PrintCharacters(text), text);
}

void GOVPrintTree::VisitShading(GOShading& shading) {
    WriteObject("shading", shading);
}
void GOVPrintTree::VisitInlineImage(GOInlineImage& image) {
    WriteObject("inline image, " + std::to_string(image.GetData().GetLength()) + " bytes", image);
}
void GOVPrintTree::VisitInlinePS(GOInlinePS& postScript) {
    WriteObject("PostScript", postScript);
}
void GOVPrintTree::VisitMark(GOMark& mark) {
    WriteObject((mark.IsEmptySequence() ? "empty sequence /" : "mark /") + Print(mark.GetTag()), mark);
}
void GOVPrintTree::VisitUnknownObject(GOUnknownObject& object) {
    WriteObject("unknown", object);
}
void GOVPrintTree::VisitXObject(GOXObject& object) {
    WriteObject("object", object);
}
void GOVPrintTree::VisitImage(GOImage& image) {
    WriteObject(image.IsImageMask() ? "stencil" : "image", image);
}

void GOVPrintTree::BeginForm(GOForm& form) {
    WriteObject("form", form);
    ++depth_;
}
void GOVPrintTree::EndForm(GOForm&) {
    End();
}
