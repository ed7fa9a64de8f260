#include "raster/functions/ProcProgram.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <string>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/text/GHexText.h"
#include "raster/functions/Function.h"

namespace GraphicsTools {

namespace {

enum class ProcError { StackUnderflow, StackOverflow, RangeCheck, TypeCheck, Syntax };

[[noreturn]] void Fail(ProcError error) {
    switch (error) {
        case ProcError::StackUnderflow:
            throw Exception("Error in type 4 function evaluation: stack underflow");
        case ProcError::StackOverflow:
            throw Exception("Error in type 4 function evaluation: stack overflow");
        case ProcError::RangeCheck:
            throw Exception("Error in type 4 function evaluation: rangecheck error");
        case ProcError::TypeCheck:
            throw Exception("Error in type 4 function evaluation: typecheck error");
        case ProcError::Syntax:
            throw Exception("Error in type 4 function evaluation: syntax error");
    }
    throw Exception("Error in type 4 function evaluation: unknown error");
}

// In the order of their codes, which begin at 1.
constexpr std::string_view kNames[] = {
    "abs",   "add",  "and",      "atan", "bitshift", "ceiling", "cos",   "cvi", "cvr", "div",   "exp",
    "floor", "idiv", "ln",       "log",  "mod",      "mul",     "neg",   "not", "or",  "round", "sin",
    "sqrt",  "sub",  "truncate", "xor",  "true",     "false",   "eq",    "ge",  "gt",  "if",    "ifelse",
    "le",    "lt",   "ne",       "copy", "dup",      "exch",    "index", "pop", "roll"};

constexpr bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r') || c == '\0';
}
constexpr bool IsLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

constexpr double kDegree = std::numbers::pi / 180;

double RoundAwayFromZero(double x) {
    return x > 0 ? std::trunc(x + 0.5) : std::trunc(x - 0.5);
}

int32_t Wrap(int64_t value) {
    return static_cast<int32_t>(static_cast<uint32_t>(value));
}

int32_t Shift(int32_t value, int32_t count) {
    if (count >= 0) return count > 31 ? 0 : Wrap(int64_t{value} << count);
    return value >> (count < -31 ? 31 : -count);
}

}  // namespace

int32_t ProcValue::ToInteger() const {
    return kind == Real ? GToInt32(RoundAwayFromZero(real)) : integer;
}

class ProcProgram::Parser {
  public:
    Parser(std::string_view text, std::vector<List>& procedures) : text_(text), procedures_(procedures) {}

    List Parse(bool inBraces) {
        GDepthGuard guard(nesting_, kMaxCalculatorNesting);
        if (!guard) Fail(ProcError::Syntax);
        List list;
        while (SkipSpace()) {
            const char c = text_[at_];
            if (c == '}') {
                ++at_;
                return list;
            }
            if (c == '{') {
                ++at_;
                procedures_.push_back(Parse(true));
                list.push_back({ProcValue::Procedure, static_cast<int32_t>(procedures_.size()) - 1, 0});
            } else if (GIsDigit(c) || c == '-' || c == '+' || c == '.') {
                list.push_back(ParseNumber());
            } else {
                list.push_back(ParseName());
            }
        }
        if (inBraces) Fail(ProcError::Syntax);
        return list;
    }

  private:
    bool SkipSpace() {
        for (; at_ < text_.size(); ++at_) {
            if (text_[at_] == '%') {
                at_ = std::min(text_.find_first_of("\r\n", at_), text_.size() - 1);
            } else if (!IsSpace(text_[at_])) {
                return true;
            }
        }
        return false;
    }

