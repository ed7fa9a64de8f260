#include "model/interactive/GOAnnotKinds.h"

#include <iterator>

#include "colour/spaces/GOColorValue.h"
#include "foundation/containers/GArray.h"
#include "foundation/geometry/GPathData.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/text/GString.h"
#include "model/document/GOObjectFactory.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

template <class Annotation>
static std::unique_ptr<GOAnnotation> Make(const GADict& dict) {
    return std::make_unique<Annotation>(dict);
}

namespace {

struct Subtype {
    const char* name;
    GOAnnotKind kind;
    std::unique_ptr<GOAnnotation> (*make)(const GADict& dict);
};

}  // namespace

static constexpr Subtype kSubtypes[] = {
    {"Link", GOAnnotKind::Link, Make<GOAnnotLink>},
    {"Widget", GOAnnotKind::Widget, Make<GOAnnotWidget>},
    {"Text", GOAnnotKind::Text, Make<GOAnnotText>},
    {"Popup", GOAnnotKind::Popup, Make<GOAnnotPopup>},
    {"FreeText", GOAnnotKind::FreeText, Make<GOAnnotFreeText>},
    {"Highlight", GOAnnotKind::Highlight, Make<GOAnnotMarkup>},
    {"Underline", GOAnnotKind::Underline, Make<GOAnnotMarkup>},
    {"Squiggly", GOAnnotKind::Squiggly, Make<GOAnnotMarkup>},
    {"StrikeOut", GOAnnotKind::StrikeOut, Make<GOAnnotMarkup>},
    {"Stamp", GOAnnotKind::Stamp, Make<GOAnnotStamp>},
    {"Caret", GOAnnotKind::Caret, Make<GOAnnotCaret>},
    {"Line", GOAnnotKind::Line, Make<GOAnnotLine>},
    {"Square", GOAnnotKind::Square, Make<GOAnnotSquareCircle>},
    {"Circle", GOAnnotKind::Circle, Make<GOAnnotSquareCircle>},
    {"Polygon", GOAnnotKind::Polygon, Make<GOAnnotPolygon>},
    {"PolyLine", GOAnnotKind::PolyLine, Make<GOAnnotPolyLine>},
    {"Ink", GOAnnotKind::Ink, Make<GOAnnotInk>},
    {"FileAttachment", GOAnnotKind::FileAttachment, Make<GOAnnotFileAttachment>},
    {"Sound", GOAnnotKind::Sound, Make<GOAnnotSound>},
    {"Movie", GOAnnotKind::Movie, Make<GOAnnotMovie>},
    {"Screen", GOAnnotKind::Screen, Make<GOAnnotScreen>},
    {"3D", GOAnnotKind::ThreeD, Make<GOAnnot3D>},
    {"Watermark", GOAnnotKind::Watermark, Make<GOAnnotWatermark>},
    {"PrinterMark", GOAnnotKind::PrinterMark, Make<GOAnnotPrinterMark>},
    {"TrapNet", GOAnnotKind::TrapNet, Make<GOAnnotTrapNet>},
};

static const Subtype& FindSubtype(const GBuffer& name) {
    static constexpr Subtype kOther = {"", GOAnnotKind::Custom, Make<GOAnnotCustom>};
    for (const Subtype& subtype : kSubtypes) {
        if (name == subtype.name) return subtype;
    }
    return kOther;
}

std::unique_ptr<GOAnnotation> GOObjectFactory::CreateAnnotation(const GADict& dict) {
    return FindSubtype(dict.GetName(GNameKey("Subtype")).GetName()).make(dict);
}

GOAnnotKind GOAnnotation::GetSubtypeKind() const {
    return FindSubtype(GetSubtype()).kind;
}

