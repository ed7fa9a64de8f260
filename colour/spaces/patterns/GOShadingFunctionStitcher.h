#pragma once

#include <cstdint>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/functions/GOFunction.h"

class GADoc;
class GOFunctionType2;
class GOFunctionType3;
class GOShadingResource;

// The colours of an axial or radial shading as a list of stops, so that a few colours can be converted in place of a
// function: exponential and stitched functions are read exactly, all others sampled and fitted with exponential pieces.
//
// Between two stops the colour is half-way at the first one's midpoint m: an exponential function with N = ln 0.5 / ln
// m.
class GOShadingFunctionStitcher {
  public:
    // Other shadings have no stops.
    explicit GOShadingFunctionStitcher(GOShadingResource& shading);
    ~GOShadingFunctionStitcher();

    struct Stop {
        GOColor color;
        double position;
        double midpoint;
    };
    const GArray<Stop>& GetStops() const { return stops_; }

    // A new function in the document, stitched from one piece for each stretch between stops; null for fewer than two.
    GSharedObject<GOFunction> CreateFunction(const GADoc& doc) const;

  private:
    using Functions = GArray<GSharedObject<GOFunction>>;
    struct Interval {
        double start, end;
    };
    struct Sample {
        double position, input;
        GArray<double> outputs;
    };

    GArray<double> Evaluate(const Functions& functions, double input) const;
    void AddStop(const GArray<double>& components, double position, double midpoint);
    void AddStops(const GSharedObject<GOFunction>& function, Interval positions, Interval inputs);
    void AddExponentialStops(const GSharedObject<GOFunction>& function, Interval positions, Interval inputs);
    void AddStitchingStops(GOFunctionType3& function, Interval positions);
    void AddSampledStops(const Functions& functions, Interval positions, Interval inputs);
    static bool FitSegment(const GArray<Sample>& samples, int32_t first, int32_t last, double& midpoint);
    void Simplify();

    GSharedObject<GOColorSpaceResource> space_;
    GArray<Stop> stops_;
    Interval domain_{0, 1};
};
