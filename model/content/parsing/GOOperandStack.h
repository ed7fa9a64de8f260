#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/memory/GBuffer.h"

// An array among the operands, last element first.
struct GOOperandArray {
    struct Element {
        bool isString;
        double number;
        GBuffer string;
    };
    std::vector<Element> elements;
};

// The operands that operators take from the top. What an operator leaves stays there, and a later one may take it.
//
// Numbers and strings lie on stacks of their own; a third one remembers the order in which they came, of which only
// arrays and colours make use. Taking an operand takes one kind off that stack, whatever it says: so it may promise
// more than there is, and everything is checked against the operands themselves. Too few of them throw
// GOSimpleException 1110000.
class GOOperandStack {
  public:
    enum class Kind : uint8_t { None, Number, String, ArrayStart, ArrayEnd };

    void PushNumber(double number) {
        numbers_.push_back(number);
        PushKind(Kind::Number);
    }
    // Names are strings too.
    void PushString(const GBuffer& string) {
        if (string.GetLength() >= kLongString) GWorkBudget::SpendContentObjects(string.GetLength() / kLongString);
        strings_.push_back(string);
        PushKind(Kind::String);
    }
    void PushArrayStart() { PushKind(Kind::ArrayStart); }
    void PushArrayEnd() { PushKind(Kind::ArrayEnd); }

    void Clear() {
        numbers_.clear();
        strings_.clear();
        kinds_.clear();
        left_ = 0;
    }

    Kind GetTopKind() const { return kinds_.empty() ? Kind::None : kinds_.back(); }
    void Require(int32_t numbers, int32_t strings) const {
        if (int64_t(numbers_.size()) < numbers || int64_t(strings_.size()) < strings) ThrowTooFew();
    }

    double PopNumber() {
        Require(1, 0);
        const double number = numbers_.back();
        numbers_.pop_back();
        PopKind();
        return number;
    }
    GBuffer PopString() {
        Require(0, 1);
        GBuffer string = std::move(strings_.back());
        strings_.pop_back();
        PopKind();
        return string;
    }
    // In the order in which they were written.
    template <size_t count>
    std::array<double, count> PopNumbers() {
        Require(count, 0);
        std::array<double, count> numbers;
        for (size_t i = count; i-- > 0;) numbers[i] = PopNumber();
        return numbers;
    }
    // All numbers down to the first operand of another kind, in the order in which they were written. Those that
    // earlier operators left are taken only where there are no others.
    std::vector<double> PopAllNumbers();
    // Called after each operator.
    void EndOperator() { left_ = kinds_.size(); }
    // The array whose end lies on top.
    void PopArray(GOOperandArray& array);

  private:
    static constexpr int32_t kLongString = 128;
    static constexpr size_t kPaidAtOnce = 64;

    [[noreturn]] static void ThrowTooFew();
    // Operators take a handful. A heap of operands that none takes is paid for as it grows.
    void PushKind(Kind kind) {
        kinds_.push_back(kind);
        if (kinds_.size() <= paid_) return;
        paid_ += kPaidAtOnce;
        GWorkBudget::SpendContentObjects(kPaidAtOnce);
    }
    void PopKind() {
        if (!kinds_.empty()) kinds_.pop_back();
    }

    std::vector<double> numbers_;
    std::vector<GBuffer> strings_;
    std::vector<Kind> kinds_;
    size_t paid_ = kPaidAtOnce;
    size_t left_ = 0;  // of the kinds, those below were there before the last operator
};
