#pragma once

#include "colour/spaces/patterns/GOShadingImp.h"

// Shadings whose colour is a function of the place: of the point itself, of how far it lies along an axis, or of the
// circle on which it lies.

class GOShadingImpType1 : public GOShadingImp {
  public:
    explicit GOShadingImpType1(const GAObject& object);
    int32_t GetShadingType() const override { return 1; }
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) override;
    void GetUsedComponents(GArray<uint8_t>& flags, bool withBackground) override;
    void GetDomain(GArray<double>& domain) override;

  protected:
    bool GetBounds(GRect& bounds) override;

  private:
    void Load();

    bool loaded_ = false;
    GMatrix matrix_;  // from the domain to the shading's space
    GArray<double> domain_;
};

// Axial and radial shadings: a parameter runs along the domain from the start to the end, and on beyond where Extend
// says so.
class GOGradientImp : public GOShadingImp {
  public:
    void GetEndColors(GOColorValue& first, GOColorValue& second) override;
    void GetUsedComponents(GArray<uint8_t>& flags, bool withBackground) override;
    // The function's domain must cover the shading's.
    bool SetFunction(GOFunction& function) override;
    void GetDomain(GArray<double>& domain) override;

  protected:
    GOGradientImp(const GAObject& object, int32_t coordinateCount)
        : GOShadingImp(object), coordinateCount_(coordinateCount) {}

    void Load();
    // Throws GAExWrongObjectType where there are too few.
    GArray<double> ReadCoordinates() const;
    // Whether there is a colour for a parameter that is 0 at the start and 1 at the end, and that colour.
    bool Reaches(double position, bool extend) const;
    bool PaintAt(double position, GOColorValue& color, bool extend);

    GArray<double> coordinates_;
    bool extend_[2] = {};

  private:
    const int32_t coordinateCount_;
    bool loaded_ = false;
    GArray<double> domain_;
};

class GOShadingImpType2 : public GOGradientImp {
  public:
    explicit GOShadingImpType2(const GAObject& object);
    int32_t GetShadingType() const override { return 2; }
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) override;
    // As the dictionary has it now.
    void GetAxis(GPoint& start, GPoint& end) const;

  protected:
    bool GetBounds(GRect& bounds) override;
};

class GOShadingImpType3 : public GOGradientImp {
  public:
    explicit GOShadingImpType3(const GAObject& object) : GOGradientImp(object, 6) {}
    int32_t GetShadingType() const override { return 3; }
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) override;
    // As the dictionary has them now.
    void GetCircles(GPoint& startCenter, double& startRadius, GPoint& endCenter, double& endRadius) const;

  protected:
    bool GetBounds(GRect& bounds) override;

  private:
    bool FindPosition(const GPoint& point, bool extend, double& position) const;
};
