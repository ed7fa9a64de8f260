#pragma once

#include <cstdint>
#include <memory>

#include "model/content/elements/GOElement.h"

class GOColor;
class GOColorSpaceResource;
class GOColorState;
class GOColorValue;
class GOLineState;

// The kinds whose visit makes an element show its colour spaces: these, and the content of tiling patterns.
const GOTypeMask& GOGetColorSpaceTypeMask();

// What paths and texts have in common: an element that is painted with colours and lines. The line state also says what
// is filled and what is stroked.
class GOPaintedElement : public GOElement {
  public:
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    GOLineState* GetLineState() const;
    GOColorState* GetColorState() const;

    const GOColor& GetFillColor() const;
    const GOColor& GetStrokeColor() const;
    void SetFillColor(const GOColor& color);
    void SetFillColorSpace(GOColorSpaceResource* space);
    void SetFillValue(std::unique_ptr<GOColorValue> value);
    void SetStrokeColor(const GOColor& color);
    void SetStrokeColorSpace(GOColorSpaceResource* space);
    void SetStrokeValue(std::unique_ptr<GOColorValue> value);

    double GetLineWidth() const;
    // As it appears in the content's space.
    double GetScaledLineWidth() const;
    int32_t GetLineCap() const;
    int32_t GetLineJoin() const;
    const GArray<double>& GetDashArray() const;
    double GetDashPhase() const;
    double GetMiterLimit() const;
    double GetFlatness() const;
    int32_t GetStrokeAdjustment() const;
    void SetLineWidth(double width);
    void SetScaledLineWidth(double width);
    void SetLineCap(int32_t cap);
    void SetLineJoin(int32_t join);
    void SetDash(const GArray<double>& array, double phase);
    void SetMiterLimit(double limit);
    void SetFlatness(double flatness);
    void SetStrokeAdjustment(int32_t adjustment);

  protected:
    GOPaintedElement();
    explicit GOPaintedElement(const GOGraphicsState& state);
    GOPaintedElement(const GOPaintedElement& other, GOCloneStrategy& strategy);
    ~GOPaintedElement() override;

    // Bounds that were kept no longer hold.
    virtual void ForgetShape() = 0;

    // The line state for a change that a path or text makes itself.
    GOLineState& UnshareLineState();

    // Lets the visitor see the colour spaces that paint, once each, and takes replacements it made for them.
    void AcceptPaintingSpaces(GOVisitor& visitor, bool filled, bool stroked);

  private:
    GSharedObject<GOLineState> line_;
    GSharedObject<GOColorState> color_;
};
