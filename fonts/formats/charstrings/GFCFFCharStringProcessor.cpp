#include "fonts/formats/charstrings/GFCFFCharStringProcessor.h"

#include <algorithm>
#include <string>
#include <utility>

#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFCFFPredefined.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBigEndian.h"

// What an operator needs and does.
struct GFCFFCharStringProcessor::Rule {
    enum Action { kClear, kStems, kMask, kCompute, kCall, kOtherSubr, kEnd, kIgnore };
    // Whether the operator has an even or an odd number of operands of its own. One more is the width.
    enum Parity { kNoWidth = -1, kEven = 0, kOdd = 1 };

    Action action;
    int32_t fewest = 0;
    Parity parity = kNoWidth;
    int32_t integers = 0;  // at the top
};

namespace {

// Type 2 counts subroutines from a negative number, to make the most of the short ones.
int32_t GetBias(int32_t count) {
    return count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
}

GFMessage Unsupported(const std::string& what) {
    return {kGFCFFUnsupportedOperator, {GString(what.c_str())}};
}

}  // namespace

GFCFFCharStringProcessor::GFCFFCharStringProcessor(const GFCFFFont& font) : GFReportCFF(nullptr, &font), font_(font) {
    const GFCFFDictIndex& topDicts = font.GetTopDicts();
    if (topDicts.GetCount() == 0 || topDicts.GetDict(0).FindOperator(GFCFFKey::kROS) < 0)
        charset_.emplace(font, 0, charsetReport_);
}

void GFCFFCharStringProcessor::AddError(const GFMessage& message) {
    isStopped_ = true;
    GFReportCFF::AddError(message);
}

void GFCFFCharStringProcessor::AddWarning(const GFMessage& message) {
    constexpr int32_t kStepsPerMessage = 50;  // it takes that long to make
    SpendSteps(kStepsPerMessage);
    GFReportCFF::AddWarning(message);
}

void GFCFFCharStringProcessor::StartFontBudget() {
    fontStepLimit_ = steps_ + kMaxFontCharStringSteps;
}

bool GFCFFCharStringProcessor::RunAll() {
    const GFCFFIndex* glyphs = GetCharStrings();
    if (!glyphs) return false;
    StartFontBudget();
    bool areGood = true;
    for (int32_t gid = 0; gid < glyphs->GetCount(); ++gid) {
        int32_t fdIndex = kNoFD;
        if (GetFDIndex(gid, fdIndex) && !Run(*glyphs, gid, fdIndex)) areGood = false;
    }
    return areGood;
}

bool GFCFFCharStringProcessor::RunAllInto(GFReport& report) {
    const GFReportTargetScope scope(*this, &report);
    return RunAll();
}

void GFCFFCharStringProcessor::BeginGlyph() {
    machine_.Reset();
    hintMask_.SetLength(0);
    stepLimit_ = std::min(steps_ + kMaxCharStringSteps, fontStepLimit_);
    component_ = Component::None;
    callDepth_ = 0;
    isStopped_ = isEnded_ = isWidthSeen_ = isStemImplied_ = false;
}

bool GFCFFCharStringProcessor::Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex) {
    if (nestingLevel_ == 0) BeginGlyph();
    const GDepthGuard level(nestingLevel_, INT32_MAX);
    const GFReportCFFScope scope(*this, &index, item);
    if (item < 0 || item >= index.GetCount()) return Fail(nullptr, kGFCFFIndexOutOfBounds);
    const int32_t type = GetCharStringType(fdIndex);
    if (type < 0) return false;
    Interpret(index.GetItemBytes(item), type, fdIndex);
    return !isStopped_;
}

void GFCFFCharStringProcessor::Interpret(Code code, int32_t type, int32_t fdIndex) {
    while (!code.empty() && !isStopped_ && !isEnded_) {
        const uint8_t lead = code[0];
        if (lead >= kGFCFFLeadSmall || lead == kGFCFFLead16) {
            ReadNumber(code, type);
        } else if (lead == GFCFFOp::kReturn) {
            return OnOperator(lead);
        } else {
            const size_t size = lead == kGFCFFEscape ? 2 : 1;
            if (code.size() < size) return Error(kGFCFFCorruptCharString);
            const auto op = static_cast<uint16_t>(lead == kGFCFFEscape ? kGFCFFEscaped + code[1] : lead);
            code = code.subspan(size);
            GWorkBudget::SpendOperations();
            RunOperator(op, code, type, fdIndex);
        }
        if ((++steps_ > stepLimit_ || machine_.IsOverfull()) && !isStopped_) Error(kGFCFFCorruptCharString);
    }
}

