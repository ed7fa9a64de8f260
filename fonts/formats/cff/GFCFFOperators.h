#pragma once

#include <cstdint>

class GBuffer;

// Operators of DICTs and charstrings are one byte, or the byte 12 and a second one x, which has the code 0x0C00 + x.
inline constexpr uint8_t kGFCFFEscape = 12;
inline constexpr uint16_t kGFCFFEscaped = 0x0C00;

// The operators of DICTs.
struct GFCFFKey {
    enum Code : uint16_t {
        kVersion = 0,
        kNotice = 1,
        kFullName = 2,
        kFamilyName = 3,
        kWeight = 4,
        kFontBBox = 5,
        kBlueValues = 6,
        kOtherBlues = 7,
        kFamilyBlues = 8,
        kFamilyOtherBlues = 9,
        kStdHW = 10,
        kStdVW = 11,
        kUniqueID = 13,
        kXUID = 14,
        kCharset = 15,
        kEncoding = 16,
        kCharStrings = 17,
        kPrivate = 18,
        kSubrs = 19,
        kDefaultWidthX = 20,
        kNominalWidthX = 21,
        kIsFixedPitch = kGFCFFEscaped + 1,
        kItalicAngle = kGFCFFEscaped + 2,
        kUnderlinePosition = kGFCFFEscaped + 3,
        kUnderlineThickness = kGFCFFEscaped + 4,
        kPaintType = kGFCFFEscaped + 5,
        kCharstringType = kGFCFFEscaped + 6,
        kFontMatrix = kGFCFFEscaped + 7,
        kStrokeWidth = kGFCFFEscaped + 8,
        kBlueScale = kGFCFFEscaped + 9,
        kBlueShift = kGFCFFEscaped + 10,
        kBlueFuzz = kGFCFFEscaped + 11,
        kStemSnapH = kGFCFFEscaped + 12,
        kStemSnapV = kGFCFFEscaped + 13,
        kForceBold = kGFCFFEscaped + 14,
        kLanguageGroup = kGFCFFEscaped + 17,
        kExpansionFactor = kGFCFFEscaped + 18,
        kPostScript = kGFCFFEscaped + 21,
        kROS = kGFCFFEscaped + 30,
        kCIDFontVersion = kGFCFFEscaped + 31,
        kCIDFontType = kGFCFFEscaped + 33,
        kFDArray = kGFCFFEscaped + 36,
        kFDSelect = kGFCFFEscaped + 37,
        kCIDFontName = kGFCFFEscaped + 38,
    };
};

// The operators of charstrings, of Type 1 and Type 2 together.
struct GFCFFOp {
    enum Code : uint16_t {
        kHStem = 1,
        kVStem = 3,
        kVMoveTo = 4,
        kRLineTo = 5,
        kHLineTo = 6,
        kVLineTo = 7,
        kRRCurveTo = 8,
        kClosePath = 9,
        kCallSubr = 10,
        kReturn = 11,
        kHSBW = 13,
        kEndChar = 14,
        kObsolete = 15,
        kHStemHM = 18,
        kHintMask = 19,
        kCntrMask = 20,
        kRMoveTo = 21,
        kHMoveTo = 22,
        kVStemHM = 23,
        kRCurveLine = 24,
        kRLineCurve = 25,
        kVVCurveTo = 26,
        kHHCurveTo = 27,
        kCallGSubr = 29,
        kVHCurveTo = 30,
        kHVCurveTo = 31,
        kDotSection = kGFCFFEscaped + 0,
        kVStem3 = kGFCFFEscaped + 1,
        kHStem3 = kGFCFFEscaped + 2,
        kAnd = kGFCFFEscaped + 3,
        kOr = kGFCFFEscaped + 4,
        kNot = kGFCFFEscaped + 5,
        kSeac = kGFCFFEscaped + 6,
        kSBW = kGFCFFEscaped + 7,
        kAbs = kGFCFFEscaped + 9,
        kAdd = kGFCFFEscaped + 10,
        kSub = kGFCFFEscaped + 11,
        kDiv = kGFCFFEscaped + 12,
        kNeg = kGFCFFEscaped + 14,
        kEq = kGFCFFEscaped + 15,
        kCallOtherSubr = kGFCFFEscaped + 16,
        kPop = kGFCFFEscaped + 17,
        kDrop = kGFCFFEscaped + 18,
        kPut = kGFCFFEscaped + 20,
        kGet = kGFCFFEscaped + 21,
        kIfElse = kGFCFFEscaped + 22,
        kRandom = kGFCFFEscaped + 23,
        kMul = kGFCFFEscaped + 24,
        kSqrt = kGFCFFEscaped + 26,
        kDup = kGFCFFEscaped + 27,
        kExch = kGFCFFEscaped + 28,
        kIndex = kGFCFFEscaped + 29,
        kRoll = kGFCFFEscaped + 30,
        kSetCurrentPoint = kGFCFFEscaped + 33,
        kHFlex = kGFCFFEscaped + 34,
        kFlex = kGFCFFEscaped + 35,
        kHFlex1 = kGFCFFEscaped + 36,
        kFlex1 = kGFCFFEscaped + 37,
    };
};

// The procedures that Type 1 charstrings reach by callothersubr.
struct GFCFFOtherSubr {
    enum Number : int32_t {
        kEndFlex = 0,
        kBeginFlex = 1,
        kFlexPoint = 2,
        kReplaceHints = 3,
        kCounterData = 12,
        kEndCounterData = 13,
        kFirstBlend = 14,
        kLastBlend = 18,
        kFirstArithmetic = 19,
        kLastArithmetic = 30,
    };
};

// Appends the one or two bytes of an operator.
void GFCFFAppendOperator(GBuffer& out, uint16_t code);
// The name of an operator of charstrings; "operator" and the code for one that doesn't exist.
void GFCFFGetOperatorName(uint16_t code, GBuffer& out);
