#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class GBuffer;

// Runs a calculator function's program: PostScript without names, loops and composite objects.
//
// Integers, reals and booleans stay distinct: 7 2 div is a real, 7 2 idiv an integer, and a boolean counts as 0 or 1
// where a number is wanted. Integers wrap at 32 bits. Arithmetic never fails: a division by 0 gives 0, and what is no
// number is left to the function's range. All other failures throw GOSimpleException 1122000.
//
// The program is compiled into a list of instructions in which conditions are jumps, always forward: a run ends.
class GOCalculator {
  public:
    explicit GOCalculator(const GBuffer& program);

    void Clear() { stack_.clear(); }
    void Push(double value) { Push(Value::Real(value)); }
    double Pop();
    void Run();

  private:
    class Compiler;
    enum Operation : uint8_t;

    struct Value {
        enum Type : uint8_t { kInteger, kReal, kBoolean };

        Type type;
        union {
            int32_t integer;  // of a boolean, 0 or 1
            double real;
        };

        static Value Integer(int64_t value);
        static Value Real(double value);
        static Value Boolean(bool value);
        double AsReal() const { return type == kReal ? real : integer; }
        int32_t AsInteger() const;
    };
    struct Instruction {
        Operation operation;
        Value operand;  // what is pushed, or the index of the instruction to go on with
    };

    // The number of entries that an operation needs.
    void Need(size_t count) const;
    void Push(Value value);
    int32_t PopInteger();

    void Execute(const Instruction& instruction);
    void ExecuteOnStack(Operation operation);
    void Copy();
    void Index();
    void Roll();
    static Value Apply(Operation operation, Value a);
    static Value Apply(Operation operation, Value a, Value b);
    static Value ApplyLogic(Operation operation, Value a, Value b);
    static Value ApplyToIntegers(Operation operation, int64_t a, int64_t b);
    static bool Compare(Operation operation, double a, double b);

    std::vector<Instruction> program_;
    std::vector<Value> stack_;
    size_t next_ = 0;
    int64_t steps_ = 0;
};