static const GDefaultString kNames[] = {
    {1130000, "Text"},      {1130001, "Hyperlink"},
    {1130002, "Free text"}, {1130003, "Line"},
    {1130004, "Square"},    {1130005, "Circle"},
    {1130006, "Highlight"}, {1130007, "Underline"},
    {1130008, "Squiggly"},  {1130009, "Strike out"},
    {1130010, "Stamp"},     {1130011, "Ink"},
    {1130012, "Pop-up"},    {1130013, "File attachment"},
    {1130014, "Sound"},     {1130015, "Movie"},
    {1130016, "Widget"},    {1130017, "Printer Marks"},
    {1130018, "Trapping"},  {1130019, "Custom"},
    {1130020, "Polygon"},   {1130021, "PolyLine"},
    {1130022, "Caret"},     {1130023, "Screen"},
    {1130024, "Watermark"}, {1130025, "3D"},
};

void GOAnnotation::RegisterMessages() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kNames, std::size(kNames));
}

// Whether everything could be read. What was read before a failure stays.
template <class Reading>
static bool Try(Reading reading) {
    try {
        reading();
        return true;
    } catch (const GAException&) {
        return false;
    }
}

static double GetReal(const GAArray& numbers, int32_t index) {
    return numbers.GetNumber(index).GetReal();
}

static GArray<double> Flatten(const GArray<GPoint>& points) {
    GArray<double> numbers;
    for (const GPoint& point : points) {
        numbers.Append(point.x);
        numbers.Append(point.y);
    }
    return numbers;
}

static bool ReadLineEndings(const GADict& dict, GBuffer& start, GBuffer& end) {
    start = end = "None";
    return Try([&] {
        const GAArray names = dict.GetArray(GNameKey("LE"));
        start = names.GetName(0).GetName();
        end = names.GetName(1).GetName();
    });
}

static void PutLineEndings(const GADict& dict, const GBuffer& start, const GBuffer& end) {
    const GADoc doc = dict.GetDoc();
    const GAArray names(doc, GAStorage::Direct);
    for (const GBuffer* name : {&start, &end}) names.Append(GAName(doc, *name, GAStorage::Direct));
    dict.Put(GNameKey("LE"), names);
}

bool GOAnnotWithContents::GetContents(GString& text) const {
    text.Clear();
    const GNameKey key("Contents");
    return Try([&] { text = GetDict().GetString(key).GetText(); });
}

bool GOAnnotWithDescription::GetContents(GString& text) const {
    const GNameKey key("Contents");
    if (GetDict().Get(key).IsNull()) return false;
    text = GetDict().GetString(key).GetText();
    return true;
}

void GOAnnotFreeText::GetDefaultAppearance(GBuffer& operators) const {
    operators.SetLength(0);
    Try([&] { operators = GetDict().GetString(GNameKey("DA")).GetBytes(); });
}

int32_t GOAnnotFreeText::GetQuadding() const {
    const GNameKey key("Q");
    return GetDict().Get(key).IsNull() ? 0 : GetDict().GetNumber(key).GetInt();
}

void GOAnnotMarkup::GetQuadPointList(GArray<GPoint>& points) const {
    points.RemoveAll();
    Try([&] {
        const GAArray numbers = GetDict().GetArray(GNameKey("QuadPoints"));
        for (int32_t i = 0; i + 1 < numbers.GetCount(); i += 2) {
            points.Append(GPoint{GetReal(numbers, i), GetReal(numbers, i + 1)});
        }
    });
}
void GOAnnotMarkup::SetQuadPointList(const GArray<GPoint>& points) {
    PutNumbers("QuadPoints", Flatten(points));
}

void GOAnnotLine::GetLine(GPoint& start, GPoint& end) const {
    start = end = GPoint();
    Try([&] {
        const GAArray numbers = GetDict().GetArray(GNameKey("L"));
        start.x = GetReal(numbers, 0);
        start.y = GetReal(numbers, 1);
        end.x = GetReal(numbers, 2);
        end.y = GetReal(numbers, 3);
    });
}
void GOAnnotLine::SetLine(GPoint start, GPoint end) {
    ChangeEntry(GNameKey("L"), [&] { PutNumbers("L", {start.x, start.y, end.x, end.y}); });
}

bool GOAnnotLine::GetLineEndings(GBuffer& start, GBuffer& end) const {
    return ReadLineEndings(GetDict(), start, end);
}
void GOAnnotLine::SetLineEndings(const GBuffer& start, const GBuffer& end) {
    PutLineEndings(GetDict(), start, end);
}

