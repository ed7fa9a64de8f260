#pragma once

#include "raster/shadings/Shading.h"

// The shadings whose colour is a function of the place. Each resolver also knows which pixels it paints, by the same
// equation that gives their colours.

namespace GraphicsTools {

// A function of two numbers, over a rectangle in a space of its own.
class ShadingType1Resolver : public ShadingResolver {
  public:
    // toDomain leads from pixels to the functions' space.
    ShadingType1Resolver(const GMatrix& toDomain, const GRect& domain, std::vector<FunctionPtr> functions);

    void Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) override;
    RessPtr GetRegion(const RessBounds& clip) const;

  private:
    const GMatrix toDomain_;
    const GRect domain_;
    const std::vector<FunctionPtr> functions_;
    std::vector<double> results_;
};

// Along an axis.
class ShadingType2Resolver : public ShadingResolver {
  public:
    // toShading leads from pixels to the shading's space.
    ShadingType2Resolver(const GMatrix& toShading, Point p0, Point p1, double t0, double t1);

    void Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) override;
    RessPtr GetRegion(const RessBounds& clip, bool extend0, bool extend1) const;

  private:
    bool isPoint_;
    double sx_, sy_, s_;  // the place along the axis, from 0 to 1, is sx x + sy y + s
    const double t0_, t1_;
};

// Along circles whose centres and radii run from a first circle to a last one.
//
// Of all circles that go through a point the last one shows, s being the place between both. They are the solutions of
// a quadratic equation, as far as their radius isn't negative and the shading goes on so far.
class ShadingType3Resolver : public ShadingResolver {
  public:
    ShadingType3Resolver(const GMatrix& toShading, const Circle& first, const Circle& last, double t0, double t1,
                         bool extend0, bool extend1);

    void Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) override;
    RessPtr GetRegion(const RessBounds& clip) const;

  private:
    bool FindCircle(Point p, double& s) const;
    bool IsPainted(double s) const;

    const GMatrix toShading_;
    const Circle first_;
    const double dx_, dy_, dr_, a_;
    const double t0_, t1_, lowest_, highest_;
};

}  // namespace GraphicsTools
