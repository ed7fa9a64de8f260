#include "fonts/formats/charstrings/GFCFFCharStringToType2.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/charstrings/GFCFFCharStringChecker.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GGeometry.h"

namespace {

using enum GFCFFOp::Code;

void StripDict(GFCFFDict& dict) {
    dict.RemoveOperator(GFCFFKey::kSubrs);
    dict.RemoveOperator(GFCFFKey::kCharstringType);
}

void StripFontDict(GFCFFDict& font) {
    StripDict(font);
    if (auto* values = GFCFFCast<GFCFFDict>(font.FindOperand(GFCFFKey::kPrivate))) StripDict(*values);
}

// Both formats have these widths for the upper or right edge, and for the lower or left one, of what is no stem.
bool MarksSingleEdge(double width) {
    return width == -20 || width == -21;
}

GFMessage InvalidNumber(double value) {
    return {kGFCFFInvalidNumber, {GString(std::to_string(value).c_str())}};
}

}  // namespace

bool GFCFFCharStringToType2::Convert(GFReport& report, bool check) {
    const GFReportTargetScope scope(*this, &report);
    const Result result = ConvertGlyphs();
    if (result == Result::Failed) return false;
    if (result == Result::Converted) StripSubrs();
    return !check || GFCFFCharStringChecker2(GetFont()).RunAllInto(report);
}

GFCFFCharStringToType2::Result GFCFFCharStringToType2::ConvertGlyphs() {
    GFCFFIndex* glyphs = GetCharStrings();
    if (!glyphs) return Result::Failed;
    const GFCFFObject* operand = GetTopDict()->FindOperand(GFCFFKey::kFDArray);
    const auto* fdArray = GFCFFCast<GFCFFDictIndex>(operand);
    if (operand && !fdArray) {
        Error(operand, kGFCFFCorruptDictIndex);
        return Result::Failed;
    }
    if (IsAllType2(fdArray)) return Result::NothingToConvert;

    StartFontBudget();
    GArray<GBuffer> converted;
    converted.SetCount(glyphs->GetCount());
    int64_t size = 0;
    for (int32_t gid = 0; gid < glyphs->GetCount(); ++gid) {
        if (!ConvertGlyph(*glyphs, gid, converted[gid])) return Result::Failed;
        size += converted[gid].GetLength();
        if (size <= kMaxFontBytes) continue;
        Error(glyphs, kGFCFFTooLarge);
        return Result::Failed;
    }
    glyphs->SetItems(converted);
    return Result::Converted;
}

bool GFCFFCharStringToType2::IsAllType2(const GFCFFDictIndex* fdArray) {
    for (int32_t fdIndex = kNoFD; fdIndex < (fdArray ? fdArray->GetCount() : 0); ++fdIndex) {
        if (GetCharStringType(fdIndex) != 2) return false;
    }
    return true;
}

bool GFCFFCharStringToType2::ConvertGlyph(const GFCFFIndex& glyphs, int32_t gid, GBuffer& out) {
    const GFReportCFFScope scope(*this, &glyphs, gid);
    int32_t fdIndex = kNoFD;
    if (!GetFDIndex(gid, fdIndex)) return false;
    // Glyphs of Type 2 among the others would lose their width, their masks and their subroutines.
    const int32_t type = GetCharStringType(fdIndex);
    if (type == 2) Error(kGFCFFCharStringNotConverted);
    ResetGlyph();
    return type == 1 && Run(glyphs, gid, fdIndex) && WriteGlyph(fdIndex, out);
}

void GFCFFCharStringToType2::ResetGlyph() {
    stems_.RemoveAll();
    hints_.reset();
    path_.SetLength(0);
    segments_.RemoveAll();
    counters_.RemoveAll();
    counterData_.RemoveAll();
    flexPoints_.RemoveAll();
    move_ = {};
    isMovePending_ = hasLostStems_ = false;
}

void GFCFFCharStringToType2::StripSubrs() {
    GFCFFDict& top = *GetTopDict();
    StripFontDict(top);
    if (const auto* fdArray = GFCFFCast<GFCFFDictIndex>(top.FindOperand(GFCFFKey::kFDArray))) {
        for (int32_t i = 0; i < fdArray->GetCount(); ++i) StripFontDict(fdArray->GetDict(i));
    }
    GetFont().GetGlobalSubrs().SetItems({});
}

