#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/functions/GOFunction.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"
#include "foundation/geometry/GGeometry.h"
#include "model/content/paths/GOPathBase.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/content/text/GOTextBase.h"
#include "model/content/writing/GOContentGenerator.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOInlineImage.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

// The part of GOContentGenerator that writes outlines, strings and the changes of the graphics state.

static bool IsSamePoint(GPoint a, GPoint b) {
    return GIsClose(a.x, b.x) && GIsClose(a.y, b.y);
}

void GOContentGenerator::WritePathSegments(const GOPathBase& path) {
    GPoint start, current;
    const auto write = [&](std::initializer_list<GPoint> points, const char* text) {
        for (const GPoint& point : points) out_.WritePoint(point);
        out_.Write(text);
    };
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) {
        for (GPathDataIterator segment(path.GetSubPath(i)->GetPathData()); segment.Next();) {
            const GPoint a = segment.GetPoint(), b = segment.GetPoint2(), c = segment.GetPoint3();
            switch (segment.GetOpcode()) {
                case GPathOpcode::MoveTo:
                    write({a}, "m\n");
                    start = current = a;
                    break;
                case GPathOpcode::Rect:
                    write({a, b}, "re\n");
                    start = current = a;
                    break;
                case GPathOpcode::LineTo:
                    write({a}, "l\n");
                    current = a;
                    break;
                case GPathOpcode::CurveTo:
                    if (IsSamePoint(a, current)) {
                        write({b, c}, "v\n");
                    } else if (IsSamePoint(b, c)) {
                        write({a, c}, "y\n");
                    } else {
                        write({a, b, c}, "c\n");
                    }
                    current = c;
                    break;
                case GPathOpcode::CurveTo5:
                    write({a, b}, "v\n");
                    current = b;
                    break;
                case GPathOpcode::CurveTo6:
                    write({a, b}, "y\n");
                    current = b;
                    break;
                case GPathOpcode::ClosePath:
                    write({}, "h\n");
                    current = start;
                    break;
                case GPathOpcode::None:
                    break;
            }
        }
    }
}

void GOContentGenerator::WriteText(const GOTextBase& text) {
    GOGraphicsState state(*GOGraphicsState::GetDefault());
    text.GetGraphicsState(state);
    WriteTextStateChanges(state);
    if (state.GetFont()) WriteFont(state);
    Top().state.SetTextState(state.GetTextState());
    out_.WriteMatrix(text.GetTextMatrix());
    out_.Write("Tm\n");
    WriteRuns(text);
}

// Strings without a number between them become one. Numbers without a string between them stay apart.
void GOContentGenerator::WriteRuns(const GOTextBase& text) {
    constexpr double kNoAdjustment = 1e-4;
    GBuffer pending;
    bool isAfterNumber = false;
    const auto flush = [&] {
        if (pending.IsEmpty()) return;
        out_.WriteString(pending);
        pending.SetLength(0);
        isAfterNumber = false;
    };
    out_.Write("[");
    for (int32_t i = 0; i < text.GetRunCount(); ++i) {
        const double adjustment = text.GetAdjustment(i);
        if (!GIsClose(adjustment, 0, kNoAdjustment, false)) {
            flush();
            if (isAfterNumber) out_.Write(" ");
            out_.WriteBareNumber(adjustment);
            isAfterNumber = true;
        }
        pending += text.GetRun(i);
    }
    flush();
    out_.Write("] TJ\n");
}

// The dictionary stands without its brackets, and names a colour space that content may name.
void GOContentGenerator::WriteInlineDictionary(const GOInlineImage& image) {
    const GADict dict(image.GetDictionary().GetDoc(), GAStorage::Inline);
    GAShallowCloneStrategy sharing;
    image.GetDictionary().CopyEntriesTo(dict, sharing);
    dict.Remove(GNameKey("ColorSpace"));
    dict.Remove(GNameKey("CS"));

    GBuffer text;
    GOContentOutput(text).WriteInlineObject(dict);
    constexpr int32_t kOpening = 3, kClosing = 3;  // "<< " and ">>\n"
    out_.WriteBytes(GBuffer::Borrow(text.GetData() + kOpening, text.GetLength() - kOpening - kClosing));
    if (!image.IsImageMask()) PutInlineColorSpace(image);
}

