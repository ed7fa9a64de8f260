#include "colour/spaces/functions/GOCalculator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <string>
#include <string_view>

#include "colour/spaces/GOColorErrors.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBuffer.h"
#include "model/document/errors/GOException.h"

// In groups by what they do with the stack, which Execute tells apart by their order.
enum GOCalculator::Operation : uint8_t {
    kPush,
    kJump,
    kJumpIfFalse,
    // What lies on the stack.
    kPop,
    kDup,
    kCopy,
    kExch,
    kIndex,
    kRoll,
    // One operand.
    kNot,
    kAbs,
    kNeg,
    kCeiling,
    kFloor,
    kRound,
    kTruncate,
    kSqrt,
    kSin,
    kCos,
    kLn,
    kLog,
    kCvi,
    kCvr,
    // Two operands.
    kAnd,
    kOr,
    kXor,
    kEq,
    kNe,
    kGe,
    kGt,
    kLe,
    kLt,
    kAdd,
    kSub,
    kMul,
    kDiv,
    kIdiv,
    kMod,
    kAtan,
    kExp,
    kBitshift,
    // Seen by the compiler alone.
    kIf,
    kIfElse,
    kOpen,
    kClose,
    kEnd,
    kUnknown
};

namespace {

[[noreturn]] void Fail() {
    throw GOSimpleException(kGOInvalidCalculator);
}

}  // namespace

GOCalculator::Value GOCalculator::Value::Integer(int64_t value) {
    return {kInteger, {static_cast<int32_t>(static_cast<uint32_t>(value))}};
}

GOCalculator::Value GOCalculator::Value::Real(double value) {
    Value result{kReal, {0}};
    result.real = value;
    return result;
}

GOCalculator::Value GOCalculator::Value::Boolean(bool value) {
    return {kBoolean, {value}};
}

int32_t GOCalculator::Value::AsInteger() const {
    return type == kReal ? GToInt32(real) : integer;
}

// Words end only at white space and braces: a comment between two digits joins them. Of a number, the part that can be
// read counts.
class GOCalculator::Compiler {
  public:
    Compiler(std::string_view text, std::vector<Instruction>& program) : text_(text), program_(program) {}

    void Compile() {
        if (Next().operation != kOpen) Fail();
        CompileProcedure();
    }

  private:
    void CompileProcedure();
    void CompileConditional();
    size_t AppendJump(Operation operation) {
        program_.push_back({operation, Value::Integer(0)});
        return program_.size() - 1;
    }
    void SetTarget(size_t jump) { program_[jump].operand = Value::Integer(static_cast<int64_t>(program_.size())); }

    Instruction Next();
    static Instruction Interpret(std::string_view word);
    static bool ReadNumber(std::string_view word, Value& value);

    std::string_view text_;
    size_t position_ = 0;
    int32_t depth_ = 0;
    std::vector<Instruction>& program_;
};

void GOCalculator::Compiler::CompileProcedure() {
    const GDepthGuard guard(depth_, kMaxCalculatorNesting);
    if (!guard) Fail();
    for (Instruction next = Next(); next.operation != kClose; next = Next()) {
        if (next.operation == kOpen) {
            CompileConditional();
        } else if (next.operation < kIf) {
            program_.push_back(next);
        } else {
            Fail();
        }
    }
}

void GOCalculator::Compiler::CompileConditional() {
    const size_t toElse = AppendJump(kJumpIfFalse);
    CompileProcedure();
    Operation closing = Next().operation;
    if (closing != kOpen) {
        SetTarget(toElse);
        if (closing != kIf) Fail();
        return;
    }
    const size_t toEnd = AppendJump(kJump);
    SetTarget(toElse);
    CompileProcedure();
    SetTarget(toEnd);
    if (Next().operation != kIfElse) Fail();
}

GOCalculator::Instruction GOCalculator::Compiler::Next() {
    std::string word;
    while (position_ < text_.size()) {
        const char c = text_[position_++];
        if (c == '%') {
            position_ = std::min(text_.find_first_not_of("\r\n", text_.find_first_of("\r\n", position_)), text_.size());
        } else if (c == '\t' || c == '\n' || c == '\r' || c == ' ') {
            if (!word.empty()) return Interpret(word);
        } else if (c != '{' && c != '}') {
            word += c;
        } else if (word.empty()) {
            return {c == '{' ? kOpen : kClose, {}};
        } else {
            --position_;
            return Interpret(word);
        }
    }
    return {kEnd, {}};
}