    ProcValue ParseNumber() {
        const bool negative = text_[at_] == '-';
        if (negative || text_[at_] == '+') ++at_;
        const size_t first = at_;
        bool isReal = false;
        for (; at_ < text_.size() && (GIsDigit(text_[at_]) || text_[at_] == '.'); ++at_) {
            if (text_[at_] != '.') continue;
            if (isReal) Fail(ProcError::Syntax);
            isReal = true;
        }
        double value = 0;
        std::from_chars(text_.data() + first, text_.data() + at_, value, std::chars_format::fixed);
        if (negative) value = -value;
        // Integers that don't fit are reals, as in PostScript.
        const bool fits = value >= INT32_MIN && value <= INT32_MAX;
        return isReal || !fits ? ProcValue::OfReal(value) : ProcValue::OfInteger(static_cast<int32_t>(value));
    }

    ProcValue ParseName() {
        const size_t first = at_;
        while (at_ < text_.size() && IsLetter(text_[at_])) ++at_;
        const auto known = std::find(std::begin(kNames), std::end(kNames), text_.substr(first, at_ - first));
        if (known == std::end(kNames)) Fail(ProcError::Syntax);
        return {ProcValue::Operator, static_cast<int32_t>(known - std::begin(kNames)) + 1, 0};
    }

    std::string_view text_;
    std::vector<List>& procedures_;
    size_t at_ = 0;
    int32_t nesting_ = 0;
};

ProcProgram::ProcProgram(std::string_view text) {
    main_ = Parser(text, procedures_).Parse(false);
    // As a rule the whole program stands in braces.
    if (main_.size() == 1 && main_[0].kind == ProcValue::Procedure) {
        main_.swap(procedures_[static_cast<size_t>(main_[0].integer)]);
    }
}

void ProcProgram::Run(const double* in, int32_t inputs, double* out, int32_t outputs) {
    depth_ = 0;
    steps_ = 0;
    for (int32_t i = 0; i < inputs; ++i) Push(ProcValue::OfReal(in[i]));
    RunProcedure(main_);
    if (depth_ != static_cast<size_t>(outputs)) throw Exception("Wrong number of outputs in Type 4 function");
    for (size_t i = 0; i < depth_; ++i) out[i] = stack_[i].ToReal();
}

// A procedure can get itself from the stack and run again. An honest program runs no token twice, so it ends before it
// has made as many steps as it may have characters.
void ProcProgram::RunProcedure(const List& list) {
    GDepthGuard guard(nesting_, kMaxCalculatorNesting);
    if (!guard || (steps_ += static_cast<int32_t>(list.size())) > kMaxCalculatorText) Fail(ProcError::StackOverflow);
    GWorkBudget::SpendOperations(static_cast<int64_t>(list.size()) / 4);
    for (const ProcValue& token : list) {
        if (token.kind == ProcValue::Operator) {
            RunOperator(static_cast<ProcOperator>(token.integer));
        } else {
            Push(token);
        }
    }
}

void ProcProgram::Require(size_t count) const {
    if (depth_ < count) Fail(ProcError::StackUnderflow);
}

void ProcProgram::Push(const ProcValue& value) {
    if (depth_ == kStackSize) Fail(ProcError::StackOverflow);
    stack_[depth_++] = value;
}

ProcValue ProcProgram::PopValue() {
    Require(1);
    return stack_[--depth_];
}

void ProcProgram::RunOperator(ProcOperator which) {
    using enum ProcOperator;
    switch (which) {
        case Abs:
        case Neg:
        case Ceiling:
        case Floor:
        case Round:
        case Truncate:
        case Cvi:
        case Cvr:
        case Sqrt:
        case Sin:
        case Cos:
        case Ln:
        case Log:
            return RunNumeric(which);
        case Add:
        case Sub:
        case Mul:
        case Div:
        case Idiv:
        case Mod:
        case Exp:
        case Atan:
            return RunArithmetic(which);
        case And:
        case Or:
        case Xor:
        case Not:
        case Bitshift:
            return RunLogic(which);
        case Eq:
        case Ne:
        case Ge:
        case Gt:
        case Le:
        case Lt:
            return RunComparison(which);
        case True:
            return Push(ProcValue::OfBoolean(true));
        case False:
            return Push(ProcValue::OfBoolean(false));
        case If:
            return RunCondition(false);
        case Ifelse:
            return RunCondition(true);
        case Copy:
        case Dup:
        case Exch:
        case Index:
        case Pop:
        case Roll:
            return RunStack(which);
    }
}

