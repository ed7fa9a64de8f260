#include "model/content/parsing/GOContentOperators.h"

#include <algorithm>
#include <array>
#include <vector>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOPatternResource.h"
#include "foundation/GGuards.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOMark.h"
#include "model/content/forms/GOPSXObject.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOType3FontResource.h"

using P = GOContentParser;

struct GOContentOperators::Table {
    std::array<Operator, size_t(GOToken::End) + 1> operators = {};
    constexpr Operator& operator[](GOToken token) { return operators[size_t(token)]; }
};

// Colours belong to the fill or to the stroke: one operator each, alike in all else.
template <bool fill>
void SetColor(GOGraphicsState& state, const GOColor& color) {
    fill ? state.SetFillColor(color) : state.SetStrokeColor(color);
}

template <bool fill>
constexpr int32_t kColorBit = fill ? 1 : 2;

// A space that stands for a device space takes the numbers as they are.
template <bool fill>
void GOContentOperators::SetDeviceColor(P& parser, GOColorSpaceResource* space, int32_t componentCount) {
    GArray<double> components;
    components.SetCount(componentCount);
    for (int32_t i = componentCount; i-- > 0;) components[i] = parser.PopNumber();
    P::Level& level = parser.levels_.back();
    SetColor<fill>(level.state, GOColor(parser.defaults_.Replace(space), std::make_unique<GOColorNValue>(components)));
    (fill ? level.fillIsPattern : level.strokeIsPattern) = false;
    level.colorFlags |= kColorBit<fill>;
}

// Without a space the name stands for patterns, with or without a space for their colours.
template <bool fill>
void GOContentOperators::SetColorSpace(P& parser) {
    GOColorSpaceResource* space = parser.resources_->ResolveColorSpace(parser.PopString());
    P::Level& level = parser.levels_.back();
    (fill ? level.fillIsPattern : level.strokeIsPattern) = !space;
    if (!space) {
        (fill ? level.fillPatternBase : level.strokePatternBase) =
            parser.defaults_.Replace(parser.resources_->GetPatternBaseSpace());
        return;
    }
    space = parser.defaults_.Replace(space);
    SetColor<fill>(level.state, GOColor(space, space->CreateInitialValue()));
    level.colorFlags |= kColorBit<fill>;
}

static std::unique_ptr<GOColorNValue> MakeValue(const std::vector<double>& numbers) {
    GArray<double> components;
    components.AppendRange(numbers.data(), int32_t(numbers.size()));
    return std::make_unique<GOColorNValue>(components);
}

// Content may give another number of components than the space has. The first ones count, and missing ones are 0.
template <bool fill>
void GOContentOperators::SetColorValue(P& parser, bool markAsSet) {
    parser.RequireOperands(1, 0);
    std::vector<double> numbers = parser.operands_.PopAllNumbers();
    P::Level& level = parser.levels_.back();
    const GOColorSpaceResource* space =
        (fill ? level.state.GetFillColor() : level.state.GetStrokeColor()).GetColorSpace();
    if (space && space->IsUniform()) numbers.resize(size_t(space->GetComponentCount()));
    std::unique_ptr<GOColorNValue> value = MakeValue(numbers);
    fill ? level.state.SetFillValue(std::move(value)) : level.state.SetStrokeValue(std::move(value));
    if (markAsSet) level.colorFlags |= kColorBit<fill>;
}

// The colour of a tiling pattern may come from inside it: only a shading is sure to set one.
template <bool fill>
void GOContentOperators::SetColorOrPattern(P& parser) {
    P::Level& level = parser.levels_.back();
    if (!(fill ? level.fillIsPattern : level.strokeIsPattern)) return SetColorValue<fill>(parser, false);

    const GSharedObject<GOColorSpaceResource> base = fill ? level.fillPatternBase : level.strokePatternBase;
    const GSharedObject<GOColorSpaceResource> pattern =
        parser.defaults_.Replace(parser.resources_->GetPattern(parser.PopString(), base.Get()));
    if (pattern->GetType() == GOColorSpaceType::ShadingPattern) level.colorFlags |= kColorBit<fill>;
    if (pattern->IsKindOf(GOType::PatternResource)) {
        static_cast<GOPatternResource&>(*pattern).ResetGraphicsState(parser.initialState_);
    }
    const std::vector<double> numbers = parser.operands_.PopAllNumbers();
    SetColor<fill>(level.state, GOColor(pattern.Get(), numbers.empty() ? nullptr : MakeValue(numbers)));
}