GOCalculator::Instruction GOCalculator::Compiler::Interpret(std::string_view word) {
    struct Name {
        std::string_view name;
        Operation operation;
    };
    static constexpr Name names[] = {
        {"abs", kAbs},
        {"add", kAdd},
        {"and", kAnd},
        {"atan", kAtan},
        {"bitshift", kBitshift},
        {"ceiling", kCeiling},
        {"copy", kCopy},
        {"cos", kCos},
        {"cvi", kCvi},
        {"cvr", kCvr},
        {"div", kDiv},
        {"dup", kDup},
        {"eq", kEq},
        {"exch", kExch},
        {"exp", kExp},
        {"floor", kFloor},
        {"ge", kGe},
        {"gt", kGt},
        {"idiv", kIdiv},
        {"if", kIf},
        {"ifelse", kIfElse},
        {"index", kIndex},
        {"le", kLe},
        {"ln", kLn},
        {"log", kLog},
        {"lt", kLt},
        {"mod", kMod},
        {"mul", kMul},
        {"ne", kNe},
        {"neg", kNeg},
        {"not", kNot},
        {"or", kOr},
        {"pop", kPop},
        {"roll", kRoll},
        {"round", kRound},
        {"sin", kSin},
        {"sqrt", kSqrt},
        {"sub", kSub},
        {"truncate", kTruncate},
        {"xor", kXor},
    };
    static_assert(std::ranges::is_sorted(names, {}, &Name::name));
    const auto found = std::ranges::lower_bound(names, word, {}, &Name::name);
    if (found != std::end(names) && found->name == word) return {found->operation, {}};
    if (word == "true" || word == "false") return {kPush, Value::Boolean(word == "true")};
    Value value;
    return {ReadNumber(word, value) ? kPush : kUnknown, value};
}

bool GOCalculator::Compiler::ReadNumber(std::string_view word, Value& value) {
    const bool hasPoint = word.find('.') != word.npos;
    if (word.starts_with('+') && !word.starts_with("+-")) word.remove_prefix(1);
    const char* end = word.data() + word.size();
    double real = 0;
    if (hasPoint && std::from_chars(word.data(), end, real).ec != std::errc::invalid_argument) {
        value = Value::Real(real);
        return true;
    }
    int32_t integer = 0;
    const std::errc error = std::from_chars(word.data(), end, integer).ec;
    if (error == std::errc::result_out_of_range) integer = word[0] == '-' ? INT32_MIN : INT32_MAX;
    value = Value::Integer(integer);
    return error != std::errc::invalid_argument;
}

GOCalculator::GOCalculator(const GBuffer& program) {
    Compiler(program.GetView(), program_).Compile();
}

void GOCalculator::Need(size_t count) const {
    if (stack_.size() < count) Fail();
}

void GOCalculator::Push(Value value) {
    if (stack_.size() >= kMaxCalculatorStack) Fail();
    stack_.push_back(value);
}

double GOCalculator::Pop() {
    Need(1);
    const double value = stack_.back().AsReal();
    stack_.pop_back();
    return value;
}

int32_t GOCalculator::PopInteger() {
    Need(1);
    const int32_t value = stack_.back().AsInteger();
    stack_.pop_back();
    return value;
}

void GOCalculator::Run() {
    for (next_ = 0; next_ < program_.size(); ++steps_) Execute(program_[next_++]);
    // An image asks millions of times: what the budget counts as an operation is worth many of these steps.
    constexpr int64_t kStepsPerOperation = 64;
    if (steps_ >= kStepsPerOperation) GWorkBudget::SpendOperations(steps_ / kStepsPerOperation);
    steps_ %= kStepsPerOperation;
}

void GOCalculator::Execute(const Instruction& instruction) {
    const Operation operation = instruction.operation;
    if (operation == kPush) {
        Push(instruction.operand);
    } else if (operation == kJump || (operation == kJumpIfFalse && Pop() == 0)) {
        next_ = static_cast<size_t>(instruction.operand.integer);
    } else if (operation >= kAnd) {
        Need(2);
        const Value b = stack_.back();
        stack_.pop_back();
        stack_.back() = Apply(operation, stack_.back(), b);
    } else if (operation >= kNot) {
        Need(1);
        stack_.back() = Apply(operation, stack_.back());
    } else if (operation != kJumpIfFalse) {
        ExecuteOnStack(operation);
    }
}

void GOCalculator::ExecuteOnStack(Operation operation) {
    switch (operation) {
        case kPop:
            Pop();
            return;
        case kDup:
            Need(1);
            return Push(Value(stack_.back()));
        case kExch:
            Need(2);
            return std::swap(stack_.back(), stack_[stack_.size() - 2]);
        case kCopy:
            return Copy();
        case kIndex:
            return Index();
        default:
            return Roll();
    }
}

