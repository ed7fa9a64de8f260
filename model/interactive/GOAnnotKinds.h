#pragma once

#include "model/interactive/GOAnnotation.h"
#include "model/interactive/fields/GOInteractiveFormField.h"

class GORGBValue;
class GPathData;

// What annotations of each subtype have beside the entries that all share. The object factory chooses the class.
//
// Files are careless with the entries that only describe markup: where a comment says nothing else, what can't be read
// counts as absent there. The others, like those of GOAnnotation, throw GAExWrongObjectType. Changes of these entries
// send no signal, except those of a line and of an interior colour.

// Kinds that show or carry a text of their own.
class GOAnnotWithContents : public GOAnnotation {
  public:
    using GOAnnotation::GOAnnotation;

    // False, and an empty text, when there is none that can be read.
    bool GetContents(GString& text) const;
    void SetContents(const GString& text) { PutText("Contents", text); }
};

// Kinds whose text describes something that isn't text.
class GOAnnotWithDescription : public GOAnnotation {
  public:
    using GOAnnotation::GOAnnotation;

    // Leaves the text as it was when there is none. Throws when the entry is no string.
    bool GetContents(GString& text) const;
    void SetContents(const GString& text) { PutText("Contents", text); }
};

// Notes, and marks on the text of the page.

class GOAnnotText : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    bool GetIconName(GBuffer& name) const { return ReadName("Name", "Note", name); }
    void SetIconName(const GBuffer& name) { PutName("Name", name); }
    bool GetOpen() const { return ReadBool("Open"); }
    void SetOpen(bool open) { PutBool("Open", open); }
};

class GOAnnotPopup : public GOAnnotWithDescription {
  public:
    using GOAnnotWithDescription::GOAnnotWithDescription;

    bool GetOpen() const { return ReadBool("Open"); }
    void SetOpen(bool open) { PutBool("Open", open); }
};

class GOAnnotFreeText : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // Operators that set font and colour. Empty when there are none that can be read.
    void GetDefaultAppearance(GBuffer& operators) const;
    void SetDefaultAppearance(const GBuffer& operators) { PutBytes("DA", operators); }
    // 0 left, 1 centred, 2 right.
    int32_t GetQuadding() const;
    void SetQuadding(int32_t quadding) { PutNumber("Q", quadding); }
};

// Highlight, Underline, Squiggly and StrikeOut.
class GOAnnotMarkup : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // The points up to the first that can't be read.
    void GetQuadPointList(GArray<GPoint>& points) const;
    void SetQuadPointList(const GArray<GPoint>& points);
};

class GOAnnotCaret : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;
};

class GOAnnotStamp : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    bool GetIconName(GBuffer& name) const { return ReadName("Name", "Draft", name); }
    void SetIconName(const GBuffer& name) { PutName("Name", name); }
};

// Drawings. The ends of lines are names of shapes, None without one.

class GOAnnotLine : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // Coordinates from the first that can't be read on are 0.
    void GetLine(GPoint& start, GPoint& end) const;
    void SetLine(GPoint start, GPoint end);
    bool GetLineEndings(GBuffer& start, GBuffer& end) const;
    void SetLineEndings(const GBuffer& start, const GBuffer& end);
    // Throws when a component is no number.
    bool GetInteriorColor(GOColor& color) const { return ReadColor("IC", color); }
    void SetInteriorColor(const GOColor& color) { ChangeColor("IC", color); }
};

// Square and Circle.
class GOAnnotSquareCircle : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // Throws when a component is no number.
    bool GetInteriorColor(GOColor& color) const { return ReadColor("IC", color); }
    void SetInteriorColor(const GOColor& color) { ChangeColor("IC", color); }
};

class GOAnnotWithVertices : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // Coordinates from the first that can't be read on are 0.
    void GetVertices(GArray<GPoint>& points) const;
    void SetVertices(const GArray<GPoint>& points);
};

class GOAnnotPolygon : public GOAnnotWithVertices {
  public:
    using GOAnnotWithVertices::GOAnnotWithVertices;

    bool GetIntent(GBuffer& name) const;
    void SetIntent(const GBuffer& name) { PutName("IT", name); }
};

class GOAnnotPolyLine : public GOAnnotWithVertices {
  public:
    using GOAnnotWithVertices::GOAnnotWithVertices;

    bool GetLineEndings(GBuffer& start, GBuffer& end) const;
    void SetLineEndings(const GBuffer& start, const GBuffer& end);
    bool GetInteriorColor(GORGBValue& color) const;
    void SetInteriorColor(const GORGBValue& color);
};

class GOAnnotInk : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    // One path for each stroke, up to the first that can't be read.
    void GetInkList(GArray<GPathData>& strokes) const;
};

// Attachments and media.

class GOAnnotFileAttachment : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;

    bool GetIconName(GBuffer& name) const { return ReadName("Name", "PushPin", name); }
    void SetIconName(const GBuffer& name) { PutName("Name", name); }
};

class GOAnnotSound : public GOAnnotWithDescription {
  public:
    using GOAnnotWithDescription::GOAnnotWithDescription;

    bool GetIconName(GBuffer& name) const { return ReadName("Name", "Speaker", name); }
    void SetIconName(const GBuffer& name) { PutName("Name", name); }
};

class GOAnnotMovie : public GOAnnotWithDescription {
  public:
    using GOAnnotWithDescription::GOAnnotWithDescription;

    // Whether a click plays it: unless the file says no.
    bool GetActivation() const;
    void SetActivation(bool plays) { PutBool("A", plays); }
};

class GOAnnotScreen : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;
};

class GOAnnot3D : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;
};

// What one can click.

enum class GOLinkAction : int32_t { Other = 0, GoToR = 1, Launch = 2, URI = 4 };

class GOAnnotLink : public GOAnnotWithDescription {
  public:
    using GOAnnotWithDescription::GOAnnotWithDescription;

    bool GetHighlightMode(GBuffer& name) const { return ReadName("H", "I", name); }
    void SetHighlightMode(const GBuffer& name) { PutName("H", name); }
    GOLinkAction GetActionKind() const;
};

// The face of a form field.
class GOAnnotWidget : public GOAnnotWithDescription {
  public:
    using GOAnnotWithDescription::GOAnnotWithDescription;
    GOAnnotWidget(const GADoc& doc, const GRect& rect);

    bool GetHighlightMode(GBuffer& name) const { return ReadName("H", "I", name); }
    void SetHighlightMode(const GBuffer& name) { PutName("H", name); }

    // Looked up once; null unless the widget's dictionary is a field's too, or SetField gave it one.
    GSharedObject<GOInteractiveFormField> GetField();
    // With merge, the field's dictionary gets the widget's entries and is the widget's from then on; without, the
    // widget becomes one of its Kids. GAExWrongObjectType for a null field, or one without a dictionary.
    void SetField(const GSharedObject<GOInteractiveFormField>& field, bool merge);

  private:
    GSharedObject<GOInteractiveFormField> field_;
    bool isFieldKnown_ = false;
};

// Production.

class GOAnnotWatermark : public GOAnnotWithContents {
  public:
    using GOAnnotWithContents::GOAnnotWithContents;
};

class GOAnnotPrinterMark : public GOAnnotation {
  public:
    using GOAnnotation::GOAnnotation;
};

class GOAnnotTrapNet : public GOAnnotation {
  public:
    using GOAnnotation::GOAnnotation;
};

// Every subtype that has no class.
class GOAnnotCustom : public GOAnnotation {
  public:
    using GOAnnotation::GOAnnotation;
};
