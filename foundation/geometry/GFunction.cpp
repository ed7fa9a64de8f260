#include "foundation/geometry/GFunction.h"

void GFunctionPair::Evaluate(const GArray<double>& in, GArray<double>& out) {
    first_.Evaluate(in, between_);
    second_.Evaluate(between_, out);
}

GShadingFunctionAdapter::GShadingFunctionAdapter(const GArray<GFunction*>& functions)
    : functions_(functions),
      domain_(*functions[0]->GetDomain()),
      range_(functions.GetCount() == 1 ? functions[0]->GetRange() : nullptr) {}

void GShadingFunctionAdapter::Evaluate(const GArray<double>& in, GArray<double>& out) {
    out.RemoveAll();
    for (GFunction* function : functions_) {
        function->Evaluate(in, scratch_);
        out.AppendRange(scratch_);
    }
}

int32_t GShadingFunctionAdapter::GetOutputCount() {
    return functions_.GetCount() == 1 ? functions_[0]->GetOutputCount() : functions_.GetCount();
}

bool GShadingFunctionAdapter::CanSetOutputCount(int32_t count) {
    return !functions_.IsEmpty() && functions_.GetLast()->CanSetOutputCount(count - functions_.GetCount() + 1);
}

bool GShadingFunctionAdapter::SetOutputCount(int32_t count) {
    return CanSetOutputCount(count) && functions_.GetLast()->SetOutputCount(count - functions_.GetCount() + 1);
}
