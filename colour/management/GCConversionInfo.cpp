#include "colour/management/GCConversionInfo.h"

#include <algorithm>

#include "colour/management/GCConverterFactory.h"
#include "colour/management/GCException.h"

GCObjectInfo::GCObjectInfo(int32_t kind, const GArray<double>& components, const GCColorSpace& space,
                           GCProfileRef profile, int32_t intent)
    : kind_(kind), components_(components), space_(space.Clone()), profile_(std::move(profile)), intent_(intent) {}

GCObjectInfo::GCObjectInfo(const GCObjectInfo& other)
    : GCObjectInfo(other.kind_, other.components_, *other.space_, other.profile_, other.intent_) {
    extra_ = other.extra_;
}

void GCObjectInfo::ClampComponents() {
    const GArray<double>& ranges = GetColorSpace().GetRanges();
    const int32_t channels = ranges.GetCount() / 2;
    for (int32_t i = 0; channels && i < components_.GetCount(); ++i) {
        const int32_t range = 2 * (i % channels);
        components_[i] = std::max(ranges[range], std::min(ranges[range + 1], components_[i]));
    }
}

GCConversionInfo::GCConversionInfo(const GCSourceObjectInfo& source, const GCColorSpace& destination,
                                   GCProfileRef profile, int32_t intent)
    : source_(source), destination_(source.GetKind(), destination, std::move(profile), intent) {}

void GCConversionInfo::SetLinkProfile(GCProfileRef link) {
    link_ = std::move(link);
    source_.SetProfile(nullptr);
    destination_.SetProfile(nullptr);
}

bool GCConversionInfo::ConvertUnmanaged() {
    const GCConverterRef converter = GCGetConverterFactory()->CreateUnmanagedConverter(*this);
    if (Run(converter, source_.GetUndercolorRemoval(), source_.GetBlackGeneration())) return true;
    return !(source_.GetProfile() == destination_.GetProfile());
}

bool GCConversionInfo::ConvertManaged() {
    return Run(GCGetConverterFactory()->CreateConverter(*this), nullptr, nullptr);
}

bool GCConversionInfo::Run(const GCConverterRef& converter, GFunction* undercolorRemoval, GFunction* blackGeneration) {
    if (!converter) throw GCSimpleException(kGCConversionFailed);
    if (!converter->AcceptsTransfer(source_.GetTransferFunctions())) {
        destination_.SetComponents(source_.GetComponents());
        return false;
    }
    source_.ClampComponents();
    GArray<double> result;
    converter->Convert(source_.GetComponents(), source_.GetTransferFunctions(), undercolorRemoval, blackGeneration,
                       result);
    destination_.SetComponents(result);
    return true;
}