void ProcProgram::RunNumeric(ProcOperator which) {
    using enum ProcOperator;
    Require(1);
    ProcValue& a = Top();
    const bool isReal = a.kind == ProcValue::Real;
    const double x = a.ToReal();
    const auto refuseBoolean = [&] {
        if (a.kind == ProcValue::Boolean) Fail(ProcError::TypeCheck);
    };
    switch (which) {
        case Abs:
            if (isReal) a.real = std::abs(x);
            if (a.kind == ProcValue::Integer) a.integer = Wrap(std::abs(int64_t{a.integer}));
            break;
        case Neg:
            refuseBoolean();
            a = isReal ? ProcValue::OfReal(-x) : ProcValue::OfInteger(Wrap(-int64_t{a.integer}));
            break;
        case Floor:
            refuseBoolean();
            if (isReal) a.real = std::floor(x);
            break;
        case Cvi:
            refuseBoolean();
            if (isReal) a = ProcValue::OfInteger(GToInt32(std::trunc(x)));
            break;
        case Cvr:
            refuseBoolean();
            if (a.kind == ProcValue::Integer) a = ProcValue::OfReal(x);
            break;
        case Truncate:
            if (isReal) a.real = std::trunc(x);
            break;
        case Ceiling:
            a = ProcValue::OfReal(std::ceil(x));
            break;
        case Round:
            a = ProcValue::OfReal(RoundAwayFromZero(x));
            break;
        case Sqrt:
            if (x < 0) Fail(ProcError::RangeCheck);
            a = ProcValue::OfReal(std::sqrt(x));
            break;
        case Sin:
            a = ProcValue::OfReal(std::sin(x * kDegree));
            break;
        case Cos:
            a = ProcValue::OfReal(std::cos(x * kDegree));
            break;
        case Ln:
            a = ProcValue::OfReal(std::log(x));
            break;
        default:
            a = ProcValue::OfReal(std::log10(x));
            break;
    }
}

void ProcProgram::RunArithmetic(ProcOperator which) {
    using enum ProcOperator;
    Require(2);
    const ProcValue b = PopValue();
    ProcValue& a = Top();
    const double x = a.ToReal(), y = b.ToReal();
    const bool integers = a.kind == ProcValue::Integer && b.kind == ProcValue::Integer;
    const bool anyReal = a.kind == ProcValue::Real || b.kind == ProcValue::Real;
    const int64_t i = a.ToInteger(), j = b.ToInteger();
    switch (which) {
        case Add:
            a = integers ? ProcValue::OfInteger(Wrap(i + j)) : ProcValue::OfReal(x + y);
            break;
        case Sub:
            a = integers ? ProcValue::OfInteger(Wrap(i - j)) : ProcValue::OfReal(x - y);
            break;
        case Mul:
            a = anyReal ? ProcValue::OfReal(x * y) : ProcValue::OfInteger(Wrap(i * j));
            break;
        case Div:
            if (y == 0) Fail(ProcError::RangeCheck);
            a = ProcValue::OfReal(x / y);
            break;
        case Idiv:
            if (j == 0) Fail(ProcError::RangeCheck);
            a = ProcValue::OfInteger(Wrap(i / j));
            break;
        case Mod:
            if (!integers) Fail(ProcError::TypeCheck);
            if (j == 0) Fail(ProcError::RangeCheck);
            a = ProcValue::OfInteger(Wrap(i % j));
            break;
        case Exp:
            a = ProcValue::OfReal(std::pow(x, y));
            break;
        default: {
            if (x == 0 && y == 0) Fail(ProcError::RangeCheck);
            const double angle = std::atan2(x, y) / kDegree;
            a = ProcValue::OfReal(angle < 0 ? angle + 360 : angle);
            break;
        }
    }
}