void GOAnnotWithVertices::GetVertices(GArray<GPoint>& points) const {
    points.RemoveAll();
    Try([&] {
        const GAArray numbers = GetDict().GetArray(GNameKey("Vertices"));
        points.SetCount(numbers.GetCount() / 2);
        for (int32_t i = 0; i < points.GetCount(); ++i) {
            points[i].x = GetReal(numbers, 2 * i);
            points[i].y = GetReal(numbers, 2 * i + 1);
        }
    });
}
void GOAnnotWithVertices::SetVertices(const GArray<GPoint>& points) {
    PutNumbers("Vertices", Flatten(points));
}

bool GOAnnotPolygon::GetIntent(GBuffer& name) const {
    name = "Polygon";
    return Try([&] { name = GetDict().GetName(GNameKey("IT")).GetName(); });
}

bool GOAnnotPolyLine::GetLineEndings(GBuffer& start, GBuffer& end) const {
    return ReadLineEndings(GetDict(), start, end);
}
void GOAnnotPolyLine::SetLineEndings(const GBuffer& start, const GBuffer& end) {
    PutLineEndings(GetDict(), start, end);
}

bool GOAnnotPolyLine::GetInteriorColor(GORGBValue& color) const {
    return Try([&] {
        const GAArray components = GetDict().GetArray(GNameKey("IC"));
        color.SetRGB(GetReal(components, 0), GetReal(components, 1), GetReal(components, 2));
    });
}
void GOAnnotPolyLine::SetInteriorColor(const GORGBValue& color) {
    GArray<double> components;
    color.GetComponents(components);
    PutNumbers("IC", components);
}

static GPathData ReadStroke(const GAArray& numbers) {
    GPathData path;
    path.SetMoveTo({GetReal(numbers, 0), GetReal(numbers, 1)});
    for (int32_t i = 2; i + 1 < numbers.GetCount(); i += 2) {
        path.LineTo({GetReal(numbers, i), GetReal(numbers, i + 1)});
    }
    return path;
}

void GOAnnotInk::GetInkList(GArray<GPathData>& strokes) const {
    strokes.RemoveAll();
    Try([&] {
        const GAArray list = GetDict().GetArray(GNameKey("InkList"));
        for (int32_t i = 0; i < list.GetCount(); ++i) strokes.Append(ReadStroke(list.GetArray(i)));
    });
}

bool GOAnnotMovie::GetActivation() const {
    return GAAsBool(GetDict().Get(GNameKey("A")), true);
}

GOLinkAction GOAnnotLink::GetActionKind() const {
    GADict action;
    const GNameKey key("S");
    if (!GetA(action) || action.Get(key).IsNull()) return GOLinkAction::Other;
    const GAName kind = action.GetName(key);
    if (kind.EqualsText("GoToR")) return GOLinkAction::GoToR;
    if (kind.EqualsText("Launch")) return GOLinkAction::Launch;
    if (kind.EqualsText("URI")) return GOLinkAction::URI;
    return GOLinkAction::Other;
}

GOAnnotWidget::GOAnnotWidget(const GADoc& doc, const GRect& rect)
    : GOAnnotWithDescription(GNameKey("Widget"), rect, doc) {
    GetDict().Put(GNameKey("MK"), GADict(doc, GAStorage::Direct));
}

GSharedObject<GOInteractiveFormField> GOAnnotWidget::GetField() {
    if (!std::exchange(isFieldKnown_, true)) field_ = GOObjectFactory::Get()->GetFormField(GetDict());
    return field_;
}

void GOAnnotWidget::SetField(const GSharedObject<GOInteractiveFormField>& field, bool merge) {
    const GADict target = field ? field->GetDict() : GADict();
    if (!target.IsSet()) throw GAExWrongObjectType();
    isFieldKnown_ = true;
    field_ = field;
    if (target == GetDict()) return;
    if (!merge) return GOAddKid(target, GetDict());
    GADictIterator entries(GetDict());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        value.CopyToDoc(target.GetDoc(), value.IsInline());
        target.Put(key, value);
    }
    ReplaceDict(target);
}
