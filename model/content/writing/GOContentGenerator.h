#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/clips/GOClipSequences.h"
#include "model/content/elements/GOMarkedContent.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/writing/GOContentOutput.h"
#include "model/content/writing/GOGeneratorDefaults.h"
#include "model/content/writing/GOProcStrategyGenerator.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "visitors/GOVDefault.h"

class GOClipText;
class GOElement;
class GOPathBase;
class GOTextBase;

// The state to which a Q returns. The first one is that of the content's beginning.
struct GOGeneratorLevel {
    static constexpr int32_t kNoRenderMode = -1;

    GOGraphicsState state;  // but for the clip and the rendering intent
    GOClipSequence clip;
    GBuffer intent;
    int32_t renderMode = kNoRenderMode;  // none written yet
    bool isFillSpacePending = true;      // no colour written yet
    bool isStrokeSpacePending = true;
};

// Writes a content back as a content stream: make one over an empty buffer, let the content accept it, destroy it. The
// buffer then holds the stream, and the resource manager what the stream names.
//
// The operators that were read are gone. Every object knows the whole state that it is painted under; the generator
// knows the state that the stream has at its end, and writes the difference. What can't be unset, a clip above all, is
// taken back by Q: each saved level remembers the state to which that returns. Levels are opened early and closed late,
// so that objects with the same clip and transformation share one.
//
// The stream is inside a text object or outside. Inside, only texts of the same BT..ET are written; whatever needs q, Q
// or cm ends the text object first.
class GOContentGenerator : public GOVDefault {
  public:
    GOContentGenerator(GBuffer& out, GOResourceManager& resources);
    ~GOContentGenerator() override;

    GOProcessingStrategy& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }

    void BeginContent(GOContent& content) override;
    void EndContent(GOContent& content) override;
    void BeginTilingPatternContent(GOContent& content) override;
    void EndTilingPatternContent(GOContent& content) override;
    void BeginType3GlyphContent(GOContent& content) override;
    void EndType3GlyphContent(GOContent& content) override;

    void VisitPath(GOPath& path) override;
    void VisitText(GOText& text) override;
    void VisitXObject(GOXObject& object) override;
    void VisitImage(GOImage& image) override;
    void VisitInlineImage(GOInlineImage& image) override;
    void VisitShading(GOShading& shading) override;
    void VisitInlinePS(GOInlinePS& postScript) override;
    void VisitMark(GOMark& mark) override;
    void BeginForm(GOForm& form) override;

    void VisitClipPath(GOClipPath& clip) override;
    void VisitClipText(GOClipText& clip) override;
    void BeginClippingGroup(GOClippingGroup&) override {}
    void BeginTextClippingGroup(GOTextClippingGroup& group) override;
    void EndTextClippingGroup(GOTextClippingGroup& group) override;

  private:
    enum class Side { Fill, Stroke };

    GOGeneratorLevel& Top() { return levels_.back(); }
    bool PushState();
    void PopState();
    static bool IsSameMatrix(const GMatrix& m, const GMatrix& n);
    // No cm leads back from such a matrix.
    static bool IsSingular(const GMatrix& matrix);
    bool IsFromOutside(const GOColor& color) const;
    void RestoreOutsideState(const GOElement& element);
    void RestoreElementState(const GOElement& element);

    void EndTextObject();
    void WriteMarkTransitions(const GOContentObject& object);
    void ChangeMarks(const GArray<GSharedObject<GOMarkedContentProperty>>& wanted);
    void WriteMarkBegin(GOMarkedContentProperty& item);
    template <class Marked>
    bool WriteTagAndProperties(const Marked& marked);
    // For what may stand between a q and what it was written for.
    void WriteAside(const char* text);

    // All that an element needs before it; the state is the element's own.
    GOGraphicsState WriteElementPrologue(GOElement& element);
    // The same for an image, at a level of its own: its matrix counts for nothing else.
    void WriteImagePrologue(GOElement& image, bool isMask);
    void WriteElementSurroundings(GOElement& element);
    void WriteClips(GOClippingObject& clip);
    void WritePathSegments(const GOPathBase& path);
    void WriteText(const GOTextBase& text);
    void WriteRuns(const GOTextBase& text);
    void WriteInlineDictionary(const GOInlineImage& image);
    void PutInlineColorSpace(const GOInlineImage& image);
    void WriteChangedForm(GOForm& form);
    void WriteFormState(const GOForm& form);

    // Each writes what differs from the state at the stream's end.
    void WriteMatrix(const GMatrix& matrix);
    void WriteExtGStateChanges(const GOGraphicsState& wanted);
    void WriteBlending(const GOGraphicsState& wanted);
    void WriteSoftMask(const GOGraphicsState& wanted);
    void WriteOverprint(const GOGraphicsState& wanted);
    void WritePrinting(const GOGraphicsState& wanted);
    void WriteRenderingIntent(const GOGraphicsState& wanted);
    void WriteLineStateChanges(const GOGraphicsState& wanted);
    void WriteFlatness(const GOGraphicsState& wanted);
    void WriteTextStateChanges(const GOGraphicsState& wanted);
    void WriteFont(const GOGraphicsState& wanted);
    void WriteRenderMode(int32_t mode);
    void WriteColor(const GOColor& wanted, Side side);
    void WriteColorSpace(const GOColor& wanted, Side side);
    void WriteColorValue(const GOColor& wanted, Side side, const char* fill, const char* stroke);
    // What a form or mask may paint with unless it sets a colour itself.
    void WriteInheritedColors(const GOGraphicsState& wanted);
    GOExtGStateResource& GetExtGState();
    void FlushExtGState();

    GOContentOutput out_;
    GOResourceManager& resources_;
    GOGeneratorDefaults defaults_;
    GOProcStrategyGenerator strategy_;
    GOGeneratorExHandler handler_;

    std::vector<GOGeneratorLevel> levels_;
    GOClipSequences clips_;
    bool isElementLevelPushed_ = false;
    bool isBaseWithoutIntent_ = false;
    bool inheritsState_ = false;  // a form or a glyph
    bool isColorAllowed_ = true;
    int32_t afterPush_ = -1;  // the length of the output while nothing but a q stands at its end
    GSharedObject<GOExtGStateResource> extGState_;

    std::vector<GSharedObject<GOMarkedContentProperty>> marks_;  // open at the stream's end, outermost first
    GSharedObject<GOMarkedContentState> marksSource_;            // where they come from, while they are the same
    bool isCompatible_ = false;                                  // between BX and EX

    bool isInText_ = false;
    int32_t textObjectID_ = 0;
    bool isCompatibleInText_ = false;
    size_t marksInText_ = 0;

    int32_t textClipDepth_ = 0;
    size_t textClipMarks_ = 0;
};