void GFCFFCharStringProcessor::ReadNumber(Code& code, int32_t type) {
    constexpr int32_t kFixedSize = 5;
    double value = 0;
    int32_t size = GFCFFDecodeNumber(code.data(), code.data() + code.size(), value);
    if (code[0] == kGFCFFLeadFixed && code.size() >= kFixedSize) {
        size = kFixedSize;
        value = static_cast<int32_t>(GReadBigEndian32(&code[1])) / (type == 1 ? 1.0 : 65536.0);
    }
    if (size < 0) return Error(kGFCFFCorruptCharString);
    code = code.subspan(static_cast<size_t>(size));
    machine_.Push(value);
    OnOperand(value);
}

// clang-format off
std::optional<GFCFFCharStringProcessor::Rule> GFCFFCharStringProcessor::FindRule(uint16_t op) {
    using enum GFCFFOp::Code;
    switch (op) {
        case kHStem: case kVStem: case kHStemHM: case kVStemHM:    return Rule{Rule::kStems, 2, Rule::kEven};
        case kHStem3: case kVStem3:                                return Rule{Rule::kStems, 6, Rule::kEven};
        case kHintMask: case kCntrMask:                            return Rule{Rule::kMask};
        case kVMoveTo: case kHMoveTo:                              return Rule{Rule::kClear, 1, Rule::kOdd};
        case kRMoveTo: case kRLineTo: case kRCurveLine:            return Rule{Rule::kClear, 2, Rule::kEven};
        case kRRCurveTo: case kRLineCurve:                         return Rule{Rule::kClear, 6, Rule::kEven};
        case kHLineTo: case kVLineTo:                              return Rule{Rule::kClear, 1};
        case kVVCurveTo: case kHHCurveTo:                          return Rule{Rule::kClear, 4};
        case kVHCurveTo: case kHVCurveTo:                          return Rule{Rule::kClear, 4};
        case kHFlex:                                               return Rule{Rule::kClear, 7, Rule::kOdd};
        case kFlex:                                                return Rule{Rule::kClear, 13, Rule::kOdd};
        case kHFlex1:                                              return Rule{Rule::kClear, 9, Rule::kOdd};
        case kFlex1:                                               return Rule{Rule::kClear, 11, Rule::kOdd};
        case kClosePath: case kDotSection:                         return Rule{Rule::kClear};
        case kHSBW: case kSetCurrentPoint:                         return Rule{Rule::kClear, 2, Rule::kEven};
        case kSBW:                                                 return Rule{Rule::kClear, 4, Rule::kEven};
        case kObsolete:                                            return Rule{Rule::kIgnore, 2};
        case kEndChar:                                             return Rule{Rule::kEnd, 0, Rule::kEven};
        case kSeac:                                                return Rule{Rule::kEnd, 5, Rule::kEven, 2};
        case kCallSubr: case kCallGSubr:                           return Rule{Rule::kCall, 1, Rule::kNoWidth, 1};
        case kCallOtherSubr:                                       return Rule{Rule::kOtherSubr, 2, Rule::kNoWidth, 2};
        case kPop: case kRandom:                                   return Rule{Rule::kCompute};
        case kDrop: case kDup:                                     return Rule{Rule::kCompute, 1};
        case kNot: case kAbs: case kNeg: case kSqrt:               return Rule{Rule::kCompute, 1};
        case kAnd: case kOr: case kEq: case kExch:                 return Rule{Rule::kCompute, 2};
        case kAdd: case kSub: case kMul: case kDiv:                return Rule{Rule::kCompute, 2};
        case kIfElse:                                              return Rule{Rule::kCompute, 4};
        case kGet:                                                 return Rule{Rule::kCompute, 1, Rule::kNoWidth, 1};
        case kPut: case kIndex:                                    return Rule{Rule::kCompute, 2, Rule::kNoWidth, 1};
        case kRoll:                                                return Rule{Rule::kCompute, 2, Rule::kNoWidth, 2};
        default:                                                   return {};
    }
}
// clang-format on

bool GFCFFCharStringProcessor::HasOperands(uint16_t op, const Rule& rule) const {
    if (machine_.GetCount() < rule.fewest) return false;
    for (int32_t depth = 0; depth < rule.integers; ++depth) {
        if (!machine_.IsInteger(depth)) return false;
    }
    // Some are told by an operand how deep they reach.
    const int32_t reach = machine_.GetCount() - 2;
    if (op == GFCFFOp::kIndex) return machine_.GetTop() <= reach;
    if (op == GFCFFOp::kRoll) return machine_.GetTop(1) <= reach;
    if (op == GFCFFOp::kCallOtherSubr) return machine_.GetTop(1) >= 0 && machine_.GetTop(1) <= reach;
    return true;
}

