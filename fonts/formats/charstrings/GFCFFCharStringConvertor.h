#pragma once

#include <optional>

#include "fonts/formats/charstrings/GFCFFCharStringProcessor.h"
#include "foundation/geometry/GMatrix.h"

// Restates a Type 1 glyph in the operators and coordinates of Type 2, and leaves it to a derived class to write them.
//
// Type 1 can set its current point without drawing: to the sidebearing, to where an accent begins, to the end of a
// flex. Type 2 can only step from where it is. So the convertor follows the current point, keeps how far the output
// lags behind it, and adds that to the next step. It also begins every path with a move, which Type 1 may leave out.
class GFCFFCharStringConvertor : public GFCFFCharStringProcessor {
  public:
    using GFCFFCharStringProcessor::GFCFFCharStringProcessor;

    bool Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex) override;

  protected:
    // With its operands, all of them numbers, on the stack. Beside moves, paths and dotsection come the stems as Type 1
    // has them and the callothersubr of flexes, hints and counters; an accent begins with hint replacement.
    virtual void EmitOperator(uint16_t code) = 0;
    void OnOperator(uint16_t code) override;

    // From the first hsbw or sbw of the glyph.
    const std::optional<GPoint>& GetWidth() const { return width_; }
    // Both in the coordinates of the whole glyph, also within its accent.
    GPoint GetCurrentPoint() const { return current_; }
    GPoint GetSideBearing() const { return sideBearing_; }

  private:
    bool CheckNumbers();
    void SetCurrentPoint(GPoint point);
    void Begin(GPoint sideBearing, GPoint width);
    void PlaceAccent(double accentSideBearing);
    void OnOtherSubr();
    void OpenPath();
    bool TrackCurrentPoint(uint16_t code);

    // These emit the operator on the stack with an offset added to its first step.
    void EmitStep(uint16_t code);
    void EmitMove(GPoint step);
    void EmitLines(uint16_t code, GArray<double>& values, GPoint offset);
    void EmitParallelCurves(uint16_t code, GArray<double>& values, GPoint offset);
    void SplitCurves(uint16_t code, GArray<double>& values, GPoint offset);
    GArray<double> GetSteps(uint16_t code, GPoint offset);
    // With other operands than those on the stack.
    void Emit(uint16_t code, std::span<const double> values);
    void Emit(uint16_t code, std::initializer_list<double> values) { Emit(code, std::span(values)); }

    std::optional<GPoint> width_;
    GPoint current_;
    GPoint pending_;  // from where the output is to the current point
    GPoint sideBearing_;
    GPoint accentOrigin_;
    bool isPathOpen_ = false;
    GArray<GFCFFCharStringMachine::Operand> spareOperands_;
};
