#include "colour/management/GCICCBased.h"

void GCICCBased::GetWhitePoint(GArray<double>& out) const {
    out.RemoveAll();
    if (profile_) profile_->GetWhitePoint(out);
}

void GCICCBased::GetBlackPoint(GArray<double>& out) const {
    out.RemoveAll();
    if (profile_) profile_->GetBlackPoint(out);
}

std::unique_ptr<GCICCBased> GCICCBased::Create(const GSharedObject<GCICCProfile>& profile) {
    if (!profile) return nullptr;
    switch (profile->GetColorFamily()) {
        case GCSpaceKind::Gray:
            return std::make_unique<GCICCBasedGray>(profile);
        case GCSpaceKind::RGB:
            return std::make_unique<GCICCBasedRGB>(profile);
        case GCSpaceKind::CMYK:
            return std::make_unique<GCICCBasedCMYK>(profile);
        case GCSpaceKind::Lab:
            return std::make_unique<GCICCBasedLab>(profile);
        default:
            return nullptr;
    }
}