void GFCFFCharStringProcessor::RunOperator(uint16_t op, Code& code, int32_t type, int32_t fdIndex) {
    constexpr int32_t kRolledPerStep = 4;
    const std::optional<Rule> rule = FindRule(op);
    if (!rule) return Error(Unsupported((op > UINT8_MAX ? "12 " : "") + std::to_string(op & UINT8_MAX)));
    if (!HasOperands(op, *rule)) return Error(kGFCFFCorruptCharString);
    if (rule->parity != Rule::kNoWidth) TakeWidth(rule->parity);
    if (rule->action == Rule::kMask) return ReadMask(op, code);
    if (rule->action != Rule::kIgnore) OnOperator(op);
    if (isStopped_) return;

    if (op == GFCFFOp::kRoll) SpendSteps(static_cast<int32_t>(std::max(machine_.GetTop(1), 0.0)) / kRolledPerStep);
    if (rule->action == Rule::kCompute) return machine_.Compute(op);
    if (rule->action == Rule::kOtherSubr) return CallOtherSubr();
    if (rule->action == Rule::kCall)
        return CallSubr(op == GFCFFOp::kCallSubr ? GetLocalSubrs(fdIndex) : &font_.GetGlobalSubrs(), type, fdIndex);
    if (rule->action == Rule::kStems) machine_.CountStems();
    if (rule->action == Rule::kEnd) EndGlyph(op);
    machine_.Clear();
}

void GFCFFCharStringProcessor::TakeWidth(int32_t parity) {
    if (std::exchange(isWidthSeen_, true)) return;
    if (machine_.GetCount() > 0 && machine_.GetCount() % 2 != parity) OnWidth(machine_.TakeBottom());
}

// A mask has a bit for each stem so far. Operands before it are vertical stems.
void GFCFFCharStringProcessor::ReadMask(uint16_t op, Code& code) {
    if (machine_.GetCount() == 1) return Error(kGFCFFCorruptCharString);
    TakeWidth(Rule::kEven);
    if (machine_.GetCount() % 2 != 0) return Error(kGFCFFCorruptCharString);
    if (machine_.GetCount() > 0) {
        isStemImplied_ = true;
        OnOperator(GFCFFOp::kVStem);
        isStemImplied_ = false;
        machine_.CountStems();
        machine_.Clear();
    }
    const int32_t size = (machine_.GetStemCount() + 7) / 8;
    if (std::ssize(code) < size) return Error(kGFCFFCorruptCharString);
    hintMask_.AssignBytes(code.data(), size);
    OnOperator(op);
    hintMask_.SetLength(0);
    code = code.subspan(static_cast<size_t>(size));
}

void GFCFFCharStringProcessor::CallSubr(const GFCFFIndex* subrs, int32_t type, int32_t fdIndex) {
    const int64_t number = machine_.PopInteger();
    if (!subrs) return;
    const GDepthGuard guard(callDepth_, kMaxCharStringCalls);
    if (!guard) return Error(kGFCFFCorruptCharString);
    Run(*subrs, GToInt32(number + (type == 1 ? 0 : GetBias(subrs->GetCount()))), fdIndex);
}

// Of the procedures behind it only the blends are carried out. The others give back what they were given.
void GFCFFCharStringProcessor::CallOtherSubr() {
    using enum GFCFFOtherSubr::Number;
    const int32_t otherSubr = machine_.PopInteger();
    int32_t count = machine_.PopInteger();
    if (otherSubr >= kFirstArithmetic && otherSubr <= kLastArithmetic)
        return Error(Unsupported(std::to_string(otherSubr) + " callothersubr"));
    if (otherSubr >= kFirstBlend && otherSubr <= kLastBlend && Blend(otherSubr, count)) return;
    if (otherSubr == kEndFlex) --count;  // its height stays
    while (count-- > 0) machine_.PushPostScript();
}

// The arguments are the values of the first master, then for each value what the other masters add to it.
bool GFCFFCharStringProcessor::Blend(int32_t otherSubr, int32_t count) {
    constexpr int32_t kResults[] = {1, 2, 3, 4, 6};
    const int32_t results = kResults[otherSubr - GFCFFOtherSubr::kFirstBlend];
    const int32_t masters = weights_.GetCount();
    const int64_t needed = int64_t{results} * masters;
    if (masters == 0 || count != needed) Warning(kGFCFFWrongBlendCount);
    if (masters == 0 || count < needed) return false;

    const int32_t first = machine_.GetCount() - count;
    for (int32_t j = results - 1; j >= 0; --j) {
        double value = machine_[first + j];
        for (int32_t m = 1; m < masters; ++m)
            value += machine_[first + results + j * (masters - 1) + m - 1] * weights_[m];
        machine_.PushPostScript(value);
    }
    machine_.Drop(count);
    return true;
}

