#include "model/content/text/GOTextImp.h"

#include <utility>

namespace {

std::unique_ptr<GOTextImp>& GetDefaultImp() {
    static std::unique_ptr<GOTextImp> imp;
    return imp;
}

}  // namespace

void GOTextImp::SetDefault(std::unique_ptr<GOTextImp> imp) {
    GetDefaultImp() = std::move(imp);
}

std::unique_ptr<GOTextImp> GOTextImp::CloneDefault() {
    return GetDefaultImp()->Clone();
}

std::unique_ptr<GOTextImp> GOSimpleTextImp::Clone() const {
    return std::make_unique<GOSimpleTextImp>(*this);
}

void GOSimpleTextImp::AppendRun(const GBuffer& bytes, const GMatrix& matrix) {
    if (runs_.IsEmpty()) matrix_ = matrix;
    runs_.Append(bytes);
    adjustments_.Append(0.0);
}

void GOSimpleTextImp::AppendRunWithAdjustment(const GBuffer& bytes, double adjustment) {
    if (adjustment == 0 && !runs_.IsEmpty()) {
        runs_.GetLast() += bytes;
        return;
    }
    adjustments_.GetLast() = adjustment;
    runs_.Append(bytes);
    adjustments_.Append(0.0);
}

void GOSimpleTextImp::InsertRun(int32_t index, const GBuffer& bytes, double adjustment) {
    runs_.Insert(index, bytes);
    adjustments_.Insert(index, adjustment);
}

void GOSimpleTextImp::RemoveRun(int32_t index) {
    runs_.RemoveAt(index);
    adjustments_.RemoveAt(index);
}

const GBuffer& GOSimpleTextImp::GetRun(int32_t index) const {
    static const GBuffer none;
    return index < runs_.GetCount() ? runs_[index] : none;
}

GBuffer& GOSimpleTextImp::GetRunRef(int32_t index) {
    if (runs_.IsEmpty()) runs_.Reserve(1);
    // One by one, so that the arrays grow by more than is asked for: a TJ may show a hundred thousand strings.
    while (index >= runs_.GetCount()) {
        runs_.Append(GBuffer());
        adjustments_.Append(0.0);
    }
    return runs_[index];
}

double GOSimpleTextImp::GetAdjustment(int32_t index) const {
    return index < adjustments_.GetCount() ? adjustments_[index] : 0;
}

void GOSimpleTextImp::SetAdjustment(int32_t index, double adjustment) {
    if (index < adjustments_.GetCount()) adjustments_[index] = adjustment;
}
