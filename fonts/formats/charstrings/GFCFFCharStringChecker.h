#pragma once

#include "fonts/formats/charstrings/GFCFFCharStringProcessor.h"

// A processor that knows where each glyph ends.
class GFCFFCharStringChecker : public GFCFFCharStringProcessor {
  public:
    using GFCFFCharStringProcessor::GFCFFCharStringProcessor;

    bool Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex) override;

  protected:
    // Also after a glyph that failed.
    virtual void FinishGlyph() = 0;
};

// Warns of what Type 2 doesn't allow: operators of Type 1, operators out of their order, masks that don't go with the
// stems. Errors come only from the processor.
class GFCFFCharStringChecker2 : public GFCFFCharStringChecker {
  public:
    using GFCFFCharStringChecker::GFCFFCharStringChecker;

  protected:
    void OnOperator(uint16_t code) override;
    void OnWidth(double width) override;
    void FinishGlyph() override;

  private:
    // The sections of a glyph in their order. Only the last two repeat.
    enum class Section { Begin, Width, HStem, VStem, CntrMask, HintMask, Move, Subpath };
    enum class Stems { None, Plain, Masked };

    void CheckStems(Stems kind);
    void CheckMask();
    void CheckOrder(uint16_t code, Section section);

    Section section_ = Section::Begin;
    Stems stems_ = Stems::None;
    int32_t stemCount_ = 0;
};
