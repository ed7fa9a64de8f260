#include "model/content/writing/GOContentGenerator.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/messages/GException.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOMark.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOPSXObject.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/paths/GOPath.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/content/text/GOText.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOType3FontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOImageResource.h"
#include "model/resources/images/GOInlineImage.h"

// More than this a printer needn't hold. What would need a further level is painted in the last one.
static constexpr size_t kMaxLevels = 21;

GOContentGenerator::GOContentGenerator(GBuffer& out, GOResourceManager& resources) : out_(out), resources_(resources) {
    constexpr int32_t kUsualLength = 1 << 20;
    out.Reserve(kUsualLength);
    resources_.BeginGeneration();
}

// A failure leaves more resources than the stream names, never fewer.
GOContentGenerator::~GOContentGenerator() {
    try {
        resources_.WriteResources();
    } catch (const GException&) {
    }
}

void GOContentGenerator::BeginContent(GOContent& content) {
    GOGraphicsState initial(*GOGraphicsState::GetDefault());
    if (GOContainer* owner = content.GetOwner()) owner->GetInitialGraphicsState(initial);
    isBaseWithoutIntent_ = initial.GetRenderingIntent().IsEmpty();
    inheritsState_ = content.IsKindOf(GOType::FormContent) || content.IsKindOf(GOType::Type3GlyphContent);
    levels_.clear();
    levels_.push_back({initial, {}, initial.GetRenderingIntent()});
    marks_.clear();
    marksSource_.Reset();
    isCompatible_ = false;
    defaults_ = GOGeneratorDefaults(content, resources_);
    PushState();
}

void GOContentGenerator::EndContent(GOContent&) {
    EndTextObject();
    if (isCompatible_) out_.Write("EX\n");
    isCompatible_ = false;
    ChangeMarks({});
    while (levels_.size() > 1) PopState();
}

void GOContentGenerator::BeginTilingPatternContent(GOContent& content) {
    isColorAllowed_ = static_cast<const GOTilingPatternContent&>(content).IsColored();
    BeginContent(content);
}

void GOContentGenerator::EndTilingPatternContent(GOContent& content) {
    EndContent(content);
    isColorAllowed_ = true;
}

void GOContentGenerator::BeginType3GlyphContent(GOContent& content) {
    const auto& glyph = static_cast<const GOType3GlyphContent&>(content);
    GRect box;
    glyph.GetBBox(box);
    out_.WriteNumbers({glyph.GetWidth(), 0});
    isColorAllowed_ = box == GRect();
    if (!isColorAllowed_) out_.WriteNumbers({box.x0, box.y0, box.x1, box.y1});
    out_.Write(isColorAllowed_ ? "d0\n" : "d1\n");
    BeginContent(content);
}

void GOContentGenerator::EndType3GlyphContent(GOContent& content) {
    EndContent(content);
    isColorAllowed_ = true;
}

// False where a new level would be of no use: right behind a q, in a level without anything that only Q takes back, and
// where there are too many.
bool GOContentGenerator::PushState() {
    if (afterPush_ == out_.GetLength() || levels_.size() >= kMaxLevels) return false;
    if (levels_.size() > 1) {
        const GOGeneratorLevel &top = Top(), &below = levels_[levels_.size() - 2];
        if (top.clip == below.clip && top.state.GetMatrixState() == below.state.GetMatrixState() &&
            top.state.GetTransparencyState() == below.state.GetTransparencyState() &&
            top.state.GetStrokeAdjustment() == below.state.GetStrokeAdjustment()) {
            return false;
        }
    }
    EndTextObject();
    levels_.push_back(GOGeneratorLevel(Top()));
    out_.Write("q\n");
    afterPush_ = out_.GetLength();
    return true;
}

void GOContentGenerator::PopState() {
    if (levels_.size() < 2) return;
    levels_.pop_back();
    // Behind the q there may be the beginning of a sequence, which has to stay.
    if (afterPush_ == out_.GetLength() && out_.EndsWith("q\n")) {
        out_.RemoveLast(2);
        afterPush_ = -1;
        return;
    }
    EndTextObject();
    out_.Write("Q\n");
}

static bool HasSameLinearPart(const GMatrix& a, const GMatrix& b) {
    return a.a == b.a && a.b == b.b && a.c == b.c && a.d == b.d;
}

