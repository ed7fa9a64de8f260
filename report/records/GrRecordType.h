#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"

class GADoc;
class GAObject;

// What kind of result a record holds. Its name is the constant "Category".
struct GrRecordType {
    enum Code : int32_t {
        kNone,
        kCustom,
        kFix,
        kCheck,
        kFontInfo,
        kColorInfo,
        kInkInfo,
        kImageInfo,
        kOPIInfo,
        kColourRetouchInfo,
        kGeneralDocInfo,
        kEngineFlavorInfo,
        kPageBoxInfo,
        kOutputIntentInfo,
        kFailure,
        kAnticipatedFailure,
        kSignOff,
        kColorPageRanges,
    };

    // Codes and names that there aren't count as kNone.
    static GBuffer Name(int32_t code);
    static Code FromName(const GBuffer& name);
};

// How much a finding matters. Stored as a name; codes and names that there aren't count as kUnknown.
class GrWarningLevel {
  public:
    enum Code : int32_t { kUnknown, kIgnore, kCaution, kEnforce, kDefault };

    explicit GrWarningLevel(int32_t code) : code_(code >= kUnknown && code <= kDefault ? Code(code) : kUnknown) {}
    explicit GrWarningLevel(const GAObject& stored);
    Code GetCode() const { return code_; }
    GAObject WriteToPDF(const GADoc& target) const;

  private:
    Code code_;
};

// Whether somebody may accept a finding as it is. Stored as a boolean; anything else counts as false.
class GrAllowSignOff {
  public:
    explicit GrAllowSignOff(bool flag) : flag_(flag) {}
    explicit GrAllowSignOff(const GAObject& stored);
    bool GetFlag() const { return flag_; }
    GAObject WriteToPDF(const GADoc& target) const;

  private:
    bool flag_;
};