// Ends the glyph, or the component, through all subroutines that are running.
void GFCFFCharStringProcessor::EndGlyph(uint16_t op) {
    if (op == GFCFFOp::kSeac || machine_.GetCount() == 4) {
        if (component_ != Component::None || !machine_.IsInteger(0) || !machine_.IsInteger(1))
            return Error(kGFCFFCorruptCharString);
        const int32_t accent = machine_.PopInteger();
        RunSeacComponent(Component::Base, machine_.PopInteger());
        if (!isStopped_) RunSeacComponent(Component::Accent, accent);
    }
    isEnded_ = true;
}

void GFCFFCharStringProcessor::RunSeacComponent(Component component, int32_t character) {
    const int32_t gid = GetSeacGID(character);
    int32_t fdIndex = kNoFD;
    if (gid < 0 || !GetFDIndex(gid, fdIndex)) return;
    const GFCFFIndex* glyphs = GetCharStrings();
    if (!glyphs) return;
    machine_.Reset();
    isWidthSeen_ = isEnded_ = false;
    component_ = component;
    const int32_t outerDepth = std::exchange(callDepth_, 0);
    Run(*glyphs, gid, fdIndex);
    callDepth_ = outerDepth;
    component_ = Component::None;
}

// Components go by their codes in the Standard encoding, whatever the font's own is.
int32_t GFCFFCharStringProcessor::GetSeacGID(int32_t character) {
    const auto fail = [&](const GFMessage& message) {
        Error(message);
        return -1;
    };
    if (!charset_) return fail(kGFCFFSeacInCIDFont);
    charsetReport_.ReplayInto(*this);
    if (charsetReport_.HasErrors()) return -1;
    if (character < 0 || character >= GFCFFGetPredefinedTableLength(kGFCFFStandardEncoding)) {
        return fail({kGFCFFSeacCodeOutOfBounds, {GString(character)}});
    }
    const int32_t gid = charset_->GetGID(GFCFFGetPredefinedTable(kGFCFFStandardEncoding)[character]);
    return gid >= 0 ? gid : fail({kGFCFFSeacGlyphMissing, {GString(character)}});
}

GFCFFDict* GFCFFCharStringProcessor::GetTopDict() {
    const GFCFFDictIndex& topDicts = font_.GetTopDicts();
    if (topDicts.GetCount() == 1) return &topDicts.GetDict(0);
    Error(&topDicts, kGFCFFNotOneTopDict);
    return nullptr;
}

GFCFFIndex* GFCFFCharStringProcessor::GetCharStrings() {
    const GFCFFDict* top = GetTopDict();
    if (!top) return nullptr;
    GFCFFObject* operand = top->FindOperand(GFCFFKey::kCharStrings);
    if (auto* glyphs = GFCFFCast<GFCFFIndex>(operand)) return glyphs;
    Error(operand ? operand : top, operand ? kGFCFFCorruptIndex : kGFCFFNoCharStrings);
    return nullptr;
}

bool GFCFFCharStringProcessor::FindDicts(int32_t fdIndex, const GFCFFDict* (&dicts)[2]) {
    dicts[0] = nullptr;
    dicts[1] = GetTopDict();
    if (!dicts[1]) return false;
    const GFCFFObject* operand = fdIndex >= 0 ? dicts[1]->FindOperand(GFCFFKey::kFDArray) : nullptr;
    if (!operand) return true;
    const auto* fdArray = GFCFFCast<GFCFFDictIndex>(operand);
    if (!fdArray) return Fail(operand, kGFCFFCorruptDictIndex);
    if (fdIndex >= fdArray->GetCount()) return Fail(fdArray, kGFCFFIndexOutOfBounds);
    dicts[0] = &fdArray->GetDict(fdIndex);
    return true;
}

int32_t GFCFFCharStringProcessor::GetCharStringType(int32_t fdIndex) {
    const GFCFFDict* dicts[2];
    if (!FindDicts(fdIndex, dicts)) return -1;
    for (const GFCFFDict* dict : dicts) {
        const GFCFFObject* operand = dict ? dict->FindOperand(GFCFFKey::kCharstringType) : nullptr;
        if (!operand) continue;
        int32_t type = 0;
        const bool isNumber = GFCFFGetInteger(operand, type);
        if (type == 1 || type == 2) return type;
        Error(operand,
              isNumber ? GFMessage(kGFCFFInvalidCharStringType, {GString(type)}) : kGFCFFCharStringTypeNoNumber);
        return -1;
    }
    return 2;
}

