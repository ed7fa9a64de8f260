#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "colour/spaces/GOColorValue.h"
#include "model/document/resources/GOResource.h"
#include "pdf/objects/values/GAObject.h"

class GBuffer;
class GOColor;

// The families. Device families share the bit 512, those based on the CIE's colours the bit 1024.
enum class GOColorSpaceType : int32_t {
    Indexed = 16,
    Separation = 32,
    DeviceN = 64,
    DeviceRGB = 513,
    DeviceCMYK = 514,
    DeviceGray = 520,
    CalRGB = 1025,
    Lab = 1028,
    CalGray = 1032,
    ICCBased = 1152,
    ShadingPattern = 2048,
    TilingPattern = 4096,
    UncoloredTilingPattern = 8192,
    TilingBase = 16384,
};

constexpr bool GOIsDeviceSpace(GOColorSpaceType type) {
    return static_cast<int32_t>(type) & 512;
}
constexpr bool GOIsCIEBasedSpace(GOColorSpaceType type) {
    return static_cast<int32_t>(type) & 1024;
}

// Minimum and maximum of each component.
using GODecodeRanges = GArray<std::pair<double, double>>;

// A colour space of the object model, bound to the PDF object that defines it. Creates, checks, clamps and resolves
// colour values without anybody else knowing the family. What a getter answers as a raw pointer is lent.
//
// The colours of uniform spaces are plain lists of components; pattern spaces are not uniform, and their operations on
// components fail with GOSimpleException 1112009 or 1112015 instead of guessing.
class GOColorSpaceResource : public GOResource {
  public:
    explicit GOColorSpaceResource(const GAObject& object) : object_(object) {}
    GOColorSpaceResource(const GOColorSpaceResource& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ColorSpaceResource); }
    void Accept(GOVisitor& visitor) override;

    const GAObject& GetPDFObject() const override { return object_; }
    void SetPDFObject(const GAObject& object) override {
        object_ = object;
        ForgetDerived();
    }
    void ResetState() override { ForgetDerived(); }
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    virtual GOColorSpaceType GetType() const = 0;
    virtual void GetFamilyName(GBuffer& name) const = 0;
    virtual bool IsSameSpace(const GOColorSpaceResource& other) const = 0;

    // Values. Adopting consumes the value: it comes back as it is, as a new one of this space's own kind, or, when it
    // doesn't fit, as null.
    virtual std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const = 0;
    virtual std::unique_ptr<GOColorValue> CreateInitialValue() const = 0;
    virtual void ClampValue(GOColorValue& value) const = 0;

    // Components. The ranges are those in which the space's numbers run: L goes from 0 to 100, an index to the highest.
    virtual bool IsUniform() const { return false; }
    virtual int32_t GetComponentCount() const;
    virtual int32_t GetDefaultDecode(GODecodeRanges& ranges) const;

    // The way down: one step, and to where colours are finally produced.
    virtual GOColorSpaceResource* GetBaseSpace() const = 0;
    virtual GOColorSpaceResource* GetProcessSpace() const { return const_cast<GOColorSpaceResource*>(this); }

    // The colour one step down, and all the way; null when there is none.
    virtual std::unique_ptr<GOColor> ToBaseColor(const GOColorValue& value) const;
    virtual std::unique_ptr<GOColor> ToBaseColorResolved(const GOColorValue& value) const;

  protected:
    // Drops what was read from the PDF object or derived from it.
    virtual void ForgetDerived() {}
    // Of the same type, with PDF objects that say the same.
    bool IsEquivalentTo(const GOColorSpaceResource& other) const;
    // The first element of an array; throws GOSimpleException 1112000 and leaves the name empty when there is none.
    void ReadFamilyName(GBuffer& name) const;

  private:
    GAObject object_;
};

// Base of all spaces whose colours are component lists.
class GOUniformColorSpace : public GOColorSpaceResource {
  public:
    using GOColorSpaceResource::GOColorSpaceResource;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::UniformColorSpace); }

    bool IsUniform() const override { return true; }
    int32_t GetComponentCount() const override = 0;
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override = 0;
    GOColorSpaceResource* GetBaseSpace() const override { return const_cast<GOUniformColorSpace*>(this); }
    std::unique_ptr<GOColor> ToBaseColor(const GOColorValue& value) const override;
    std::unique_ptr<GOColor> ToBaseColorResolved(const GOColorValue& value) const override;
};

// The space in which another one's colours are expressed; lent by the factory. Throws GOSimpleException with the code
// for what is no uniform space, and for one that can't be followed to its end, perhaps because it contains itself.
GOColorSpaceResource* GOGetComponentSpace(const GAObject& object, int32_t errorCode);

// A generic value with exactly this many components; what AdoptValue of most families asks.
bool GOIsGenericValue(const GOColorValue& value, int32_t count);

// Replaces the ranges by count times (0, 1) and answers count.
int32_t GOSetUnitRanges(GODecodeRanges& ranges, int32_t count);
// Minimum and maximum of each component in one list.
GArray<double> GOFlattenRanges(const GODecodeRanges& ranges);
