#pragma once

#include <cstdint>
#include <memory>

#include "foundation/geometry/GPathData.h"
#include "model/content/elements/GOContentObject.h"

struct GMatrix;
class GOPath;
class GOPathBase;
class GOQuadrilateral;

// The segments from one moveto, or one rectangle, to the next. Belongs to a path or clip path, to which it passes on
// changes and questions about marked content; alone only while it is built or edited.
class GOSubPath : public GOContentObject {
  public:
    GOSubPath() = default;
    // A copy has no owner.
    GOSubPath(const GOSubPath& other);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SubPath); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void NotifyChanged() override;

    GOPathBase* GetOwnerPath() const { return owner_; }
    void SetOwnerPath(GOPathBase* owner) {
        owner_ = owner;
        ForgetBounds();
    }

    const GPathData& GetPathData() const { return data_; }
    virtual int32_t CountPoints() const { return data_.CountPoints(); }
    // Both give the origin for a sub-path without segments.
    void GetFirstPoint(GPoint& point) const;
    void GetCurrentPoint(GPoint& point) const;
    virtual bool IsClosed() const { return data_.IsClosed(); }

    // These replace all segments.
    virtual void SetMoveTo(const GPoint& point);
    virtual void SetRect(const GRect& rect);
    virtual void SetRectOriginSize(const GPoint& origin, const GPoint& size);
    // These add one.
    virtual void LineTo(const GPoint& point);
    virtual void CurveTo(const GPoint& control1, const GPoint& control2, const GPoint& end);
    virtual void CurveToV(const GPoint& control2, const GPoint& end);
    virtual void CurveToY(const GPoint& control1, const GPoint& end);
    virtual void ClosePath();
    virtual void Open();
    virtual void Transform(const GMatrix& matrix);
    // The same outline, drawn from its end to its beginning.
    virtual void Reverse();
    // Gives back storage that was kept for more segments.
    void Compact();

    // The painted area with the stroke, for a sub-path of a stroked path; else the exact extent.
    void GetBounds(GRect& bounds, int32_t space) const;
    // Called when the owner's matrix or stroke changes.
    void ForgetBounds() { bounds_.reset(); }
    bool IntersectsRect(const GRect& rect, int32_t space) const;
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const;
    // With the fill, a sub-path of a clip path is hit inside too.
    bool IntersectsQuadrilateralFilled(const GOQuadrilateral& area, bool useFill) const;

    GArray<GSharedObject<GOMarkedContentProperty>> GetItems() const override;
    void SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) override;
    GOMarkedContentState* GetMarkedContentState() const override;
    void SetMarkedContentState(GOMarkedContentState* state) override;

  protected:
    GPathData& EditPathData() { return data_; }
    void Changed();

  private:
    void ComputeBounds(GRect& bounds) const;
    // This sub-path alone, painted as its owner says.
    std::unique_ptr<GOPath> MakeTemporaryPath(bool useFill) const;

    GOPathBase* owner_ = nullptr;
    GPathData data_;
    mutable std::unique_ptr<GRect> bounds_;  // in content space; none until asked for
};
