#include "colour/management/engines/GBCMConverterFactory.h"

#include "colour/management/GCCIEConverters.h"
#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCException.h"
#include "colour/management/GCICCBased.h"
#include "colour/management/GCReferenceSpaces.h"
#include "colour/management/engines/BCMEngineManager.h"
#include "colour/management/engines/GBCMColorWorld.h"

namespace {

using Kind = GCSpaceKind;

template <class Space>
const Space& As(const GCColorSpace& space) {
    return static_cast<const Space&>(space);
}

const GCGrayConverter grayTransfer;
const GCRGBConverter rgbTransfer;
const GCCMYKConverter cmykTransfer;

// How transfer functions apply to colours of a space; null for spaces that have none.
const GCTransferApplier* TransferOf(Kind kind) {
    switch (kind) {
        case Kind::Gray:
        case Kind::ICCBasedGray:
        case Kind::CalGray:
            return &grayTransfer;
        case Kind::RGB:
        case Kind::ICCBasedRGB:
        case Kind::CalRGB:
            return &rgbTransfer;
        case Kind::CMYK:
        case Kind::ICCBasedCMYK:
            return &cmykTransfer;
        default:
            return nullptr;
    }
}

bool IsGray(Kind kind) {
    return kind == Kind::Gray || kind == Kind::ICCBasedGray;
}

// The spaces that the engine doesn't know; it gives and takes XYZ in their place.
bool IsCalibrated(Kind kind) {
    return kind == Kind::CalGray || kind == Kind::CalRGB || kind == Kind::Lab;
}

bool IsConvertible(Kind kind) {
    return kind != Kind::None && kind != Kind::Device && kind != Kind::Calibrated && kind != Kind::ICCBased;
}

// Transfer functions and formulas around an engine's transform.
class GBCMConverter : public GCConverter {
  public:
    GBCMConverter(const GCTransferApplier* applier, GCConverterRef before, GBCMColorWorldRef world,
                  GCConverterRef after)
        : applier_(applier), before_(std::move(before)), world_(std::move(world)), after_(std::move(after)) {}

    void Convert(const GArray<double>& input, const Functions& transfer, GFunction*, GFunction*,
                 GArray<double>& output) override {
        const GArray<double>* current = &input;
        if (applier_ && !transfer.IsEmpty()) {
            applier_->ApplyTransfer(*current, transferred_, transfer);
            current = &transferred_;
        }
        if (before_) {
            before_->Convert(*current, {}, nullptr, nullptr, prepared_);
            current = &prepared_;
        }
        if (!after_) return world_->Convert(*current, output);
        world_->Convert(*current, connected_);
        after_->Convert(connected_, {}, nullptr, nullptr, output);
    }

  private:
    const GCTransferApplier* applier_;
    GCConverterRef before_;
    GBCMColorWorldRef world_;
    GCConverterRef after_;
    GArray<double> transferred_, prepared_, connected_;  // keep their storage from row to row
};

// One request: which profiles stand at the ends, and what has to be done around the engine.
class Request {
  public:
    explicit Request(const GCConversionInfo& info)
        : info_(info),
          source_(info.GetSource().GetColorSpace()),
          target_(info.GetDestination().GetColorSpace()),
          from_(source_.GetKind()),
          to_(target_.GetKind()) {}

    GCConverterRef CreateConverter() const {
        if (!IsConvertible(from_) || !IsConvertible(to_)) return nullptr;
        if (from_ == Kind::CalGray || from_ == Kind::CalRGB) return FromCalibrated();
        if (from_ == Kind::Lab) return FromLab();
        if (from_ == Kind::XYZ && IsCalibrated(to_)) return FromXYZ();
        if (from_ == Kind::ICCBasedLab && (IsGray(to_) || to_ == Kind::CalGray)) {
            return ThroughRGB(Managed(nullptr, FindWorld(ProfileOfSource(), XYZProfile()), nullptr));
        }
        const GBCMColorWorldRef world = FindWorld(ProfileOfSource(), ProfileOfTarget());
        return world ? Managed(nullptr, world, IsCalibrated(to_) ? FromXYZ() : nullptr) : Copy();
    }

  private:
    static const GCProfileRef& XYZProfile() { return GCGetColorManipulation()->GetXYZProfile(); }

    static const GCProfileRef& ProfileOf(const GCObjectInfo& side) {
        const GCColorSpace& space = side.GetColorSpace();
        if (space.GetKind() == Kind::XYZ) return XYZProfile();
        return space.IsICCBased() ? As<GCICCBased>(space).GetProfile() : side.GetProfile();
    }
    const GCProfileRef& ProfileOfSource() const { return ProfileOf(info_.GetSource()); }
    const GCProfileRef& ProfileOfTarget() const {
        return IsCalibrated(to_) ? XYZProfile() : ProfileOf(info_.GetDestination());
    }

