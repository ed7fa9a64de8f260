#include "fonts/formats/cff/GFCFFOperators.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

namespace {

struct NamedOperator {
    uint16_t code;
    const char* name;
};

constexpr NamedOperator kNames[] = {
    {GFCFFOp::kHStem, "hstem"},
    {GFCFFOp::kVStem, "vstem"},
    {GFCFFOp::kVMoveTo, "vmoveto"},
    {GFCFFOp::kRLineTo, "rlineto"},
    {GFCFFOp::kHLineTo, "hlineto"},
    {GFCFFOp::kVLineTo, "vlineto"},
    {GFCFFOp::kRRCurveTo, "rrcurveto"},
    {GFCFFOp::kClosePath, "closepath"},
    {GFCFFOp::kCallSubr, "callsubr"},
    {GFCFFOp::kReturn, "return"},
    {GFCFFOp::kHSBW, "hsbw"},
    {GFCFFOp::kEndChar, "endchar"},
    {GFCFFOp::kHStemHM, "hstemhm"},
    {GFCFFOp::kHintMask, "hintmask"},
    {GFCFFOp::kCntrMask, "cntrmask"},
    {GFCFFOp::kRMoveTo, "rmoveto"},
    {GFCFFOp::kHMoveTo, "hmoveto"},
    {GFCFFOp::kVStemHM, "vstemhm"},
    {GFCFFOp::kRCurveLine, "rcurveline"},
    {GFCFFOp::kRLineCurve, "rlinecurve"},
    {GFCFFOp::kVVCurveTo, "vvcurveto"},
    {GFCFFOp::kHHCurveTo, "hhcurveto"},
    {GFCFFOp::kCallGSubr, "callgsubr"},
    {GFCFFOp::kVHCurveTo, "vhcurveto"},
    {GFCFFOp::kHVCurveTo, "hvcurveto"},
    {GFCFFOp::kDotSection, "dotsection"},
    {GFCFFOp::kVStem3, "vstem3"},
    {GFCFFOp::kHStem3, "hstem3"},
    {GFCFFOp::kAnd, "and"},
    {GFCFFOp::kOr, "or"},
    {GFCFFOp::kNot, "not"},
    {GFCFFOp::kSeac, "seac"},
    {GFCFFOp::kSBW, "sbw"},
    {GFCFFOp::kAbs, "abs"},
    {GFCFFOp::kAdd, "add"},
    {GFCFFOp::kSub, "sub"},
    {GFCFFOp::kDiv, "div"},
    {GFCFFOp::kNeg, "neg"},
    {GFCFFOp::kEq, "eq"},
    {GFCFFOp::kCallOtherSubr, "callothersubr"},
    {GFCFFOp::kPop, "pop"},
    {GFCFFOp::kDrop, "drop"},
    {GFCFFOp::kPut, "put"},
    {GFCFFOp::kGet, "get"},
    {GFCFFOp::kIfElse, "ifelse"},
    {GFCFFOp::kRandom, "random"},
    {GFCFFOp::kMul, "mul"},
    {GFCFFOp::kSqrt, "sqrt"},
    {GFCFFOp::kDup, "dup"},
    {GFCFFOp::kExch, "exch"},
    {GFCFFOp::kIndex, "index"},
    {GFCFFOp::kRoll, "roll"},
    {GFCFFOp::kSetCurrentPoint, "setcurrentpoint"},
    {GFCFFOp::kHFlex, "hflex"},
    {GFCFFOp::kFlex, "flex"},
    {GFCFFOp::kHFlex1, "hflex1"},
    {GFCFFOp::kFlex1, "flex1"},
};

}  // namespace

void GFCFFAppendOperator(GBuffer& out, uint16_t code) {
    if (code > UINT8_MAX) out.AppendByte(kGFCFFEscape);
    out.AppendByte(static_cast<uint8_t>(code));
}

void GFCFFGetOperatorName(uint16_t code, GBuffer& out) {
    const NamedOperator* found = std::ranges::find(kNames, code, &NamedOperator::code);
    out = found != std::end(kNames) ? GBuffer(found->name) : "operator" + GBuffer(int32_t{code});
}
