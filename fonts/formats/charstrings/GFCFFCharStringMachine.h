#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"

// What a glyph's program computes with: its operands, a storage, and the PostScript stack through which Type 1 hands
// values from callothersubr to pop. A value that can be copied.
//
// An operand that can't be computed (a random number, storage that nobody wrote) is no error: it travels as 0 with a
// text that says why, and passes that on to what is computed from it.
//
// The caller has made sure that an operation finds its operands, and that those which count or name are integers.
class GFCFFCharStringMachine {
  public:
    struct Operand {
        double value = 0;
        int32_t text = 0;  // 0: a number; else the machine's text with that number
    };

    // As new, but keeps its memory.
    void Reset();
    // Whether it holds more than any real glyph needs.
    bool IsOverfull() const;

    // The operands, counted from the bottom, or by their depth below the top.
    int32_t GetCount() const { return operands_.GetCount(); }
    double operator[](int32_t i) const { return operands_[i].value; }
    GBuffer GetText(int32_t i) const { return operands_[i].text ? texts_[operands_[i].text - 1] : GBuffer(); }
    double GetTop(int32_t depth = 0) const { return (*this)[GetCount() - 1 - depth]; }
    // One that fits 32 bits.
    bool IsInteger(int32_t depth) const;
    bool AreNumbers() const;

    void Push(double value) { operands_.Append({value}); }
    void PushInvalid(const GBuffer& text) { operands_.Append(MakeInvalid(text)); }
    int32_t PopInteger();
    double TakeBottom();
    void Drop(int32_t count = 1);
    void Clear() { operands_.RemoveAll(); }
    void SwapOperands(GArray<Operand>& others) { operands_.Swap(others); }

    // The operators that need nothing but the machine: arithmetic, logic, storage, the order of operands, pop.
    void Compute(uint16_t code);
    void Put();
    void Get();
    void Index();
    void Roll();

    // Move the top of one stack to the other.
    void PushPostScript();
    void PopPostScript();
    void PushPostScript(double value) { postScript_.Append({value}); }

    int32_t GetStemCount() const { return stemCount_; }
    // Each two operands are one more.
    void CountStems() { stemCount_ += GetCount() / 2; }

  private:
    Operand Pop();
    Operand MakeInvalid(const GBuffer& text);
    void MoveTop(GArray<Operand>& from, GArray<Operand>& to);
    void IfElse();

    GArray<Operand> operands_;
    GArray<Operand> postScript_;
    GHashMap<int32_t, Operand> storage_;
    GArray<GBuffer> texts_;
    int32_t stemCount_ = 0;
};
