#include "colour/spaces/functions/GOConvertingFunctions.h"

#include "colour/management/GCConverterFactory.h"
#include "colour/spaces/GOColorErrors.h"

static std::unique_ptr<GCColorSpace> CreateSpace(const GOColorSpaceResource& space) {
    auto created = GOCreateGCColorSpace(&space);
    if (!created) throw GOSimpleException(kGOWrongSpaceArgument);
    return created;
}

static GArray<double> GetRanges(const GOColorSpaceResource& space) {
    GODecodeRanges ranges;
    space.GetDefaultDecode(ranges);
    return GOFlattenRanges(ranges);
}

GOColorConvertorFunction::GOColorConvertorFunction(GOColorSpaceResource& source, GOColorSpaceResource& target,
                                                   const GOConversionSettings& settings)
    : source_(&source),
      domain_(GetRanges(source)),
      range_(GetRanges(target)),
      conversion_(GOPrepareConversion(*CreateSpace(*source.GetProcessSpace()), *CreateSpace(target), settings,
                                      GOConversionSide::Source)) {
    GCConverterFactory& factory = *GCGetConverterFactory();
    converter_ =
        settings.managed ? factory.CreateConverter(conversion_) : factory.CreateUnmanagedConverter(conversion_);
    if (!converter_) throw GOSimpleException(kGOWrongSpaceArgument);
    if (!converter_->AcceptsTransfer(conversion_.GetSource().GetTransferFunctions())) converter_ = nullptr;
}

GOColorConvertorFunction::~GOColorConvertorFunction() = default;

// Components that are no colour of the space count as its initial one.
void GOColorConvertorFunction::Evaluate(const GArray<double>& in, GArray<double>& out) {
    GOColor color(source_.Get(), std::make_unique<GOColorNValue>(in));
    if (!color.GetValue()) color.SetValue(source_->CreateInitialValue());
    const auto base = color.ResolveToBase();
    if (!base || !base->GetValue()) throw GOSimpleException(kGOWrongSpaceArgument);
    GArray<double> components;
    base->GetValue()->GetComponents(components);
    if (!converter_) {
        out = std::move(components);
        return;
    }
    GCSourceObjectInfo& from = conversion_.GetSource();
    from.SetComponents(components);
    from.ClampComponents();
    converter_->Convert(from.GetComponents(), from.GetTransferFunctions(), from.GetUndercolorRemoval(),
                        from.GetBlackGeneration(), out);
}
