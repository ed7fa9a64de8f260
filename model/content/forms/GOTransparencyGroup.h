#pragma once

class GOColorSpaceResource;

// A form or a page that may be composed as a transparency group. Setting any attribute makes it one.
class GOTransparencyGroup {
  public:
    virtual ~GOTransparencyGroup() = default;

    virtual bool IsTransparencyGroup() const = 0;
    virtual void RemoveTransparencyGroup() = 0;
    // Null when the group blends in the space around it.
    virtual GOColorSpaceResource* GetBlendColorSpace() = 0;
    virtual void SetBlendColorSpace(GOColorSpaceResource* space) = 0;
    virtual bool GetKnockout() const = 0;
    virtual void SetKnockout(bool on) = 0;
    virtual bool GetIsolated() const = 0;
    virtual void SetIsolated(bool on) = 0;
};
