#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace GraphicsTools {

// The operators of calculator functions.
enum class ProcOperator : int32_t {
    Abs = 1,
    Add,
    And,
    Atan,
    Bitshift,
    Ceiling,
    Cos,
    Cvi,
    Cvr,
    Div,
    Exp,
    Floor,
    Idiv,
    Ln,
    Log,
    Mod,
    Mul,
    Neg,
    Not,
    Or,
    Round,
    Sin,
    Sqrt,
    Sub,
    Truncate,
    Xor,
    True,
    False,
    Eq,
    Ge,
    Gt,
    If,
    Ifelse,
    Le,
    Lt,
    Ne,
    Copy,
    Dup,
    Exch,
    Index,
    Pop,
    Roll
};

struct ProcValue {
    enum Kind : uint8_t { Real, Integer, Boolean, Procedure, Operator } kind = Integer;
    int32_t integer = 0;  // also a truth value, the number of a procedure or an operator
    double real = 0;

    static ProcValue OfReal(double value) { return {Real, 0, value}; }
    static ProcValue OfInteger(int32_t value) { return {Integer, value, 0}; }
    static ProcValue OfBoolean(bool value) { return {Boolean, value, 0}; }

    double ToReal() const { return kind == Real ? real : integer; }
    // Halves go away from zero.
    int32_t ToInteger() const;
};

// A calculator's program: lists of literals and operators, read once and run again and again on a stack of its own.
// Failures are thrown as Exception, with PostScript's name for them.
class ProcProgram {
  public:
    explicit ProcProgram(std::string_view text);

    void Run(const double* in, int32_t inputs, double* out, int32_t outputs);

  private:
    using List = std::vector<ProcValue>;
    class Parser;

    void RunProcedure(const List& list);
    void RunOperator(ProcOperator which);
    void RunNumeric(ProcOperator which);
    void RunArithmetic(ProcOperator which);
    void RunLogic(ProcOperator which);
    void RunComparison(ProcOperator which);
    void RunCondition(bool hasElse);
    void RunStack(ProcOperator which);
    void RollStack();

    void Require(size_t count) const;
    void Push(const ProcValue& value);
    ProcValue PopValue();
    ProcValue& Top() { return stack_[depth_ - 1]; }

    static constexpr size_t kStackSize = 100;

    List main_;
    std::vector<List> procedures_;
    std::array<ProcValue, kStackSize> stack_;
    size_t depth_ = 0;
    int32_t nesting_ = 0;  // of running procedures
    int32_t steps_ = 0;
};

}  // namespace GraphicsTools