void GFCFFCharStringToType2::EmitOperator(uint16_t code) {
    const GFCFFCharStringMachine& v = GetOperands();
    switch (code) {
        case kHStem:
        case kVStem:
            return AddStems(code == kVStem, 1);
        case kHStem3:
        case kVStem3:
            return AddStems(code == kVStem3, 3);
        case kRMoveTo:
            return AddMove(v.GetTop(1), v.GetTop());
        case kHMoveTo:
            return AddMove(v.GetTop(), 0);
        case kVMoveTo:
            return AddMove(0, v.GetTop());
        case kCallOtherSubr:
            return OnOtherSubr();
        case kHintMask:
        case kCntrMask:
            return;
        case kDotSection:
            // As the first operator it would swallow the width.
            if (isMovePending_ || !path_.IsEmpty()) WriteOperator(code);
            return;
        default:
            return WriteOperator(code);
    }
}

bool GFCFFCharStringToType2::WriteNumber(double value, GBuffer& out) {
    if (!(value >= INT16_MIN && value < -INT16_MIN)) return false;
    if (const auto whole = static_cast<int32_t>(value); whole == value) return GFCFFAppendInteger(out, whole);
    out.AppendByte(kGFCFFLeadFixed);
    return GFCFFAppendUnsigned(out, static_cast<uint32_t>(static_cast<int32_t>(value * 65536)), 4);
}

bool GFCFFCharStringToType2::Write(double value, GBuffer& out) {
    return WriteNumber(value, out) || Fail(nullptr, InvalidNumber(value));
}

void GFCFFCharStringToType2::WriteOperator(uint16_t code) {
    const GFCFFCharStringMachine& v = GetOperands();
    if (v.GetCount() > kMaxOperands) return Error(kGFCFFCorruptCharString);
    FlushMove();
    for (int32_t i = 0; i < v.GetCount(); ++i) {
        if (!Write(v[i], path_)) return;
    }
    GFCFFAppendOperator(path_, code);
}

void GFCFFCharStringToType2::AddMove(double dx, double dy) {
    move_ = {move_.x + dx, move_.y + dy};
    isMovePending_ = true;
}

// What is too small to be written stays for the next move.
void GFCFFCharStringToType2::FlushMove() {
    if (!std::exchange(isMovePending_, false)) return;
    const bool hasX = !GIsClose(move_.x, 0);
    const bool hasY = !GIsClose(move_.y, 0);
    if (hasX || !hasY) Write(hasX ? std::exchange(move_.x, 0) : 0, path_);
    if (hasY) Write(std::exchange(move_.y, 0), path_);
    path_.AppendByte(!hasY ? kHMoveTo : hasX ? kRMoveTo : kVMoveTo);
}

void GFCFFCharStringToType2::AddStems(bool isVertical, int32_t count) {
    const double start = isVertical ? GetSideBearing().x : GetSideBearing().y;
    for (int32_t depth = 2 * count - 1; depth > 0; depth -= 2) {
        const double edge = start + GetOperands().GetTop(depth), width = GetOperands().GetTop(depth - 1);
        const StemSet more = hints_ | GetStem(MarksSingleEdge(width) ? StemInfo{isVertical, edge, width}
                                                                     : MakeStem(isVertical, edge, width));
        if (more != hints_) CloseSegment();
        hints_ = more;
    }
}

// As a set of one; empty when it can't be kept.
GFCFFCharStringToType2::StemSet GFCFFCharStringToType2::GetStem(const StemInfo& stem) {
    if (!std::isfinite(stem.edge + stem.width)) {
        Error(InvalidNumber(stem.edge + stem.width));
        return {};
    }
    constexpr int32_t kComparedPerStep = 16;
    const auto place = static_cast<size_t>(std::ranges::find(stems_, stem) - stems_.begin());
    SpendSteps(static_cast<int32_t>(place) / kComparedPerStep);
    if (place == kKeptStems) {
        hasLostStems_ = true;
        return {};
    }
    if (stems_.begin() + place == stems_.end()) stems_.Append(stem);
    return StemSet().set(place);
}