// The numbers of the array up to the first string in it.
void GOContentOperators::SetDash(P& parser) {
    const double phase = parser.PopNumber();
    GOOperandArray array;
    parser.PopArray(array);
    GArray<double> dashes;
    for (auto element = array.elements.rbegin(); element != array.elements.rend() && !element->isString; ++element) {
        dashes.Append(element->number);
    }
    parser.GetGraphicsState().SetDash(dashes, phase);
}

void GOContentOperators::SetTextRenderMode(P& parser, int32_t mode) {
    if (mode < 0 || mode > 7) return;
    const int32_t painting = mode & 3;
    parser.GetGraphicsState().SetTextFill(painting == 0 || painting == 2);
    parser.GetGraphicsState().SetTextStroke(painting == 1 || painting == 2);
    parser.levels_.back().textClipping = mode > 3;
}

// Null for any other content, where d0 and d1 mean nothing.
static GOType3GlyphContent* AsGlyph(GOContent& content) {
    return content.IsKindOf(GOType::Type3GlyphContent) ? static_cast<GOType3GlyphContent*>(&content) : nullptr;
}

void GOContentOperators::SetGlyphBox(P& parser) {
    const auto [wx, wy, x0, y0, x1, y1] = parser.operands_.PopNumbers<6>();
    GOType3GlyphContent* glyph = AsGlyph(parser.GetContent());
    if (!glyph) return;
    glyph->SetWidth(wx);
    glyph->SetBBox({std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)});
}

constexpr void GOContentOperators::AddStateOperators(Table& table) {
    using enum GOToken;
    table[q] = [](P& p) { p.Save(); };
    table[Q] = [](P& p) { p.Restore(); };
    table[cm] = [](P& p) {
        const auto [a, b, c, d, e, f] = p.operands_.PopNumbers<6>();
        p.GetGraphicsState().SetMatrix(GMatrix{a, b, c, d, e, f} * p.GetGraphicsState().GetMatrix());
    };
    table[gs] = [](P& p) { p.resources_->GetExtGState(p.PopString())->ApplyTo(p.GetGraphicsState()); };
    table[ri] = [](P& p) { p.GetGraphicsState().SetRenderingIntent(p.PopString()); };
    table[w] = [](P& p) { p.GetGraphicsState().SetLineWidth(p.PopNumber()); };
    table[M] = [](P& p) { p.GetGraphicsState().SetMiterLimit(p.PopNumber()); };
    table[i] = [](P& p) { p.GetGraphicsState().SetFlatness(p.PopNumber()); };
    table[J] = [](P& p) {
        const int32_t cap = GToInt32(p.PopNumber());
        if (cap >= 0 && cap <= 2) p.GetGraphicsState().SetLineCap(cap);
    };
    table[j] = [](P& p) {
        const int32_t join = GToInt32(p.PopNumber());
        if (join >= 0 && join <= 2) p.GetGraphicsState().SetLineJoin(join);
    };
    table[d] = SetDash;
}

constexpr void GOContentOperators::AddColorOperators(Table& table) {
    using enum GOToken;
    table[g] = [](P& p) { SetDeviceColor<true>(p, GOObjectFactory::Get()->GetDeviceGray(), 1); };
    table[G] = [](P& p) { SetDeviceColor<false>(p, GOObjectFactory::Get()->GetDeviceGray(), 1); };
    table[rg] = [](P& p) { SetDeviceColor<true>(p, GOObjectFactory::Get()->GetDeviceRGB(), 3); };
    table[RG] = [](P& p) { SetDeviceColor<false>(p, GOObjectFactory::Get()->GetDeviceRGB(), 3); };
    table[k] = [](P& p) { SetDeviceColor<true>(p, GOObjectFactory::Get()->GetDeviceCMYK(), 4); };
    table[K] = [](P& p) { SetDeviceColor<false>(p, GOObjectFactory::Get()->GetDeviceCMYK(), 4); };
    table[cs] = SetColorSpace<true>;
    table[CS] = SetColorSpace<false>;
    table[sc] = [](P& p) { SetColorValue<true>(p, true); };
    table[SC] = [](P& p) { SetColorValue<false>(p, true); };
    table[scn] = SetColorOrPattern<true>;
    table[SCN] = SetColorOrPattern<false>;
}

constexpr void GOContentOperators::AddTextStateOperators(Table& table) {
    using enum GOToken;
    table[Tc] = [](P& p) { p.GetGraphicsState().SetCharSpacing(p.PopNumber()); };
    table[Tw] = [](P& p) { p.GetGraphicsState().SetWordSpacing(p.PopNumber()); };
    table[TL] = [](P& p) { p.GetGraphicsState().SetLeading(p.PopNumber()); };
    table[Ts] = [](P& p) { p.GetGraphicsState().SetTextRise(p.PopNumber()); };
    table[Tz] = [](P& p) { p.GetGraphicsState().SetHorizontalScaling(p.PopNumber() / 100); };
    table[Tf] = [](P& p) {
        p.RequireOperands(1, 1);
        p.GetGraphicsState().SetFontSize(p.PopNumber());
        p.GetGraphicsState().SetFont(p.resources_->GetFont(p.PopString()));
    };
    table[Tr] = [](P& p) { SetTextRenderMode(p, GToInt32(p.PopNumber())); };
    table[ET] = [](P& p) { p.inText_ = false; };
}

