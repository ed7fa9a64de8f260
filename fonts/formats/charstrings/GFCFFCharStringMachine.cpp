#include "fonts/formats/charstrings/GFCFFCharStringMachine.h"

#include <algorithm>
#include <cmath>

#include "fonts/formats/cff/GFCFFOperators.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GGeometry.h"

namespace {

bool IsTrue(double value) {
    return !GIsClose(value, 0);
}

double ComputeUnary(uint16_t code, double a) {
    switch (code) {
        case GFCFFOp::kNot:
            return !IsTrue(a);
        case GFCFFOp::kAbs:
            return std::fabs(a);
        case GFCFFOp::kNeg:
            return -a;
        default:
            return std::sqrt(a);
    }
}

double ComputeBinary(uint16_t code, double a, double b) {
    switch (code) {
        case GFCFFOp::kAnd:
            return IsTrue(a) && IsTrue(b);
        case GFCFFOp::kOr:
            return IsTrue(a) || IsTrue(b);
        case GFCFFOp::kEq:
            return GIsClose(a, b);
        case GFCFFOp::kAdd:
            return a + b;
        case GFCFFOp::kSub:
            return a - b;
        case GFCFFOp::kMul:
            return a * b;
        default:
            return a / b;
    }
}

}  // namespace

void GFCFFCharStringMachine::Reset() {
    operands_.RemoveAll();
    postScript_.RemoveAll();
    if (!storage_.IsEmpty()) storage_.RemoveAll();
    texts_.RemoveAll();
    stemCount_ = 0;
}

bool GFCFFCharStringMachine::IsOverfull() const {
    return GetCount() > kMaxCharStringOperands || postScript_.GetCount() > kMaxCharStringPostScriptOperands ||
           storage_.GetCount() > kMaxCharStringStorage;
}

bool GFCFFCharStringMachine::IsInteger(int32_t depth) const {
    const Operand& operand = operands_[GetCount() - 1 - depth];
    return !operand.text && operand.value == GToInt32(operand.value);
}

bool GFCFFCharStringMachine::AreNumbers() const {
    return texts_.IsEmpty() ||
           std::ranges::none_of(operands_, [](const Operand& operand) { return operand.text != 0; });
}

GFCFFCharStringMachine::Operand GFCFFCharStringMachine::MakeInvalid(const GBuffer& text) {
    texts_.Append(text.IsEmpty() ? GBuffer::Borrow("operand is not a number") : text);
    return {0, texts_.GetCount()};
}

GFCFFCharStringMachine::Operand GFCFFCharStringMachine::Pop() {
    const Operand top = operands_.GetLast();
    operands_.RemoveLast();
    return top;
}

int32_t GFCFFCharStringMachine::PopInteger() {
    return GToInt32(Pop().value);
}

double GFCFFCharStringMachine::TakeBottom() {
    const double bottom = (*this)[0];
    operands_.RemoveAt(0);
    return bottom;
}

void GFCFFCharStringMachine::Drop(int32_t count) {
    while (count-- > 0) operands_.RemoveLast();
}

void GFCFFCharStringMachine::Compute(uint16_t code) {
    switch (code) {
        case GFCFFOp::kDrop:
            return Drop();
        case GFCFFOp::kDup:
            return operands_.Append(operands_.GetLast());
        case GFCFFOp::kExch:
            return std::swap(operands_.GetLast(), operands_[GetCount() - 2]);
        case GFCFFOp::kIndex:
            return Index();
        case GFCFFOp::kRoll:
            return Roll();
        case GFCFFOp::kPut:
            return Put();
        case GFCFFOp::kGet:
            return Get();
        case GFCFFOp::kPop:
            return PopPostScript();
        case GFCFFOp::kIfElse:
            return IfElse();
        case GFCFFOp::kRandom:
            return PushInvalid(GBuffer::Borrow("random operator not supported"));
        case GFCFFOp::kNot:
        case GFCFFOp::kAbs:
        case GFCFFOp::kNeg:
        case GFCFFOp::kSqrt: {
            const Operand a = Pop();
            return operands_.Append(a.text ? a : Operand{ComputeUnary(code, a.value)});
        }
        default: {
            const Operand b = Pop();
            const Operand a = Pop();
            return operands_.Append(b.text ? b : a.text ? a : Operand{ComputeBinary(code, a.value, b.value)});
        }
    }
}

void GFCFFCharStringMachine::IfElse() {
    const Operand right = Pop();
    const Operand left = Pop();
    const Operand otherwise = Pop();
    const Operand then = Pop();
    operands_.Append(right.text ? right : left.text ? left : left.value <= right.value ? then : otherwise);
}

void GFCFFCharStringMachine::Put() {
    const int32_t place = PopInteger();
    storage_.Put(place, Pop());
}

void GFCFFCharStringMachine::Get() {
    const int32_t place = PopInteger();
    if (const Operand* stored = storage_.Find(place)) return operands_.Append(*stored);
    PushInvalid("storage " + GBuffer(place) + " not initialized");
}

void GFCFFCharStringMachine::Index() {
    const int32_t depth = std::max(PopInteger(), 0);
    operands_.Append(operands_[GetCount() - 1 - depth]);
}

void GFCFFCharStringMachine::Roll() {
    const int32_t steps = PopInteger();
    const int32_t count = PopInteger();
    if (count < 2) return;
    std::rotate(operands_.end() - count, operands_.end() - (steps % count + count) % count, operands_.end());
}

void GFCFFCharStringMachine::MoveTop(GArray<Operand>& from, GArray<Operand>& to) {
    to.Append(from.IsEmpty() ? MakeInvalid(GBuffer::Borrow("missing operands on T1 stack")) : from.GetLast());
    from.RemoveLast();
}

void GFCFFCharStringMachine::PushPostScript() {
    MoveTop(operands_, postScript_);
}

void GFCFFCharStringMachine::PopPostScript() {
    MoveTop(postScript_, operands_);
}