bool GOContentGenerator::IsSingular(const GMatrix& m) {
    // Nearly parallel rows count too: their inverse would multiply what rounding has left of them.
    constexpr double kPrecision = 1e-4, kSmallest = 1e-20;
    const double determinant = std::fabs(m.a * m.d - m.b * m.c);
    return determinant < kSmallest || determinant < kPrecision * std::fabs(m.a * m.d);
}

static GOGraphicsState GetElementState(const GOElement& element) {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    element.GetGraphicsState(state);
    return state;
}

// With the colours and all else that the form's content starts from, where the element is a form.
static GOGraphicsState GetPaintingState(const GOElement& element) {
    GOGraphicsState state = GetElementState(element);
    if (!element.IsKindOf(GOType::Form)) return state;
    static_cast<const GOForm&>(element).GetFormGraphicsState(state);
    state.SetTransparencyState(element.GetTransparencyState());
    return state;
}

// An object that set no colour shares the very colours that the content began with.
bool GOContentGenerator::IsFromOutside(const GOColor& color) const {
    if (!inheritsState_) return false;
    const GOGraphicsState& base = levels_.front().state;
    const bool isUnset = &color == &base.GetFillColor() || &color == &base.GetStrokeColor();
    return color.IsInherited() || (isUnset && GOIsPattern(color));
}

// A form can't name the soft mask or a pattern that is in force where it is drawn: they would lie in its own space.
// Nor can a glyph name the colour of its text.
void GOContentGenerator::RestoreOutsideState(const GOElement& element) {
    const GOGraphicsState wanted = GetPaintingState(element);
    const auto setsMask = [](const GOGraphicsState& state) { return state.GetSoftMask() || state.IsSoftMaskNone(); };
    const auto isHidden = [&] {
        return (!setsMask(wanted) && setsMask(Top().state)) ||
               (IsFromOutside(wanted.GetFillColor()) && !Top().isFillSpacePending) ||
               (IsFromOutside(wanted.GetStrokeColor()) && !Top().isStrokeSpacePending);
    };
    while (levels_.size() > 1 && isHidden()) PopState();
}

// Closes the levels from whose state there is no way to the element's: what only Q takes back.
void GOContentGenerator::RestoreElementState(const GOElement& element) {
    if (inheritsState_) RestoreOutsideState(element);
    if (isBaseWithoutIntent_ && element.GetRenderingIntent().IsEmpty()) {
        while (levels_.size() > 1 && !Top().intent.IsEmpty()) PopState();
    }
    while (!clips_.BeginsWith(element.GetClipGroup(), Top().clip)) PopState();
    while (levels_.size() > 1 && IsSingular(Top().state.GetMatrix())) PopState();

    const GMatrix& wanted = element.GetMatrix();
    for (size_t i = levels_.size(); i-- > 0 && levels_[i].clip == Top().clip;) {
        const GMatrix& matrix = levels_[i].state.GetMatrix();
        if (!HasSameLinearPart(matrix, wanted) && !(matrix == GMatrix())) continue;
        while (levels_.size() > i + 1) PopState();
        break;
    }
    if (levels_.size() == 1) PushState();
    isElementLevelPushed_ = false;
}

void GOContentGenerator::EndTextObject() {
    if (!isInText_) return;
    isInText_ = false;
    if (isCompatibleInText_) {
        WriteAside("EX\n");
        isCompatible_ = isCompatibleInText_ = false;
    }
    for (; marksInText_ > 0; --marksInText_) {
        marks_.pop_back();
        marksSource_.Reset();
        out_.Write("EMC\n");
    }
    out_.Write("ET\n");
}

void GOContentGenerator::WriteAside(const char* text) {
    const bool isAfterPush = afterPush_ == out_.GetLength();
    out_.Write(text);
    if (isAfterPush) afterPush_ = out_.GetLength();
}

void GOContentGenerator::WriteMarkTransitions(const GOContentObject& object) {
    const bool isCompatible = object.GetCompatibilityDepth() > 0;
    const bool isChanged = isCompatible != isCompatible_;
    if (isChanged && !isCompatible) WriteAside("EX\n");
    if (GOMarkedContentState* source = object.GetMarkedContentState(); !(marksSource_ == source)) {
        ChangeMarks(source->GetItems());
        marksSource_ = source;
    }
    if (!isChanged) return;
    if (isCompatible) WriteAside("BX\n");
    isCompatible_ = isCompatible;
    isCompatibleInText_ = isInText_ && isCompatible;
}