void GOCalculator::Copy() {
    Need(2);
    const int32_t count = PopInteger();
    if (count <= 0) return;
    Need(static_cast<size_t>(count));
    if (stack_.size() + static_cast<size_t>(count) > kMaxCalculatorStack) Fail();
    const size_t first = stack_.size() - static_cast<size_t>(count);
    for (size_t i = 0; i < static_cast<size_t>(count); ++i) stack_.push_back(Value(stack_[first + i]));
    steps_ += count;
}

void GOCalculator::Index() {
    const int32_t below = PopInteger();
    if (below < 0) Fail();
    Need(static_cast<size_t>(below) + 1);
    Push(Value(stack_[stack_.size() - 1 - static_cast<size_t>(below)]));
}

void GOCalculator::Roll() {
    Need(2);
    const int32_t by = PopInteger();
    const int32_t count = PopInteger();
    if (count <= 0) return;
    Need(static_cast<size_t>(count));
    const int32_t places = by % count < 0 ? by % count + count : by % count;
    std::rotate(stack_.end() - count, stack_.end() - places, stack_.end());
    steps_ += count;
}

GOCalculator::Value GOCalculator::Apply(Operation operation, Value a) {
    const double x = a.AsReal();
    switch (operation) {
        case kNot:
            if (a.type == Value::kReal) Fail();
            return a.type == Value::kBoolean ? Value::Boolean(!a.integer) : Value::Integer(~a.integer);
        case kAbs:
            return a.type == Value::kInteger ? Value::Integer(std::abs(int64_t{a.integer})) : Value::Real(std::fabs(x));
        case kNeg:
            return a.type == Value::kInteger ? Value::Integer(-int64_t{a.integer}) : Value::Real(-x);
        case kCeiling:
            return Value::Real(std::ceil(x));
        case kFloor:
            return Value::Real(std::floor(x));
        case kRound:
            return a.type == Value::kReal ? Value::Integer(GToInt32(std::floor(x + 0.5))) : a;
        case kTruncate:
            return a.type == Value::kReal ? Value::Integer(GToInt32(x)) : a;
        case kSqrt:
            return Value::Real(std::sqrt(x));
        case kSin:
            return Value::Real(std::sin(x * std::numbers::pi / 180));
        case kCos:
            return Value::Real(std::cos(x * std::numbers::pi / 180));
        case kLn:
            return Value::Real(std::log(x));
        case kLog:
            return Value::Real(std::log10(x));
        case kCvi:
            return Value::Integer(a.AsInteger());
        default:
            return Value::Real(x);
    }
}

GOCalculator::Value GOCalculator::Apply(Operation operation, Value a, Value b) {
    if (operation <= kXor) return ApplyLogic(operation, a, b);
    if (operation <= kLt) return Value::Boolean(Compare(operation, a.AsReal(), b.AsReal()));
    const bool areIntegers = a.type == Value::kInteger && b.type == Value::kInteger;
    const double x = a.AsReal(), y = b.AsReal();
    switch (operation) {
        case kAdd:
            return areIntegers ? Value::Integer(int64_t{a.integer} + b.integer) : Value::Real(x + y);
        case kSub:
            return areIntegers ? Value::Integer(int64_t{a.integer} - b.integer) : Value::Real(x - y);
        case kMul:
            return areIntegers ? Value::Integer(int64_t{a.integer} * b.integer) : Value::Real(x * y);
        case kDiv:
            return Value::Real(y == 0 ? 0 : x / y);
        case kExp:
            return Value::Real(std::pow(x, y));
        case kAtan: {
            const double degrees = std::atan2(x, y) * 180 / std::numbers::pi;
            return Value::Real(degrees < 0 ? degrees + 360 : degrees);
        }
        default:
            return ApplyToIntegers(operation, a.AsInteger(), b.AsInteger());
    }
}

GOCalculator::Value GOCalculator::ApplyLogic(Operation operation, Value a, Value b) {
    if (a.type != b.type || a.type == Value::kReal) Fail();
    const int32_t result = operation == kAnd  ? a.integer & b.integer
                           : operation == kOr ? a.integer | b.integer
                                              : a.integer ^ b.integer;
    return a.type == Value::kBoolean ? Value::Boolean(result) : Value::Integer(result);
}

GOCalculator::Value GOCalculator::ApplyToIntegers(Operation operation, int64_t a, int64_t b) {
    if (operation == kBitshift) return Value::Integer(b >= 0 ? a << (b & 31) : a >> (-b & 31));
    if (b == 0) return Value::Integer(0);
    return Value::Integer(operation == kIdiv ? a / b : a % b);
}

bool GOCalculator::Compare(Operation operation, double a, double b) {
    switch (operation) {
        case kEq:
            return a == b;
        case kNe:
            return a != b;
        case kGe:
            return a >= b;
        case kGt:
            return a > b;
        case kLe:
            return a <= b;
        default:
            return a < b;
    }
}