void GOContentGenerator::PutInlineColorSpace(const GOInlineImage& image) {
    if (!image.GetColorSpace()) return;
    GOColorSpaceResource* const space = &defaults_.GetWritten(*image.GetColorSpace());
    out_.Write("/CS ");
    switch (space->GetType()) {
        case GOColorSpaceType::DeviceRGB:
            return out_.Write("/DeviceRGB\n");
        case GOColorSpaceType::DeviceCMYK:
            return out_.Write("/DeviceCMYK\n");
        case GOColorSpaceType::DeviceGray:
            return out_.Write("/DeviceGray\n");
        case GOColorSpaceType::Indexed:
            // Only a palette of device colours can stand in the content.
            if (space->GetPDFObject().IsInline() && GOIsDeviceSpace(space->GetBaseSpace()->GetType())) {
                return out_.WriteInlineObject(space->GetPDFObject());
            }
            break;
        default:
            break;
    }
    out_.WriteResourceName(resources_.GetResourceName(*space));
    out_.Write("\n");
}

// Small matrices are told apart by their size, not by the common tolerance.
bool GOContentGenerator::IsSameMatrix(const GMatrix& m, const GMatrix& n) {
    const double size = std::max({std::fabs(m.a), std::fabs(m.b), std::fabs(m.c), std::fabs(m.d)});
    const double tolerance = GDefaultTolerance * std::min(size, 1.0);
    const auto isClose = [&](double a, double b) { return GIsClose(a, b, tolerance, false); };
    return isClose(m.a, n.a) && isClose(m.b, n.b) && isClose(m.c, n.c) && isClose(m.d, n.d) && GIsClose(m.e, n.e) &&
           GIsClose(m.f, n.f);
}

void GOContentGenerator::WriteMatrix(const GMatrix& matrix) {
    const GMatrix present = Top().state.GetMatrix();
    if (IsSameMatrix(matrix, present)) return;
    const bool isMovedOnly =
        matrix.a == present.a && matrix.b == present.b && matrix.c == present.c && matrix.d == present.d;
    if (!isElementLevelPushed_ && !isMovedOnly) isElementLevelPushed_ = PushState();
    if (IsSingular(matrix)) PushState();
    EndTextObject();
    out_.WriteTransformation(matrix * present.GetInverse());
    out_.Write("cm\n");
    Top().state.SetMatrix(matrix);
}

GOExtGStateResource& GOContentGenerator::GetExtGState() {
    if (!extGState_) extGState_ = resources_.CreateExtGState();
    return *extGState_;
}

void GOContentGenerator::FlushExtGState() {
    const GSharedObject<GOExtGStateResource> state = std::exchange(extGState_, {});
    // One entry is the type.
    if (!state || state->GetPDFObject().ToDict().GetCount() < 2) return;
    out_.WriteResourceName(resources_.GetResourceName(*state));
    out_.Write("gs\n");
}

void GOContentGenerator::WriteExtGStateChanges(const GOGraphicsState& wanted) {
    const GOGraphicsState& present = Top().state;
    if (present.GetTransparencyState() != wanted.GetTransparencyState()) {
        WriteBlending(wanted);
        WriteOverprint(wanted);
        WritePrinting(wanted);
    }
    if (const int32_t adjustment = wanted.GetStrokeAdjustment(); adjustment != Top().state.GetStrokeAdjustment()) {
        // What was turned on is not turned off by saying nothing.
        const bool isReset = adjustment == kAdjustUnset && Top().state.GetStrokeAdjustment() == kAdjustOn;
        if (adjustment != kAdjustUnset || isReset) {
            GetExtGState().SetStrokeAdjustment(isReset ? int32_t{kAdjustOff} : adjustment);
        }
        Top().state.SetStrokeAdjustment(adjustment);
    }
    Top().state.SetTransparencyState(wanted.GetTransparencyState());
    FlushExtGState();
}

void GOContentGenerator::WriteBlending(const GOGraphicsState& wanted) {
    WriteSoftMask(wanted);
    const GOGraphicsState& present = Top().state;
    if (wanted.GetFillAlpha() != present.GetFillAlpha()) GetExtGState().SetFillAlpha(wanted.GetFillAlpha());
    if (wanted.GetStrokeAlpha() != present.GetStrokeAlpha()) GetExtGState().SetStrokeAlpha(wanted.GetStrokeAlpha());
    if (wanted.GetAlphaIsShape() != present.GetAlphaIsShape()) {
        GetExtGState().SetAlphaIsShape(wanted.GetAlphaIsShape());
    }
    GArray<GBuffer> modes, presentModes;
    wanted.GetBlendModes(modes);
    present.GetBlendModes(presentModes);
    if (!std::equal(modes.begin(), modes.end(), presentModes.begin(), presentModes.end())) {
        GetExtGState().SetBlendModes(modes);
    }
}