void GOContentGenerator::ChangeMarks(const GArray<GSharedObject<GOMarkedContentProperty>>& wanted) {
    const auto count = size_t(wanted.GetCount());
    size_t common = 0;
    while (common < marks_.size() && common < count && marks_[common]->IsSameSequence(*wanted[int32_t(common)]))
        ++common;
    while (marks_.size() > common) {
        if (isInText_ && marksInText_ > 0) {
            --marksInText_;
        } else {
            EndTextObject();
        }
        out_.Write("EMC\n");
        marks_.pop_back();
    }
    for (size_t i = common; i < count; ++i) WriteMarkBegin(*wanted[int32_t(i)]);
}

void GOContentGenerator::WriteMarkBegin(GOMarkedContentProperty& item) {
    const bool isAfterPush = afterPush_ == out_.GetLength();
    out_.Write(WriteTagAndProperties(item) ? "BDC\n" : "BMC\n");
    if (isAfterPush) afterPush_ = out_.GetLength();
    marks_.emplace_back(&item);
    if (isInText_) ++marksInText_;
}

// Answers whether there are properties.
template <class Marked>
bool GOContentGenerator::WriteTagAndProperties(const Marked& marked) {
    out_.WriteName(marked.GetTag());
    if (GOPropertiesResource* properties = marked.GetPropertiesResource()) {
        out_.WriteResourceName(resources_.GetResourceName(*properties));
        return true;
    }
    if (!marked.HasProperties()) return false;
    out_.WriteInlineObject(marked.GetProperties());
    return true;
}

void GOContentGenerator::WriteElementSurroundings(GOElement& element) {
    RestoreElementState(element);
    if (element.GetClipGroup()) WriteClips(*element.GetClipGroup());
    WriteMarkTransitions(element);
}

// Those that aren't in force yet.
void GOContentGenerator::WriteClips(GOClippingObject& clip) {
    std::vector<GSharedObject<GOClippingObject>> missing;
    clips_.CollectRest(clip, Top().clip.length, missing);
    for (const GSharedObject<GOClippingObject>& single : missing) {
        single->Accept(*this);
        Top().clip.Append(clips_.Get(single.Get()));
    }
}

GOGraphicsState GOContentGenerator::WriteElementPrologue(GOElement& element) {
    WriteElementSurroundings(element);
    const GOGraphicsState state = GetElementState(element);
    WriteExtGStateChanges(state);
    WriteMatrix(state.GetMatrix());
    WriteRenderingIntent(state);
    return state;
}

static const char* GetPaintingOperator(int32_t fillRule, bool isStroked) {
    switch (fillRule) {
        case kNonZero:
            return isStroked ? "B\n" : "f\n";
        case kEvenOdd:
            return isStroked ? "B*\n" : "f*\n";
        default:
            return isStroked ? "S\n" : "n\n";
    }
}

void GOContentGenerator::VisitPath(GOPath& path) {
    if (path.GetSubPathCount() == 0) return;
    EndTextObject();
    const GOGraphicsState state = WriteElementPrologue(path);
    if (path.IsFilled()) WriteColor(state.GetFillColor(), Side::Fill);
    if (path.IsStroked()) {
        WriteColor(state.GetStrokeColor(), Side::Stroke);
        WriteLineStateChanges(state);
    }
    WriteFlatness(state);
    WritePathSegments(path);
    out_.Write(GetPaintingOperator(path.GetFillRule(), path.IsStroked()));
}

static int32_t GetRenderMode(bool isFilled, bool isStroked) {
    return isFilled ? (isStroked ? 2 : 0) : (isStroked ? 1 : 3);
}

