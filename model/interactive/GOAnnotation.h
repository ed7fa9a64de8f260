#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "model/content/paths/GOQuadrilateral.h"
#include "model/document/GOObject.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"

class GAStream;
class GBuffer;
class GOAnnotationAppearance;
class GOColor;
class GOPage;
class GString;
template <class T>
class GArray;

// What a subtype stands for, as a bit of its own.
enum class GOAnnotKind : int32_t {
    Text = 0x1,
    Link = 0x2,
    Movie = 0x4,
    Sound = 0x8,
    FreeText = 0x10,
    Stamp = 0x20,
    Line = 0x40,
    Square = 0x80,
    Circle = 0x100,
    StrikeOut = 0x200,
    Highlight = 0x400,
    Underline = 0x800,
    Ink = 0x1000,
    FileAttachment = 0x2000,
    Popup = 0x4000,
    TrapNet = 0x8000,
    Squiggly = 0x10000,
    PrinterMark = 0x20000,
    Widget = 0x40000,
    Polygon = 0x80000,
    PolyLine = 0x100000,
    Caret = 0x200000,
    Screen = 0x400000,
    Watermark = 0x800000,
    ThreeD = 0x1000000,
    Custom = 0x40000000,
};

// Of signals 312 and 313.
struct GOAnnotChangeMessage {
    GADict dict;
    // Negative for an annotation without a page.
    int32_t pageIndex = -1;
    GNameKey key;
};

// One annotation of a page: a view of its dictionary, which keeps no copy of any entry. What the subtypes add stands in
// GOAnnotKinds.h.
//
// Getters that answer a bool answer false for an absent entry. An entry of the wrong type throws GAExWrongObjectType,
// and so does a missing Subtype or Rect. Setters tell of the change by signals, before and after.
//
// A viewing mode may hide an annotation by alternate flags, and the document doesn't count as modified by that. The
// real flags then wait in a dictionary of our own inside the annotation's:
//
//     /F 6  /TQVM:ViewModeSupport << /F 4 /UsingAltFlags true >>
class GOAnnotation : public GOObject {
  public:
    explicit GOAnnotation(const GADict& dict);
    // A new annotation, in the document but on no page yet.
    GOAnnotation(GNameKey subtype, const GRect& rect, const GADoc& doc);
    ~GOAnnotation() override;

    // The names that users see.
    static void RegisterMessages();

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Annotation); }
    // A clone with a dictionary of its own is a new annotation, on no page yet.
    GOClone Clone(GOCloneStrategy& strategy) const override;
    // Its appearances first. A failure in one of them goes to the visitor's handler.
    void Accept(GOVisitor& visitor) override;

    const GADict& GetDict() const { return dict_; }
    // Null until a page hands the annotation out.
    GOPage* GetPage() const { return page_; }
    // A new annotation's dictionary refers to its page from then on.
    void SetPage(GOPage* page);

    const GBuffer& GetSubtype() const;
    GOAnnotKind GetSubtypeKind() const;
    void GetRect(GRect& rect) const;
    void SetRect(const GRect& rect);
    // False also when the numbers don't make whole quadrilaterals. Appends.
    bool GetQuadPoints(GArray<GOQuadrilateral>& quads) const;
    void SetQuadPoints(const GArray<GOQuadrilateral>& quads);
    // The date as the file writes it.
    bool GetModificationDate(GBuffer& date) const;
    void SetModificationDate(const GBuffer& date);
    // The real ones while alternate flags hold.
    int32_t GetFlags() const;
    void SetFlags(int32_t flags);
    // Hides the annotation until RestoreFlags, which answers whether it was hidden so.
    void ApplyAltFlags();
    bool RestoreFlags();

    // Corner radii, line width and dashes; a line of width 1 when the file says nothing.
    void GetBorder(double& h, double& v, double& width, GArray<double>& dash) const;
    void SetBorder(double h, double v, double width, const GArray<double>& dash);
    bool GetColor(GOColor& color) const;
    // What is no gray, RGB or CMYK colour removes the entry.
    void SetColor(const GOColor& color);
    // 1 for all that isn't markup, where setting does nothing.
    double GetOpacity() const;
    void SetOpacity(double opacity);

    bool GetAppearanceDict(GADict& looks) const;
    // A handle that isn't set removes the entry.
    void SetAppearanceDict(const GADict& looks);
    // The look is N, R or D: at rest, under the pointer, pressed. Any other counts as N.
    void GetAppearanceStates(GArray<GBuffer>& states, char look) const;
    bool GetAppearanceState(GBuffer& state) const;
    void SetAppearanceState(const GBuffer& state);

    bool GetTitle(GBuffer& title) const;
    void SetTitle(const GBuffer& title);
    // Lent; null when there is none.
    GOAnnotation* GetPopup();
    bool GetA(GADict& action) const;
    void SetA(const GADict& action);
    bool GetAA(GADict& actions) const;
    void SetAA(const GADict& actions);

  protected:
    // Makes a change between the two signals that tell of it. The second comes also when the change fails.
    void ChangeEntry(GNameKey key, const std::function<void()>& change);

    void ReplaceDict(const GADict& dict) { dict_ = dict; }

    // These store new direct objects, without a signal.
    void PutName(const char* key, const GBuffer& name);
    void PutText(const char* key, const GString& text);
    void PutBytes(const char* key, const GBuffer& bytes);
    void PutNumber(const char* key, double number);
    void PutBool(const char* key, bool value);
    void PutNumbers(const char* key, const GArray<double>& numbers);

    // False without the entry.
    bool ReadBool(const char* key) const;
    bool ReadBytes(const char* key, GBuffer& bytes) const;
    bool ReadDict(const char* key, GADict& dict) const;
    // Without the entry name becomes the one that holds then, and the answer is false.
    bool ReadName(const char* key, const char* standard, GBuffer& name) const;
    // Gray, RGB or CMYK by the number of components, with the page's default spaces.
    bool ReadColor(const char* key, GOColor& color) const;
    void ChangeColor(const char* key, const GOColor& color);

  private:
    // Not set when there is none.
    GADict GetViewModeDict() const;
    GADict GetOrCreateViewModeDict();
    bool GetAppearanceStream(GAStream& stream, const GBuffer& state, char look) const;
    void LoadAppearances();

    GADict dict_;
    std::unique_ptr<GOAnnotation> popup_;
    GOPage* page_ = nullptr;
    bool isNew_ = false;
    std::vector<std::unique_ptr<GOAnnotationAppearance>> appearances_;
    bool appearancesLoaded_ = false;
};
