#include "raster/functions/FunctionType4.h"

#include "raster/functions/ProcProgram.h"

namespace GraphicsTools {

FunctionType4::FunctionType4() = default;
FunctionType4::~FunctionType4() = default;

void FunctionType4::SetProgram(std::string_view text) {
    program_ = std::make_unique<ProcProgram>(text);
}

void FunctionType4::Validate() {
    if (!program_) throw Exception("Type 4 function procedure not set up");
    if (domain.size() < 2 * static_cast<size_t>(inputs) || domain.empty()) throw Exception("Type 4 domain not set up");
    if (range.size() < 2 * static_cast<size_t>(outputs) || range.empty()) throw Exception("Type 4 range not set up");
    clamped_.resize(static_cast<size_t>(inputs));
}

void FunctionType4::Evaluate(const double* in, double* out) {
    for (size_t i = 0; i < clamped_.size(); ++i) clamped_[i] = ClampInput(in[i], i);
    program_->Run(clamped_.data(), inputs, out, outputs);
    ClampToRange(out);
}

}  // namespace GraphicsTools
