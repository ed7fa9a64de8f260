#pragma once

#include <cmath>
#include <cstdint>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/functions/GOFunction.h"

class GADoc;
class GOShadingResource;

// The colours of an axial or radial shading as a list of stops, so that a few colours can be converted in place of a
// function: exponential and stitched functions are read exactly, all others sampled and fitted with exponential pieces.
//
// Between two stops the colour is half-way at the first one's midpoint m: an exponential function with
// N = ln 0.5 / ln m. A piece that runs backwards is such a function from the second stop to the first, with 1 - m.
class GOShadingFunctionStitcher {
  public:
    // Other shadings have no stops.
    explicit GOShadingFunctionStitcher(GOShadingResource& shading);
    ~GOShadingFunctionStitcher();

    struct Stop {
        GOColor color;
        double position;
        double midpoint;
        bool runsBackwards = false;  // the piece up to the next stop
    };
    const GArray<Stop>& GetStops() const { return stops_; }

    // A new function in the document, stitched from one piece for each stretch between stops; null for fewer than two.
    GSharedObject<GOFunction> CreateFunction(const GADoc& doc) const;

  private:
    using Functions = GArray<GSharedObject<GOFunction>>;
    struct Interval {
        double start, end;

        double At(double fraction) const { return std::lerp(start, end, fraction); }
        double GetFraction(double value) const { return (value - start) / (end - start); }
    };
    struct Sample {
        double position;
        GArray<double> outputs;
    };

    GArray<double> Evaluate(const Functions& functions, double input) const;
    void AddStop(const GArray<double>& components, double position, double midpoint, bool runsBackwards = false);
    void AddStops(const GSharedObject<GOFunction>& function, Interval positions, Interval inputs);
    void AddExponentialStops(const GSharedObject<GOFunction>& function, Interval positions, Interval inputs);
    void AddStitchingStops(const GSharedObject<GOFunction>& function, Interval positions, Interval inputs);
    void AddSampledStops(const Functions& functions, Interval positions, Interval inputs);
    static int32_t CountIntervals(const Functions& functions, Interval inputs);
    static bool Follows(const GArray<Sample>& samples, int32_t first, int32_t last, double midpoint);
    static double FindMidpoint(const GArray<Sample>& samples, int32_t first, int32_t last);
    static bool FitSegment(const GArray<Sample>& samples, int32_t first, int32_t last, double& midpoint);
    void Simplify();

    GSharedObject<GOColorSpaceResource> space_;
    GArray<Stop> stops_;
    Interval domain_{0, 1};
};