// A mask is painted in the state in force where it is set, so that comes first. Copies of a state have copies of its
// mask, but the same dictionary.
void GOContentGenerator::WriteSoftMask(const GOGraphicsState& wanted) {
    GOSoftMaskDict *const mask = wanted.GetSoftMask(), *const present = Top().state.GetSoftMask();
    if (!mask) {
        const bool isAskedFor = wanted.IsSoftMaskNone() && !Top().state.IsSoftMaskNone();
        if (present || isAskedFor) GetExtGState().SetSoftMaskNone();
        return;
    }
    if (present && mask->GetDict() == present->GetDict() &&
        IsSameMatrix(wanted.GetSoftMaskMatrix(), Top().state.GetSoftMaskMatrix())) {
        return;
    }
    WriteMatrix(wanted.GetSoftMaskMatrix());
    const GOGraphicsState& state = wanted.GetSoftMaskGraphicsState();
    WriteInheritedColors(state);
    WriteLineStateChanges(state);
    WriteTextStateChanges(state);
    GetExtGState().SetSoftMask(mask);
}

void GOContentGenerator::WriteOverprint(const GOGraphicsState& wanted) {
    const GOGraphicsState& present = Top().state;
    if (wanted.GetStrokeOverprint() != present.GetStrokeOverprint()) {
        GetExtGState().SetStrokeOverprint(wanted.GetStrokeOverprint());
        GetExtGState().SetFillOverprint(wanted.GetFillOverprint());
    } else if (wanted.GetFillOverprint() != present.GetFillOverprint()) {
        GetExtGState().SetFillOverprint(wanted.GetFillOverprint());
    }
    if (wanted.GetOverprintMode() != present.GetOverprintMode()) {
        GetExtGState().SetOverprintMode(wanted.GetOverprintMode());
    }
}

static bool IsSameFunction(const GOFunction* a, const GOFunction* b) {
    return a == b || (a && b && a->GetPDFObject() == b->GetPDFObject());
}

void GOContentGenerator::WritePrinting(const GOGraphicsState& wanted) {
    constexpr double kNoSmoothness = -1;
    const double smoothness = wanted.GetSmoothness();
    if (smoothness != kNoSmoothness && smoothness != Top().state.GetSmoothness()) {
        GetExtGState().SetSmoothness(smoothness);
    }
    if (wanted.GetTextKnockout() != Top().state.GetTextKnockout()) {
        EndTextObject();
        GetExtGState().SetTextKnockout(wanted.GetTextKnockout());
    }
    const GOGraphicsState& present = Top().state;
    if (!IsSameFunction(wanted.GetBlackGeneration(), present.GetBlackGeneration())) {
        GetExtGState().SetBlackGeneration(wanted.GetBlackGeneration());
    }
    if (!IsSameFunction(wanted.GetUndercolorRemoval(), present.GetUndercolorRemoval())) {
        GetExtGState().SetUndercolorRemoval(wanted.GetUndercolorRemoval());
    }
    GArray<GSharedObject<GOFunction>> transfer, presentTransfer;
    wanted.GetTransferFunctions(transfer);
    present.GetTransferFunctions(presentTransfer);
    if (!std::equal(transfer.begin(), transfer.end(), presentTransfer.begin(), presentTransfer.end(),
                    [](const auto& a, const auto& b) { return IsSameFunction(a.Get(), b.Get()); })) {
        GetExtGState().SetTransferFunctions(transfer);
    }
    const GAObject &halftone = wanted.GetHalftone(), &presentHalftone = present.GetHalftone();
    if (!(halftone == presentHalftone) && !(halftone.IsNull() && presentHalftone.IsNull())) {
        GetExtGState().SetHalftone(halftone);
    }
    int32_t x = 0, y = 0, presentX = 0, presentY = 0;
    wanted.GetHalftonePhase(x, y);
    present.GetHalftonePhase(presentX, presentY);
    if (x != presentX || y != presentY) GetExtGState().SetHalftonePhase(x, y);
}

void GOContentGenerator::WriteRenderingIntent(const GOGraphicsState& wanted) {
    const GBuffer& intent = wanted.GetRenderingIntent();
    if (!isColorAllowed_ || intent.IsEmpty() || intent == Top().intent) return;
    out_.WriteName(intent);
    out_.Write("ri\n");
    Top().intent = intent;
}