    // Null when both sides are the same, so that colours stay as they are.
    GBCMColorWorldRef FindWorld(const GCProfileRef& source, const GCProfileRef& target) const {
        const int32_t intent = info_.GetDestination().GetIntent();
        const bool compensation = info_.GetBlackPointCompensation();
        if (info_.GetLinkProfile()) return GBCMColorWorld::Get({{}, {}, info_.GetLinkProfile(), intent, compensation});
        if (from_ == to_ && source == target) return nullptr;
        return GBCMColorWorld::Get({source, target, {}, intent, compensation});
    }

    GCConverterRef Managed(GCConverterRef before, GBCMColorWorldRef world, GCConverterRef after) const {
        return GMakeShared<GBCMConverter>(TransferOf(from_), std::move(before), std::move(world), std::move(after));
    }

    GCConverterRef Copy() const {
        const GCTransferApplier* applier = TransferOf(from_);
        if (applier == &grayTransfer) return GMakeShared<GCGrayToGray>();
        if (applier == &rgbTransfer) return GMakeShared<GCRGBToRGB>();
        if (applier == &cmykTransfer) return GMakeShared<GCCMYKToCMYK>();
        return GMakeShared<GCLabIdentity>();
    }

    GCConverterRef FromXYZ() const {
        std::vector<GCConverterRef> steps;
        GCAppendConvertersFromXYZ(target_, steps);
        return steps.front();
    }

    GCConverterRef FromCalibrated() const {
        const bool isGray = from_ == Kind::CalGray;
        if (IsCalibrated(to_) || to_ == Kind::XYZ) {
            return isGray ? GCCreateConverterFromCalGray(As<GCCalGray>(source_), target_)
                          : GCCreateConverterFromCalRGB(As<GCCalRGB>(source_), target_);
        }
        GCConverterRef toXYZ;
        if (isGray) {
            toXYZ = GMakeShared<GCCalGrayToXYZ>(As<GCCalGray>(source_));
        } else {
            toXYZ = GMakeShared<GCCalRGBToXYZ>(As<GCCalRGB>(source_));
        }
        return Managed(toXYZ, FindWorld(XYZProfile(), ProfileOfTarget()), nullptr);
    }

    GCConverterRef FromLab() const {
        if (IsCalibrated(to_) || to_ == Kind::XYZ) return GCCreateConverterFromLab(As<GCLab>(source_), target_);
        if (IsGray(to_)) return ThroughRGB(GMakeShared<GCLabToXYZ>(As<GCLab>(source_)));
        return Managed(nullptr, FindWorld(ProfileOfSource(), ProfileOfTarget()), nullptr);
    }

    // Gray from Lab: colours that no screen shows are first brought to ones that it does.
    GCConverterRef ThroughRGB(GCConverterRef toXYZ) const {
        std::vector<GCConverterRef> steps = {std::move(toXYZ), GMakeShared<GCXYZToCalRGB>(GCGetD50RGB()),
                                             GMakeShared<GCCalRGBToXYZ>(GCGetD50RGB())};
        steps.push_back(IsCalibrated(to_) ? FromXYZ()
                                          : Managed(nullptr, FindWorld(XYZProfile(), ProfileOfTarget()), nullptr));
        return GMakeShared<GCMultiStepConverter>(std::move(steps));
    }

    const GCConversionInfo& info_;
    const GCColorSpace& source_;
    const GCColorSpace& target_;
    Kind from_, to_;
};

}  // namespace

GBCMConverterFactory::GBCMConverterFactory(GCEngineType engine) : engine_(engine) {
    switch (engine) {
        case GCEngineType::ColorSync:
            BCMEngineManager::Get()->SelectEngine(BCMEngineManager::kColorSync);
            break;
        case GCEngineType::AdobeCMM:
            BCMEngineManager::Get()->SelectEngine(BCMEngineManager::kAdobeCMM);
            break;
        case GCEngineType::LittleCMS:
            BCMEngineManager::Get()->SelectEngine(BCMEngineManager::kLittleCMS);
            break;
        default:
            throw GCSimpleException(kGCEngineNotAvailable);
    }
    GBCMColorWorld::ForgetAll();
}

GBCMConverterFactory::~GBCMConverterFactory() {
    GBCMColorWorld::ForgetAll();
}

void GBCMConverterFactory::ClearCache() {
    GBCMColorWorld::ForgetAll();
}

GCConverterRef GBCMConverterFactory::CreateConverter(const GCConversionInfo& info) {
    return Request(info).CreateConverter();
}