void GOContentGenerator::VisitText(GOText& text) {
    // Without a font it shows nothing, and the stream has no way to take a font back.
    if (text.GetRunCount() == 0 || !text.GetFont()) return;
    const int32_t id = text.GetTextObjectID();
    // A cm would end it only after the text's sequences were opened, which would then stand twice.
    if (id == 0 || id != textObjectID_ || !IsSameMatrix(text.GetMatrix(), Top().state.GetMatrix())) EndTextObject();
    const GOGraphicsState state = WriteElementPrologue(text);
    // Such glyphs fill and stroke as they like, with what they find in the state.
    const bool isType3 = text.GetFont()->IsKindOf(GOType::Type3FontResource);
    if (text.IsTextFilled() || isType3) WriteColor(state.GetFillColor(), Side::Fill);
    if (text.IsTextStroked() || isType3) {
        WriteColor(state.GetStrokeColor(), Side::Stroke);
        WriteLineStateChanges(state);
    }
    WriteFlatness(state);
    // A change of the state may have ended the text object, and with it sequences that were opened inside.
    WriteMarkTransitions(text);
    if (!isInText_) {
        out_.Write("BT\n");
        isInText_ = true;
        textObjectID_ = id;
    }
    WriteRenderMode(GetRenderMode(text.IsTextFilled(), text.IsTextStroked()));
    WriteText(text);
}

void GOContentGenerator::VisitXObject(GOXObject& object) {
    if (!object.GetResource()) return;
    EndTextObject();
    WriteElementPrologue(object);
    out_.WriteResourceName(resources_.GetResourceName(*object.GetResource()));
    out_.Write("Do\n");
}

void GOContentGenerator::VisitShading(GOShading& shading) {
    EndTextObject();
    WriteElementPrologue(shading);
    out_.WriteResourceName(resources_.GetResourceName(defaults_.GetWritten(*shading.GetShadingResource())));
    out_.Write("sh\n");
}

void GOContentGenerator::WriteImagePrologue(GOElement& image, bool isMask) {
    EndTextObject();
    WriteElementSurroundings(image);
    const GOGraphicsState state = GetElementState(image);
    WriteExtGStateChanges(state);
    if (isMask) WriteColor(state.GetFillColor(), Side::Fill);
    WriteRenderingIntent(state);
    if (!isElementLevelPushed_) PushState();
    WriteMatrix(state.GetMatrix());
}

void GOContentGenerator::VisitImage(GOImage& image) {
    if (!image.GetResource()) return;
    WriteImagePrologue(image, image.IsImageMask());
    out_.WriteResourceName(resources_.GetResourceName(*image.GetResource()));
    out_.Write("Do\n");
    PopState();
}

void GOContentGenerator::VisitInlineImage(GOInlineImage& image) {
    WriteImagePrologue(image, image.IsImageMask());
    out_.Write("BI\n");
    WriteInlineDictionary(image);
    out_.Write("ID\n");
    out_.WriteBytes(image.GetData());
    out_.Write("\nEI\n");
    PopState();
}

void GOContentGenerator::VisitInlinePS(GOInlinePS& postScript) {
    EndTextObject();
    WriteMarkTransitions(postScript);
    out_.WriteString(postScript.text);
    out_.Write(" PS\n");
}

void GOContentGenerator::VisitMark(GOMark& mark) {
    EndTextObject();
    WriteMarkTransitions(mark);
    const bool hasProperties = WriteTagAndProperties(mark);
    if (mark.IsEmptySequence()) {
        out_.Write(hasProperties ? "BDC\nEMC\n" : "BMC\nEMC\n");
    } else {
        out_.Write(hasProperties ? "DP\n" : "MP\n");
    }
}

// A form whose content was changed gets a new stream that starts from the state of this one. Any other was made for the
// state in which it was drawn, so that state has to be there again.
void GOContentGenerator::BeginForm(GOForm& form) {
    // Inside itself it is nothing. Once the outer use has a new stream, nobody could tell any more.
    if (!form.GetResource() || form.IsInsideItself()) return;
    EndTextObject();
    WriteElementSurroundings(form);
    if (!isElementLevelPushed_) PushState();
    const bool isChanged = form.NeedsRegeneration();
    if (isChanged) {
        WriteChangedForm(form);
    } else {
        WriteFormState(form);
    }
    // What was just written names all that it uses.
    const bool isSelfContained = isChanged && !form.GetResourceManager()->HasNestedContent();
    GOXObjectResource& resource = *form.GetResource();
    out_.WriteResourceName(isSelfContained ? resources_.GetSelfContainedName(resource)
                                           : resources_.GetResourceName(resource));
    out_.Write("Do\n");
    PopState();
}

