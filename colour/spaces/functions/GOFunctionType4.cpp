#include "colour/spaces/functions/GOFunctionType4.h"

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/functions/GOCalculator.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/values/GAStream.h"

GOFunctionType4::GOFunctionType4(const GAObject& stream) : GOFunction(stream) {
    if (stream.GetType() != GAType::Stream) throw GOSimpleException(kGOInvalidCalculator);
}

GOFunctionType4::~GOFunctionType4() = default;

void GOFunctionType4::Compile() {
    const std::unique_ptr<GInStream> data = GetPDFObject().ToStream().GetStream(true);
    GBuffer text, block;
    while (data && data->Read(block, 4096) > 0) {
        text += block;
        if (text.GetLength() > kMaxCalculatorText) throw GOSimpleException(kGOInvalidCalculator);
    }
    calculator_ = std::make_unique<GOCalculator>(text);
}

void GOFunctionType4::Evaluate(const GArray<double>& in, GArray<double>& out) {
    const GArray<double>& domain = *GetDomain();
    const GArray<double>* range = GetRange();
    if (!range) throw GAExWrongObjectType();
    if (!compiled_) {
        compiled_ = true;
        Compile();
    }
    if (!calculator_ || 2 * int64_t{in.GetCount()} != domain.GetCount()) throw GOSimpleException(kGOInvalidCalculator);

    calculator_->Clear();
    for (int32_t i = 0; i < in.GetCount(); ++i) {
        calculator_->Push(GClamp(in[i], domain[2 * i], domain[2 * i + 1]));
    }
    calculator_->Run();
    out.SetCount(range->GetCount() / 2);
    for (int32_t i = out.GetCount() - 1; i >= 0; --i) out[i] = calculator_->Pop();
    GOClampToPairs(out, range);
}