const GFCFFIndex* GFCFFCharStringProcessor::GetLocalSubrs(int32_t fdIndex) {
    const auto fail = [&](const GFCFFObject* object, const GFMessage& message) {
        Error(object, message);
        return nullptr;
    };
    const GFCFFDict* dicts[2];
    if (!FindDicts(fdIndex, dicts)) return nullptr;
    for (const GFCFFDict* dict : dicts) {
        const GFCFFObject* operand = dict ? dict->FindOperand(GFCFFKey::kPrivate) : nullptr;
        if (!operand) continue;
        const auto* values = GFCFFCast<GFCFFDict>(operand);
        if (!values) return fail(operand, kGFCFFCorruptDict);
        const GFCFFObject* subrs = values->FindOperand(GFCFFKey::kSubrs);
        if (const auto* index = GFCFFCast<GFCFFIndex>(subrs)) return index;
        if (subrs) return fail(subrs, kGFCFFCorruptIndex);
    }
    const std::string path = fdIndex < 0 ? "TopDicts/0" : "TopDicts/0/FDArray/" + std::to_string(fdIndex);
    return fail(nullptr, {kGFCFFNoLocalSubrs, {GString(path.c_str())}});
}

bool GFCFFCharStringProcessor::GetFDIndex(int32_t gid, int32_t& fdIndex) {
    if (!fdSelectReport_) {
        GFReportCFF located(&fdSelectReport_.emplace(), &font_);
        ReadFDSelect(located);
    }
    fdSelectReport_->ReplayInto(*this);
    if (fdSelectReport_->HasErrors()) return false;
    fdIndex = kNoFD;
    if (fdSelect_.IsEmpty()) return true;
    if (gid < 0 || gid >= fdSelect_.GetCount()) return Fail(nullptr, {kGFCFFInvalidGID, {GString(gid)}});
    fdIndex = fdSelect_[gid];
    return true;
}

// Format 0 has a byte for each glyph.
void GFCFFCharStringProcessor::ReadFDSelect(GFReportCFF& report) {
    const GFCFFDictIndex& topDicts = font_.GetTopDicts();
    if (topDicts.GetCount() != 1) return report.Error(&topDicts, kGFCFFNotOneTopDict);
    const GFCFFObject* operand = topDicts.GetDict(0).FindOperand(GFCFFKey::kFDSelect);
    if (!operand) return;
    const GFReportCFFScope scope(report, operand, kNoItem);
    const auto* data = GFCFFCast<GFCFFData>(operand);
    if (!data) return report.Error(kGFCFFNotOneTopDict);
    const GFCFFIndex* glyphs = GetCharStrings();
    const int32_t glyphCount = glyphs ? glyphs->GetCount() : 0;

    const GBuffer& bytes = data->GetBuffer();
    if (bytes.IsEmpty()) return report.Error(kGFCFFNoData);
    if (bytes[0] == 3) return ReadFDRanges(bytes, glyphCount, report);
    if (bytes[0] != 0) return report.Error(kGFCFFCorruptData);
    if (bytes.GetLength() <= glyphCount) return report.Error(kGFCFFNotEnoughData);
    for (int32_t gid = 0; gid < glyphCount; ++gid) fdSelect_.Append(bytes[1 + gid]);
}

// Format 3 has the number of its ranges, the first glyph and the FD of each, and the glyph behind the last.
void GFCFFCharStringProcessor::ReadFDRanges(const GBuffer& bytes, int32_t glyphCount, GFReportCFF& report) {
    const auto read16 = [&](int32_t at) { return static_cast<int32_t>(GFCFFReadBigEndian(bytes.GetBytes() + at, 2)); };
    if (bytes.GetLength() < 5 || bytes.GetLength() < 5 + 3 * read16(1)) return report.Error(kGFCFFNotEnoughData);
    fdSelect_.SetCount(glyphCount);
    int32_t assigned = 0;
    for (int32_t at = 3; at < 3 + 3 * read16(1); at += 3) {
        const int32_t end = std::min(read16(at + 3), glyphCount);
        for (int32_t gid = read16(at); gid < end; ++gid, ++assigned) fdSelect_[gid] = bytes[at + 2];
        if (assigned > kGFCFFMaxItems) return report.Error(kGFCFFCorruptData);
    }
}
