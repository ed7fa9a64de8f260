#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCConverter.h"
#include "colour/management/GCICCProfile.h"

using GCProfileRef = GSharedObject<GCICCProfile>;

// One side of a conversion: colours, their space and profile, and the kind of object that they paint (3 is an image;
// the kind selects the colour settings). Keeps a clone of the space.
class GCObjectInfo {
  public:
    static constexpr int32_t kNoIntent = -1;
    // Three numbers of the host's, which are only carried along.
    using Extra = std::optional<std::array<int32_t, 3>>;

    GCObjectInfo(int32_t kind, const GArray<double>& components, const GCColorSpace& space, GCProfileRef profile,
                 int32_t intent);
    GCObjectInfo(int32_t kind, const GCColorSpace& space, GCProfileRef profile, int32_t intent)
        : GCObjectInfo(kind, {}, space, std::move(profile), intent) {}
    GCObjectInfo(const GCObjectInfo& other);
    GCObjectInfo& operator=(const GCObjectInfo&) = delete;
    virtual ~GCObjectInfo() = default;

    int32_t GetKind() const { return kind_; }
    void SetKind(int32_t kind) { kind_ = kind; }
    int32_t GetIntent() const { return intent_; }
    void SetIntent(int32_t intent) { intent_ = intent; }
    const GCColorSpace& GetColorSpace() const { return *space_; }
    void SetColorSpace(const GCColorSpace& space) { space_ = space.Clone(); }
    const GCProfileRef& GetProfile() const { return profile_; }
    void SetProfile(GCProfileRef profile) { profile_ = std::move(profile); }
    GArray<double>& GetComponents() { return components_; }
    const GArray<double>& GetComponents() const { return components_; }
    void SetComponents(const GArray<double>& components) { components_ = components; }
    int32_t GetBitsPerComponent() const { return 8; }
    const Extra& GetExtra() const { return extra_; }
    void SetExtra(const Extra& extra) { extra_ = extra; }

    // Brings every component into its range.
    void ClampComponents();

  private:
    int32_t kind_;
    GArray<double> components_;
    std::unique_ptr<GCColorSpace> space_;
    GCProfileRef profile_;
    int32_t intent_;
    Extra extra_;
};

// The side that is converted. Its functions are borrowed.
class GCSourceObjectInfo : public GCObjectInfo {
  public:
    GCSourceObjectInfo(int32_t kind, const GArray<double>& components, const GCColorSpace& space, bool fill,
                       GCProfileRef profile, int32_t intent)
        : GCObjectInfo(kind, components, space, std::move(profile), intent), fill_(fill) {}

    bool IsFill() const { return fill_; }
    const GCConverter::Functions& GetTransferFunctions() const { return transfer_; }
    void SetTransferFunctions(const GCConverter::Functions& functions) { transfer_ = functions; }
    GFunction* GetBlackGeneration() const { return blackGeneration_; }
    void SetBlackGeneration(GFunction* function) { blackGeneration_ = function; }
    GFunction* GetUndercolorRemoval() const { return undercolorRemoval_; }
    void SetUndercolorRemoval(GFunction* function) { undercolorRemoval_ = function; }

  private:
    bool fill_;
    GCConverter::Functions transfer_;
    GFunction* blackGeneration_ = nullptr;
    GFunction* undercolorRemoval_ = nullptr;
};

// A conversion from one side to the other. Running it leaves the result in the destination's components.
class GCConversionInfo {
  public:
    GCConversionInfo(const GCSourceObjectInfo& source, const GCColorSpace& destination, GCProfileRef profile,
                     int32_t intent);

    GCSourceObjectInfo& GetSource() { return source_; }
    const GCSourceObjectInfo& GetSource() const { return source_; }
    GCObjectInfo& GetDestination() { return destination_; }
    const GCObjectInfo& GetDestination() const { return destination_; }
    bool GetBlackPointCompensation() const { return blackPointCompensation_; }
    void SetBlackPointCompensation(bool on) { blackPointCompensation_ = on; }
    // A device link describes the whole conversion: both sides lose their profiles.
    const GCProfileRef& GetLinkProfile() const { return link_; }
    void SetLinkProfile(GCProfileRef link);

    // By formulas, or by the selected engine. Where nothing has to be converted, the components are copied; the answer
    // is then whether the colours still differ in meaning.
    bool ConvertUnmanaged();
    bool ConvertManaged();

  private:
    bool Run(const GCConverterRef& converter, GFunction* undercolorRemoval, GFunction* blackGeneration);

    GCSourceObjectInfo source_;
    GCObjectInfo destination_;
    GCProfileRef link_;
    bool blackPointCompensation_ = false;
};