void GOContentGenerator::WriteLineStateChanges(const GOGraphicsState& wanted) {
    GOGraphicsState& present = Top().state;
    const auto write = [&](double number, const char* text) {
        out_.WriteNumber(number);
        out_.Write(text);
    };
    if (wanted.GetLineWidth() != present.GetLineWidth()) {
        write(wanted.GetLineWidth(), "w\n");
        present.SetLineWidth(wanted.GetLineWidth());
    }
    if (wanted.GetLineCap() != present.GetLineCap()) {
        write(wanted.GetLineCap(), "J\n");
        present.SetLineCap(wanted.GetLineCap());
    }
    if (wanted.GetLineJoin() != present.GetLineJoin()) {
        write(wanted.GetLineJoin(), "j\n");
        present.SetLineJoin(wanted.GetLineJoin());
    }
    if (wanted.GetMiterLimit() != present.GetMiterLimit()) {
        write(wanted.GetMiterLimit(), "M\n");
        present.SetMiterLimit(wanted.GetMiterLimit());
    }
    const GArray<double>&dash = wanted.GetDashArray(), &presentDash = present.GetDashArray();
    if (wanted.GetDashPhase() == present.GetDashPhase() &&
        std::equal(dash.begin(), dash.end(), presentDash.begin(), presentDash.end())) {
        return;
    }
    out_.Write("[");
    for (double length : dash) out_.WriteNumber(length);
    out_.Write("]");
    write(wanted.GetDashPhase(), "d\n");
    present.SetDash(dash, wanted.GetDashPhase());
}

void GOContentGenerator::WriteFlatness(const GOGraphicsState& wanted) {
    constexpr double kNoFlatness = -1;
    const double flatness = wanted.GetFlatness();
    if (flatness == kNoFlatness || flatness == Top().state.GetFlatness()) return;
    out_.WriteNumber(flatness);
    out_.Write("i\n");
    Top().state.SetFlatness(flatness);
}

void GOContentGenerator::WriteTextStateChanges(const GOGraphicsState& wanted) {
    GOGraphicsState& present = Top().state;
    if (present.GetTextState() == wanted.GetTextState()) return;
    struct Parameter {
        double (GOGraphicsState::*get)() const;
        void (GOGraphicsState::*set)(double);
        double factor;
        const char* text;
    };
    static constexpr Parameter parameters[] = {
        {&GOGraphicsState::GetCharSpacing, &GOGraphicsState::SetCharSpacing, 1, "Tc\n"},
        {&GOGraphicsState::GetWordSpacing, &GOGraphicsState::SetWordSpacing, 1, "Tw\n"},
        {&GOGraphicsState::GetHorizontalScaling, &GOGraphicsState::SetHorizontalScaling, 100, "Tz\n"},
        {&GOGraphicsState::GetLeading, &GOGraphicsState::SetLeading, 1, "TL\n"},
        {&GOGraphicsState::GetTextRise, &GOGraphicsState::SetTextRise, 1, "Ts\n"},
    };
    for (const Parameter& parameter : parameters) {
        const double value = (wanted.*parameter.get)();
        if (value == (present.*parameter.get)()) continue;
        out_.WriteNumber(value * parameter.factor);
        out_.Write(parameter.text);
        (present.*parameter.set)(value);
    }
}

void GOContentGenerator::WriteFont(const GOGraphicsState& wanted) {
    GOGraphicsState& present = Top().state;
    GOFontResource* const font = wanted.GetFont();
    if (present.GetFont() && present.GetFont()->GetPDFObject() == font->GetPDFObject() &&
        present.GetFontSize() == wanted.GetFontSize()) {
        return;
    }
    out_.WriteResourceName(resources_.GetResourceName(*font));
    out_.WriteNumber(wanted.GetFontSize());
    out_.Write("Tf\n");
    present.SetFont(font);
    present.SetFontSize(wanted.GetFontSize());
}

void GOContentGenerator::WriteRenderMode(int32_t mode) {
    if (Top().renderMode == mode) return;
    out_.WriteNumber(mode);
    out_.Write("Tr\n");
    Top().renderMode = mode;
}

void GOContentGenerator::WriteInheritedColors(const GOGraphicsState& wanted) {
    if (!(wanted.GetFillColor() == Top().state.GetFillColor())) WriteColor(wanted.GetFillColor(), Side::Fill);
    if (!(wanted.GetStrokeColor() == Top().state.GetStrokeColor())) WriteColor(wanted.GetStrokeColor(), Side::Stroke);
}

static bool HasSameValue(const GOColor& a, const GOColor& b) {
    if (!a.GetValue() || !b.GetValue()) return a.GetValue() == b.GetValue();
    const GToleranceScope exact(1e-7, false);
    return a.GetValue()->IsEqual(*b.GetValue());
}