void GFCFFCharStringToType2::CloseSegment() {
    const int32_t start = segments_.IsEmpty() ? 0 : segments_.GetLast().end;
    if (path_.GetLength() > start) segments_.Append({path_.GetLength(), hints_});
}

void GFCFFCharStringToType2::ReplaceHints() {
    if (hints_.any()) CloseSegment();
    hints_.reset();
}

void GFCFFCharStringToType2::OnOtherSubr() {
    switch (static_cast<int32_t>(GetOperands().GetTop())) {
        case GFCFFOtherSubr::kBeginFlex:
            flexPoints_.RemoveAll();
            return FlushMove();
        case GFCFFOtherSubr::kFlexPoint:
            return flexPoints_.Append(GetCurrentPoint());
        case GFCFFOtherSubr::kEndFlex:
            WriteFlex();
            return flexPoints_.RemoveAll();
        case GFCFFOtherSubr::kReplaceHints:
            return ReplaceHints();
        case GFCFFOtherSubr::kCounterData:
            return CollectCounterArgs();
        case GFCFFOtherSubr::kEndCounterData:
            CollectCounterArgs();
            ReadCounterControl();
            return counterData_.RemoveAll();
    }
}

// Type 1 moves to seven points: one that Type 2 has no use for, and those of two curves.
void GFCFFCharStringToType2::WriteFlex() {
    if (flexPoints_.GetCount() != 7) return;
    const GPoint current = GetCurrentPoint();
    GPoint from = {current.x - move_.x, current.y - move_.y};
    for (const GPoint to : std::span(flexPoints_).subspan(1)) {
        if (!Write(to.x - from.x, path_) || !Write(to.y - from.y, path_)) return;
        from = to;
    }
    Write(GetOperands()[0], path_);
    GFCFFAppendOperator(path_, kFlex);
    move_ = {current.x - from.x, current.y - from.y};
    isMovePending_ = from != current;
}

// The data comes in portions, the last one first.
void GFCFFCharStringToType2::CollectCounterArgs() {
    const GFCFFCharStringMachine& v = GetOperands();
    for (int32_t i = 0; i < v.GetTop(1); ++i) counterData_.Append(v.GetTop(2 + i));
}

// A mask holds the horizontal and the vertical group with the same number.
void GFCFFCharStringToType2::ReadCounterControl() {
    GArray<StemSet> groups;
    if (!ReadCounterGroups(false, groups) || !ReadCounterGroups(true, groups)) return Warning(kGFCFFCounterDataMissing);
    counters_.AppendRange(groups);
}

// The number of groups; for each its stems as the way from the one before and a width, negative for the last.
bool GFCFFCharStringToType2::ReadCounterGroups(bool isVertical, GArray<StemSet>& groups) {
    const auto take = [&] {
        const double value = counterData_.GetLast();
        counterData_.RemoveLast();
        return value;
    };
    if (counterData_.IsEmpty()) return false;
    const double count = take();
    if (count != std::trunc(count)) Warning(kGFCFFCounterCountNoInteger);
    for (int32_t group = 0; group < GToInt32(count); ++group) {
        if (group == groups.GetCount()) groups.Append({});
        double edge = isVertical ? GetSideBearing().x : GetSideBearing().y;
        for (double width = 0; width >= 0;) {
            if (counterData_.GetCount() < 2) return false;
            edge += width + take();
            width = take();
            groups[group] |= GetStem(MakeStem(isVertical, edge, width));
        }
    }
    return true;
}

bool GFCFFCharStringToType2::WriteGlyph(int32_t fdIndex, GBuffer& out) {
    CloseSegment();
    const GArray<int32_t> order = SortUsedStems();
    const bool isMasked = !order.IsEmpty() && (segments_.GetCount() > 1 || !counters_.IsEmpty());
    if (!WriteWidth(fdIndex, out) || !WriteStems(order, isMasked, out)) return false;
    if (isMasked) {
        for (const StemSet& group : counters_) WriteMask(kCntrMask, group, order, out);
    }
    int32_t start = 0;
    for (const Segment& segment : segments_) {
        if (isMasked) WriteMask(kHintMask, segment.stems, order, out);
        out.AppendBytes(path_.GetData() + start, segment.end - start);
        start = segment.end;
    }
    out.AppendByte(kEndChar);
    return true;
}

