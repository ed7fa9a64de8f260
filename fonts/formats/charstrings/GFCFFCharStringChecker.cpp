#include "fonts/formats/charstrings/GFCFFCharStringChecker.h"

namespace {

GString GetName(uint16_t code) {
    GBuffer name;
    GFCFFGetOperatorName(code, name);
    return name.GetCString();
}

}  // namespace

bool GFCFFCharStringChecker::Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex) {
    const bool isGood = GFCFFCharStringProcessor::Run(index, item, fdIndex);
    if (GetNestingLevel() == 0) FinishGlyph();
    return isGood;
}

void GFCFFCharStringChecker2::FinishGlyph() {
    section_ = Section::Begin;
    stems_ = Stems::None;
    stemCount_ = 0;
}

void GFCFFCharStringChecker2::OnWidth(double) {
    if (section_ != Section::Begin) return Warning(kGFCFFWidthNotAtStart);
    section_ = Section::Width;
}

// clang-format off
void GFCFFCharStringChecker2::OnOperator(uint16_t code) {
    using enum GFCFFOp::Code;
    switch (code) {
        case kHStem: case kVStem:
            CheckStems(IsStemImplied() && stems_ != Stems::Plain ? Stems::Masked : Stems::Plain);
            return CheckOrder(code, code == kHStem ? Section::HStem : Section::VStem);
        case kHStemHM: case kVStemHM:
            CheckStems(Stems::Masked);
            return CheckOrder(code, code == kHStemHM ? Section::HStem : Section::VStem);
        case kCntrMask:
            CheckMask();
            return CheckOrder(code, Section::CntrMask);
        case kHintMask:
            CheckMask();
            return CheckOrder(code, section_ >= Section::Move ? Section::Subpath : Section::HintMask);
        case kRMoveTo: case kHMoveTo: case kVMoveTo:
            if (section_ == Section::Move) return Warning(kGFCFFMultipleMoves);
            section_ = Section::Move;
            return;
        case kRLineTo: case kHLineTo: case kVLineTo: case kRRCurveTo: case kRCurveLine: case kRLineCurve:
        case kVVCurveTo: case kHHCurveTo: case kVHCurveTo: case kHVCurveTo:
        case kHFlex: case kFlex: case kHFlex1: case kFlex1:
            return CheckOrder(code, Section::Subpath);
        case kEndChar:
            return FinishGlyph();
        case kClosePath: case kHSBW: case kSBW: case kVStem3: case kHStem3: case kSeac:
        case kCallOtherSubr: case kPop: case kSetCurrentPoint:
            return Warning({kGFCFFType1Operator, {GetName(code)}});
        default:
            return;
    }
}
// clang-format on

void GFCFFCharStringChecker2::CheckStems(Stems kind) {
    stemCount_ += GetOperands().GetCount() / 2;
    if (stems_ == Stems::None) stems_ = kind;
    if (stems_ != kind) Warning(kind == Stems::Plain ? kGFCFFStemAfterStemHM : kGFCFFStemHMAfterStem);
}

void GFCFFCharStringChecker2::CheckMask() {
    if (stems_ != Stems::Masked) Warning(kGFCFFMaskWithoutStemHM);
    if (GetHintMask().GetLength() != (stemCount_ + 7) / 8) Warning(kGFCFFWrongMaskLength);
}

void GFCFFCharStringChecker2::CheckOrder(uint16_t code, Section section) {
    constexpr const char* kNames[] = {"begin", "width", "hstem", "vstem", "cntrmask", "hintmask", "move", "subpath"};
    if (section < section_)
        return Warning({kGFCFFOperatorOutOfOrder, {GetName(code), kNames[static_cast<int32_t>(section_)]}});
    section_ = section;
}