// The first colour of a content names its space, and so does every one in another space than the last. One in the same
// space is its value alone.
void GOContentGenerator::WriteColor(const GOColor& wanted, Side side) {
    if (!isColorAllowed_ || !wanted.HasColorSpace() || IsFromOutside(wanted)) return;
    const bool isFill = side == Side::Fill;
    GOGraphicsState& state = Top().state;
    const GOColor& present = isFill ? state.GetFillColor() : state.GetStrokeColor();
    bool& isPending = isFill ? Top().isFillSpacePending : Top().isStrokeSpacePending;

    const GOColorSpaceResource* const space = wanted.GetColorSpace();
    const bool isSameSpace = !isPending && present.HasColorSpace() &&
                             (present.GetColorSpace() == space || present.GetColorSpace()->IsSameSpace(*space));
    if (!isSameSpace) {
        WriteColorSpace(wanted, side);
        isPending = false;
    } else if (!wanted.GetValue() || HasSameValue(present, wanted)) {
        return;
    } else {
        switch (defaults_.GetWritten(*wanted.GetColorSpace()).GetType()) {
            case GOColorSpaceType::Separation:
            case GOColorSpaceType::DeviceN:
            case GOColorSpaceType::ICCBased:
            case GOColorSpaceType::UncoloredTilingPattern:
                WriteColorValue(wanted, side, "scn\n", "SCN\n");
                break;
            default:
                WriteColorValue(wanted, side, "sc\n", "SC\n");
        }
    }
    if (isFill) {
        state.SetFillColor(wanted);
    } else {
        state.SetStrokeColor(wanted);
    }
}

// The components; for a pattern its name, too.
void GOContentGenerator::WriteColorValue(const GOColor& wanted, Side side, const char* fill, const char* stroke) {
    GArray<double> components;
    if (wanted.GetValue()) wanted.GetValue()->GetComponents(components);
    for (double component : components) out_.WriteNumber(component);
    GOColorSpaceResource& space = defaults_.GetWritten(*wanted.GetColorSpace());
    if (space.IsKindOf(GOType::UncoloredTilingColorSpace)) {
        GOTilingColorSpace& pattern = *static_cast<GOUncoloredTilingColorSpace&>(space).GetPattern();
        out_.WriteResourceName(resources_.GetResourceName(pattern));
    } else if (space.IsKindOf(GOType::PatternResource)) {
        out_.WriteResourceName(resources_.GetResourceName(space));
    }
    out_.Write(side == Side::Fill ? fill : stroke);
}

void GOContentGenerator::WriteColorSpace(const GOColor& wanted, Side side) {
    GOColorSpaceResource& space = defaults_.GetWritten(*wanted.GetColorSpace());
    const auto writeSpace = [&](const GBuffer& escaped) {
        out_.WriteResourceName(escaped);
        out_.Write(side == Side::Fill ? "cs\n" : "CS\n");
    };
    const auto writeDevice = [&](const char* name, const char* fill, const char* stroke) {
        if (!wanted.GetValue()) return writeSpace(GBuffer::Borrow(name));
        WriteColorValue(wanted, side, fill, stroke);
    };
    switch (space.GetType()) {
        case GOColorSpaceType::DeviceRGB:
            return writeDevice("DeviceRGB", "rg\n", "RG\n");
        case GOColorSpaceType::DeviceCMYK:
            return writeDevice("DeviceCMYK", "k\n", "K\n");
        case GOColorSpaceType::DeviceGray:
            return writeDevice("DeviceGray", "g\n", "G\n");
        case GOColorSpaceType::ShadingPattern:
        case GOColorSpaceType::TilingPattern:
            writeSpace("Pattern");
            return WriteColorValue(wanted, side, "scn\n", "SCN\n");
        case GOColorSpaceType::UncoloredTilingPattern:
            writeSpace(resources_.GetResourceName(
                defaults_.GetWritten(*static_cast<GOUncoloredTilingColorSpace&>(space).GetUnderlyingSpace())));
            return WriteColorValue(wanted, side, "scn\n", "SCN\n");
        case GOColorSpaceType::Separation:
        case GOColorSpaceType::DeviceN:
        case GOColorSpaceType::ICCBased:
            writeSpace(resources_.GetResourceName(space));
            if (wanted.GetValue()) WriteColorValue(wanted, side, "scn\n", "SCN\n");
            return;
        case GOColorSpaceType::TilingBase:
            return;
        default:
            writeSpace(resources_.GetResourceName(space));
            if (wanted.GetValue()) WriteColorValue(wanted, side, "sc\n", "SC\n");
    }
}