bool GFCFFCharStringToType2::WriteWidth(int32_t fdIndex, GBuffer& out) {
    const std::optional<GPoint>& width = GetWidth();
    if (!width) return true;
    if (!GIsClose(width->y, 0)) Warning(kGFCFFVerticalAdvanceIgnored);
    if (std::exchange(widthsFD_, fdIndex) != fdIndex) {
        defaultWidth_ = GetPrivateNumber(fdIndex, GFCFFKey::kDefaultWidthX);
        nominalWidth_ = GetPrivateNumber(fdIndex, GFCFFKey::kNominalWidthX);
    }
    return width->x == defaultWidth_ || Write(width->x - nominalWidth_, out);
}

// Their places in stems_, in the order in which they are written. A glyph with more than readers take gets none.
GArray<int32_t> GFCFFCharStringToType2::SortUsedStems() {
    StemSet used;
    for (const Segment& segment : segments_) used |= segment.stems;
    for (const StemSet& group : counters_) used |= group;
    GArray<int32_t> order;
    if (hasLostStems_ || used.count() > kMaxStems) {
        Warning(kGFCFFCharStringNotConverted);
        return order;
    }
    for (int32_t place = 0; place < stems_.GetCount(); ++place) {
        if (used[static_cast<size_t>(place)]) order.Append(place);
    }
    std::ranges::sort(order, [&](int32_t a, int32_t b) { return stems_[a] < stems_[b]; });
    return order;
}

// Within an operator each stem counts from the end of the one before.
bool GFCFFCharStringToType2::WriteStems(const GArray<int32_t>& order, bool isMasked, GBuffer& out) {
    constexpr int32_t kPerOperator = 10;
    for (int32_t i = 0; i < order.GetCount();) {
        const bool isVertical = stems_[order[i]].isVertical;
        const int32_t last = std::min(i + kPerOperator, order.GetCount());
        for (double end = 0; i < last && stems_[order[i]].isVertical == isVertical; ++i) {
            const StemInfo& stem = stems_[order[i]];
            if (!Write(stem.edge - end, out) || !Write(stem.width, out)) return false;
            end = stem.edge + stem.width;
        }
        out.AppendByte(isVertical ? (isMasked ? kVStemHM : kVStem) : (isMasked ? kHStemHM : kHStem));
    }
    return true;
}

void GFCFFCharStringToType2::WriteMask(uint16_t code, const StemSet& stems, const GArray<int32_t>& order,
                                       GBuffer& out) {
    uint8_t mask[kMaxStems / 8] = {};
    for (int32_t i = 0; i < order.GetCount(); ++i) {
        if (stems[static_cast<size_t>(order[i])]) mask[i / 8] |= static_cast<uint8_t>(0x80 >> i % 8);
    }
    GFCFFAppendOperator(out, code);
    out.AppendBytes(mask, (order.GetCount() + 7) / 8);
}

// 0 where it is missing, and after an error.
double GFCFFCharStringToType2::GetPrivateNumber(int32_t fdIndex, uint16_t code) {
    const GFCFFDict* dicts[2];
    if (!FindDicts(fdIndex, dicts)) return 0;
    double value = 0;
    for (const GFCFFDict* dict : dicts) {
        const GFCFFObject* operand = dict ? dict->FindOperand(GFCFFKey::kPrivate) : nullptr;
        const auto* values = GFCFFCast<GFCFFDict>(operand);
        const GFCFFObject* number = values ? values->FindOperand(code) : nullptr;
        if (operand && !values) {
            Error(operand, kGFCFFCorruptDict);
            break;
        }
        if (!number) continue;
        if (!GFCFFGetReal(number, value)) Error(number, kGFCFFCorruptData);
        break;
    }
    return value;
}
