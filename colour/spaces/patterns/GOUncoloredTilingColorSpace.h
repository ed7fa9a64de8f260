#pragma once

#include "colour/spaces/patterns/GOPatternResource.h"

class GOTilingColorSpace;

// The space [/Pattern base]: its colours are those of the base space, for uncoloured patterns to be painted with.
class GOTilingBaseSpace : public GOUniformColorSpace {
  public:
    explicit GOTilingBaseSpace(const GAObject& array);
    GOTilingBaseSpace(const GOTilingBaseSpace& source, GOCloneStrategy& strategy);
    ~GOTilingBaseSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TilingBaseSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    GOColorSpaceType GetType() const override { return GOColorSpaceType::TilingBase; }
    void GetFamilyName(GBuffer& name) const override;
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return GetBaseSpace()->CreateInitialValue(); }
    void ClampValue(GOColorValue& value) const override { GetBaseSpace()->ClampValue(value); }
    int32_t GetComponentCount() const override { return GetBaseSpace()->GetComponentCount(); }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override { return GetBaseSpace()->GetDefaultDecode(ranges); }
    GOColorSpaceResource* GetBaseSpace() const override;

  protected:
    void ForgetDerived() override;

  private:
    mutable GSharedObject<GOColorSpaceResource> base_;
};

// An uncoloured pattern together with the space of the colours that it is painted with: an array
// [/UncoloredPattern pattern-stream pattern-space], which only the resource manager makes. Any file can write one too,
// so both parts are checked.
class GOUncoloredTilingColorSpace : public GOPatternResource {
  public:
    explicit GOUncoloredTilingColorSpace(const GAObject& array);
    GOUncoloredTilingColorSpace(const GOUncoloredTilingColorSpace& source, GOCloneStrategy& strategy);
    ~GOUncoloredTilingColorSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::UncoloredTilingColorSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    GOColorSpaceType GetType() const override { return GOColorSpaceType::UncoloredTilingPattern; }
    void GetFamilyName(GBuffer& name) const override;
    bool IsSameSpace(const GOColorSpaceResource& other) const override;
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override;
    void ClampValue(GOColorValue& value) const override;
    GOColorSpaceResource* GetBaseSpace() const override { return GetUnderlyingSpace()->GetBaseSpace(); }
    GOColorSpaceResource* GetProcessSpace() const override { return GetBaseSpace()->GetProcessSpace(); }

    void GetBBox(GRect& box) const override;
    void ResetGraphicsState(const GOGraphicsState& state) override;

    // Lent. They throw GAExWrongObjectType when the array holds something else.
    virtual GOTilingColorSpace* GetPattern() const;
    virtual GOTilingBaseSpace* GetUnderlyingSpace() const;
    virtual void SetUnderlyingSpace(GOTilingBaseSpace& space);

  protected:
    void ForgetDerived() override;

  private:
    mutable GSharedObject<GOTilingColorSpace> pattern_;
    mutable GSharedObject<GOTilingBaseSpace> underlying_;
};