constexpr void GOContentOperators::AddPathOperators(Table& table) {
    using enum GOToken;
    table[m] = [](P& p) {
        const auto [x, y] = p.operands_.PopNumbers<2>();
        p.path_.MoveTo({x, y});
    };
    table[l] = [](P& p) {
        const auto [x, y] = p.operands_.PopNumbers<2>();
        p.path_.LineTo({x, y});
    };
    table[c] = [](P& p) {
        const auto [x1, y1, x2, y2, x3, y3] = p.operands_.PopNumbers<6>();
        p.path_.CurveTo({x1, y1}, {x2, y2}, {x3, y3});
    };
    table[v] = [](P& p) {
        const auto [x2, y2, x3, y3] = p.operands_.PopNumbers<4>();
        p.path_.CurveToV({x2, y2}, {x3, y3});
    };
    table[y] = [](P& p) {
        const auto [x1, y1, x3, y3] = p.operands_.PopNumbers<4>();
        p.path_.CurveToY({x1, y1}, {x3, y3});
    };
    table[re] = [](P& p) {
        const auto [x, y, width, height] = p.operands_.PopNumbers<4>();
        p.path_.AddRect({x, y}, {width, height});
    };
    table[h] = [](P& p) { p.path_.Close(); };
    table[W] = [](P& p) { p.pendingClip_ = kGONonZero; };
    table[WStar] = [](P& p) { p.pendingClip_ = kGOEvenOdd; };
    table[n] = [](P& p) { p.EndPath(false, kGONoWindingRule); };
    table[S] = [](P& p) { p.EndPath(true, kGONoWindingRule); };
    table[f] = [](P& p) { p.EndPath(false, kGONonZero); };
    table[fStar] = [](P& p) { p.EndPath(false, kGOEvenOdd); };
    table[B] = [](P& p) { p.EndPath(true, kGONonZero); };
    table[BStar] = [](P& p) { p.EndPath(true, kGOEvenOdd); };
    table[s] = [](P& p) {
        p.path_.Close();
        p.EndPath(true, kGONoWindingRule);
    };
    table[b] = [](P& p) {
        p.path_.Close();
        p.EndPath(true, kGONonZero);
    };
    table[bStar] = [](P& p) {
        p.path_.Close();
        p.EndPath(true, kGOEvenOdd);
    };
}

constexpr void GOContentOperators::AddObjectOperators(Table& table) {
    using enum GOToken;
    table[Do] = [](P& p) { p.AddElement(p.PopString()); };
    table[sh] = [](P& p) { p.AddShading(p.PopString()); };
    table[PS] = [](P& p) { p.AddObject(std::make_unique<GOInlinePS>(p.PopString())); };
    table[BI] = [](P& p) { p.ReadInlineImage(); };
    table[EI] = [](P&) {};
    table[MP] = [](P& p) { p.AddObject(std::make_unique<GOMark>(p.PopString(), GOMark::kPoint)); };
    table[DP] = [](P& p) { p.AddMarkWithProperties(); };
    table[BMC] = [](P& p) { p.BeginMarkedContent(p.PopString()); };
    table[BDC] = [](P& p) { p.BeginMarkedContentWithProperties(); };
    table[EMC] = [](P& p) { p.EndMarkedContent(); };
    table[BX] = [](P& p) { ++p.compatibilityDepth_; };
    table[EX] = [](P& p) { p.compatibilityDepth_ = std::max(p.compatibilityDepth_ - 1, 0); };
    table[d0] = [](P& p) {
        const double width = p.operands_.PopNumbers<2>()[0];
        if (GOType3GlyphContent* glyph = AsGlyph(p.GetContent())) glyph->SetWidth(width);
    };
    table[d1] = SetGlyphBox;
}

constexpr GOContentOperators::Table GOContentOperators::BuildTable() {
    Table table;
    AddStateOperators(table);
    AddColorOperators(table);
    AddTextStateOperators(table);
    AddPathOperators(table);
    AddObjectOperators(table);
    return table;
}

GOContentOperators::Operator GOContentOperators::Find(GOToken token) {
    static constexpr Table table = BuildTable();
    return table.operators[size_t(token)];
}
