#pragma once

#include "colour/spaces/GOCalibratedColorSpace.h"

class GADict;
class GAStream;
class GInStream;

// A space that an embedded profile defines. Its stream's dictionary says how many components there are (N, at most 32),
// their ranges, and which other space may stand in.
class GOICCSpace : public GOCalibratedColorSpace {
  public:
    explicit GOICCSpace(const GAObject& array);
    GOICCSpace(const GOICCSpace& source, GOCloneStrategy& strategy);
    ~GOICCSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ICCSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::ICCBased; }
    // A value with another number of components doesn't fit.
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override;
    // Nothing is clamped.
    void ClampValue(GOColorValue&) const override {}
    int32_t GetComponentCount() const override;
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override;

    // Throws 1112010 for a number that can't be.
    virtual void SetComponentCount(int32_t count);
    // Lent. Where the dictionary names none, that of the profile's colours, else the device space with N components.
    virtual GOColorSpaceResource* GetAlternateSpace() const;
    virtual void SetRange(const GArray<double>& range);
    // Decoded.
    virtual std::unique_ptr<GInStream> GetProfileStream() const;
    // Writes a new stream; the old one stays as it is.
    virtual void SetProfileStream(GInStream& profile);

  protected:
    std::unique_ptr<GCColorSpace> CreateConversionSpace() const override;
    void ForgetDerived() override;

  private:
    GAStream GetStream() const;
    GSharedObject<GOColorSpaceResource> FindAlternateSpace() const;

    mutable GSharedObject<GOColorSpaceResource> alternate_;
    mutable int32_t componentCount_ = -1;  // -1 until it is read
};