void ProcProgram::RunLogic(ProcOperator which) {
    using enum ProcOperator;
    if (which == Not) {
        Require(1);
        ProcValue& a = Top();
        if (a.kind == ProcValue::Real) Fail(ProcError::TypeCheck);
        a = a.kind == ProcValue::Boolean ? ProcValue::OfBoolean(!a.integer) : ProcValue::OfInteger(~a.integer);
        return;
    }
    Require(2);
    const ProcValue b = PopValue();
    ProcValue& a = Top();
    if (which == Bitshift) {
        if (a.kind != ProcValue::Integer || b.kind != ProcValue::Integer) Fail(ProcError::TypeCheck);
        a.integer = Shift(a.integer, b.integer);
        return;
    }
    if (which != And && a.kind != b.kind) Fail(ProcError::TypeCheck);
    const bool booleans = a.kind == ProcValue::Boolean && b.kind == ProcValue::Boolean;
    const int32_t i = a.ToInteger(), j = b.ToInteger();
    const int32_t result = which == And ? i & j : which == Or ? i | j : i ^ j;
    a = booleans ? ProcValue::OfBoolean(result) : ProcValue::OfInteger(result);
}

void ProcProgram::RunComparison(ProcOperator which) {
    using enum ProcOperator;
    Require(2);
    const double y = PopValue().ToReal(), x = Top().ToReal();
    const bool result = which == Eq   ? x == y
                        : which == Ne ? x != y
                        : which == Ge ? x >= y
                        : which == Gt ? x > y
                        : which == Le ? x <= y
                                      : x < y;
    Top() = ProcValue::OfBoolean(result);
}

void ProcProgram::RunCondition(bool hasElse) {
    Require(hasElse ? 3 : 2);
    const ProcValue otherwise = hasElse ? PopValue() : ProcValue{ProcValue::Procedure, -1, 0};
    const ProcValue then = PopValue(), condition = PopValue();
    if (condition.kind != ProcValue::Boolean || then.kind != ProcValue::Procedure ||
        otherwise.kind != ProcValue::Procedure) {
        Fail(ProcError::TypeCheck);
    }
    const int32_t chosen = condition.integer ? then.integer : otherwise.integer;
    if (chosen >= 0) RunProcedure(procedures_[static_cast<size_t>(chosen)]);
}

void ProcProgram::RunStack(ProcOperator which) {
    using enum ProcOperator;
    Require(which == Exch || which == Roll ? 2 : 1);
    if (which == Pop) return void(--depth_);
    if (which == Exch) return std::swap(stack_[depth_ - 1], stack_[depth_ - 2]);
    if (which == Dup) return Push(ProcValue(Top()));
    if (which == Roll) return RollStack();

    if (which == Index && depth_ == kStackSize) Fail(ProcError::StackOverflow);
    const int32_t k = Top().ToInteger();
    if (k < 0) Fail(ProcError::RangeCheck);
    const size_t count = static_cast<size_t>(k), below = depth_ - 1;
    if (which == Index) {
        if (count >= below) Fail(ProcError::StackUnderflow);
        Top() = stack_[below - 1 - count];
        return;
    }
    if (count > below) Fail(ProcError::StackUnderflow);
    if (below + count >= kStackSize) Fail(ProcError::StackOverflow);
    std::copy_n(stack_.begin() + static_cast<ptrdiff_t>(below - count), count,
                stack_.begin() + static_cast<ptrdiff_t>(below));
    depth_ = below + count;
}

void ProcProgram::RollStack() {
    const int32_t j = PopValue().ToInteger(), k = PopValue().ToInteger();
    if (k < 0) Fail(ProcError::RangeCheck);
    Require(static_cast<size_t>(k));
    if (k == 0) return;
    const auto end = stack_.begin() + static_cast<ptrdiff_t>(depth_);
    std::rotate(end - k, end - (j % k + k) % k, end);
}

}  // namespace GraphicsTools