void GOContentGenerator::WriteChangedForm(GOForm& form) {
    const GOGraphicsState own = GetPaintingState(form);
    const bool hasPattern = GOHasPattern(own);
    WriteExtGStateChanges(own);
    WriteRenderingIntent(own);
    if (hasPattern) WriteInheritedColors(own);
    // The states of the levels don't hold the mode, so the new stream takes it for 0.
    if (Top().renderMode > 0) WriteRenderMode(0);
    WriteMatrix(form.GetMatrix());

    GOGraphicsState start = Top().state;
    start.SetClipGroup(form.GetClipGroup());
    if (hasPattern) start.SetColorState(own.GetColorState());
    form.SetFormGraphicsState(start);
    form.RegenerateContent(true);
}

void GOContentGenerator::WriteFormState(const GOForm& form) {
    const GOGraphicsState state = GetPaintingState(form);
    WriteExtGStateChanges(state);
    WriteInheritedColors(state);
    WriteLineStateChanges(state);
    WriteFlatness(state);
    WriteTextStateChanges(state);
    if (state.GetFont()) WriteFont(state);
    const int32_t mode = GetRenderMode(state.IsTextFilled(), state.IsTextStroked());
    if (mode != 0 || Top().renderMode != GOGeneratorLevel::kNoRenderMode) WriteRenderMode(mode);
    WriteRenderingIntent(state);
    WriteMatrix(form.GetMatrix());
}

void GOContentGenerator::VisitClipPath(GOClipPath& clip) {
    EndTextObject();
    if (clip.GetSubPathCount() == 0) return;
    WriteMarkTransitions(clip);
    if (textClipDepth_ <= 0) PushState();
    WriteMatrix(clip.GetMatrix());
    WritePathSegments(clip);
    out_.Write(clip.GetWindingRule() == kGOEvenOdd ? "W*\nn\n" : "W\nn\n");
}

// Inside a group the transformation can't change: the text's own matrix makes up for it.
void GOContentGenerator::VisitClipText(GOClipText& clip) {
    if (clip.GetRunCount() == 0) return;
    EndTextObject();
    WriteMarkTransitions(clip);
    const bool isAlone = textClipDepth_ < 1;
    if (isAlone) {
        PushState();
        WriteMatrix(clip.GetMatrix());
        out_.Write("BT\n");
    }
    WriteRenderMode(7);
    const GMatrix& present = Top().state.GetMatrix();
    if (isAlone || clip.GetMatrix() == present) {
        WriteText(clip);
    } else {
        GOClipText moved(clip);
        moved.SetTextMatrix(clip.GetTextMatrix() * clip.GetMatrix() * present.GetInverse());
        WriteText(moved);
    }
    if (isAlone) out_.Write("ET\n");
}

// The sequences that enclose all members: they are open around the text object.
static GArray<GSharedObject<GOMarkedContentProperty>> GetCommonMarks(const GOClippingGroup& group) {
    GArray<GSharedObject<GOMarkedContentProperty>> common = group.GetAt(0)->GetItems();
    for (int32_t i = 1; i < group.GetCount(); ++i) {
        const GArray<GSharedObject<GOMarkedContentProperty>> items = group.GetAt(i)->GetItems();
        int32_t count = 0;
        while (count < common.GetCount() && count < items.GetCount() && common[count] == items[count]) ++count;
        common.SetCount(count);
    }
    return common;
}

void GOContentGenerator::BeginTextClippingGroup(GOTextClippingGroup& group) {
    EndTextObject();
    if (textClipDepth_ < 1) PushState();
    if (group.GetCount() > 0) {
        // The first text's transformation serves all that share it.
        if (textClipDepth_ == 0)
            WriteMatrix(group.GetAt(0)->IsKindOf(GOType::ClipText)
                            ? static_cast<GOClipText*>(group.GetAt(0))->GetMatrix()
                            : Top().state.GetMatrix());
        ChangeMarks(GetCommonMarks(group));
        marksSource_.Reset();
        textClipMarks_ = marks_.size();
        if (textClipDepth_ == 0) out_.Write("BT\n");
    }
    ++textClipDepth_;
}

void GOContentGenerator::EndTextClippingGroup(GOTextClippingGroup& group) {
    --textClipDepth_;
    if (group.GetCount() > 0) {
        for (; marks_.size() > textClipMarks_; marks_.pop_back()) out_.Write("EMC\n");
        marksSource_.Reset();
        if (textClipDepth_ == 0) out_.Write("ET\n");
    }
}
