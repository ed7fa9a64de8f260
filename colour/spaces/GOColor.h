#pragma once

#include <memory>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "foundation/memory/GRefCount.h"

class GOCloneStrategy;

// A colour: a value together with the space that gives it meaning. Either may be missing; when both are there, the
// value is of the space's own kind, because every value passes the space's AdoptValue on its way in. A value that
// doesn't fit leaves the colour without one.
class GOColor : public GFastAllocatable {
  public:
    GOColor() = default;
    explicit GOColor(GOColorSpaceResource* space, std::unique_ptr<GOColorValue> value = nullptr);
    GOColor(const GOColor& other);
    GOColor(const GOColor& other, GOCloneStrategy& strategy);
    GOColor(GOColor&&) noexcept = default;
    GOColor& operator=(const GOColor& other);
    GOColor& operator=(GOColor&&) noexcept = default;
    ~GOColor();

    bool HasColorSpace() const { return static_cast<bool>(space_); }
    GOColorSpaceResource* GetColorSpace() const { return space_.Get(); }
    GOColorValue* GetValue() const { return value_.get(); }

    void Set(GOColorSpaceResource* space, std::unique_ptr<GOColorValue> value);
    // The new space adopts the value that is there.
    void SetColorSpace(GOColorSpaceResource* space);
    void SetValue(std::unique_ptr<GOColorValue> value);

    // A glyph begins with colours that stand for those of whatever text shows it. Copies do too, until they are set.
    void MarkInherited() { isInherited_ = true; }
    bool IsInherited() const { return isInherited_; }

    bool operator==(const GOColor& other) const;

    // The colour one step down and all the way down its space; null when there is none.
    std::unique_ptr<GOColor> GetBaseColor() const;
    std::unique_ptr<GOColor> ResolveToBase() const;

    // The DeviceCMYK colour of a Separation or DeviceN colour that only uses process colorants; null for any other.
    std::unique_ptr<GOColor> ToDeviceCMYK() const;

  private:
    GSharedObject<GOColorSpaceResource> space_;
    std::unique_ptr<GOColorValue> value_;
    bool isInherited_ = false;
};

// Stroke and fill colour of a graphics state; shared between states and copied before a change. Starts black in
// DeviceGray.
class GOColorState : public GRefCount, public GFastAllocatable {
  public:
    GOColorState();
    GOColorState(const GOColorState& other) = default;
    GOColorState(const GOColorState& other, GOCloneStrategy& strategy);
    virtual std::unique_ptr<GOColorState> Clone(GOCloneStrategy& strategy) const;

    const GOColor& GetStrokeColor() const { return stroke_; }
    const GOColor& GetFillColor() const { return fill_; }
    GOColor& GetStrokeColor() { return stroke_; }
    GOColor& GetFillColor() { return fill_; }

    void SetStrokeColor(const GOColor& color) { stroke_ = color; }
    void SetFillColor(const GOColor& color) { fill_ = color; }
    void SetStrokeColorSpace(GOColorSpaceResource* space) { stroke_.SetColorSpace(space); }
    void SetFillColorSpace(GOColorSpaceResource* space) { fill_.SetColorSpace(space); }
    void SetStrokeValue(std::unique_ptr<GOColorValue> value) { stroke_.SetValue(std::move(value)); }
    void SetFillValue(std::unique_ptr<GOColorValue> value) { fill_.SetValue(std::move(value)); }

  private:
    GOColor stroke_, fill_;
};
