#include "foundation/geometry/GSampledFunction.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/geometry/GSampleDecoder.h"

static double Evaluate(GFunction& function, GArray<double> in) {
    GArray<double> out;
    function.Evaluate(in, out);
    return out.IsEmpty() ? NAN : out[0];
}

static void Set(GSampledFunction& function, GArray<double> domain, GArray<int32_t> size, GArray<double> samples) {
    function.SetDomain(domain);
    function.SetRange({0, 1});
    function.SetSamples(samples, size, {0, 255});
}

TEST(GSampledFunction, InterpolatesBetweenSamples) {
    GSampledFunction function;
    Set(function, {0, 1}, {3}, {0, 255, 51});
    const GPair<double, double> kCases[] = {{0, 0}, {0.25, 0.5}, {0.5, 1}, {0.75, 0.6}, {1, 0.2}, {9, 0.2}, {-9, 0}};
    for (auto [in, out] : kCases) {
        EXPECT_DOUBLE_EQ(Evaluate(function, {in}), out);
        function.SetOrder(3);
        if (in != 0.25 && in != 0.75) {
            EXPECT_DOUBLE_EQ(Evaluate(function, {in}), out);
        }
        function.SetOrder(1);
    }
    function.SetEncode({2, 0});
    EXPECT_DOUBLE_EQ(Evaluate(function, {0}), 0.2);
    function.SetEncode({0, 100});
    EXPECT_DOUBLE_EQ(Evaluate(function, {1}), 0.2);
    function.SetDecode({1, 0});
    EXPECT_DOUBLE_EQ(Evaluate(function, {1}), 0.8);
}

TEST(GSampledFunction, FirstInputVariesFastest) {
    GSampledFunction function;
    Set(function, {0, 1, 0, 1}, {2, 2}, {0, 51, 102, 255});
    EXPECT_DOUBLE_EQ(Evaluate(function, {1, 0}), 0.2);
    EXPECT_DOUBLE_EQ(Evaluate(function, {0, 1}), 0.4);
    EXPECT_DOUBLE_EQ(Evaluate(function, {0.5, 0.5}), 0.4);
    GArray<double> out;
    function.GetSample({0, 1}, out);
    EXPECT_DOUBLE_EQ(out[0], 0.4);
}

namespace {

struct Sine : GFunction {
    GArray<double> domain = {0, 2, 0, 2};
    void Evaluate(const GArray<double>& in, GArray<double>& out) override { out = {std::sin(in[0]) * in[1], in[0]}; }
    int32_t GetInputCount() override { return 2; }
    int32_t GetOutputCount() override { return 2; }
    int32_t GetDomainSize() override { return 4; }
    int32_t GetRangeSize() override { return 0; }
    const GArray<double>* GetDomain() override { return &domain; }
    const GArray<double>* GetRange() override { return nullptr; }
};

}  // namespace

TEST(GSampledFunction, FollowsTheFunctionThatItSamples) {
    Sine sine;
    GSampledFunction linear(sine, 33);
    GSampledFunction cubic(sine, 9);
    cubic.SetOrder(3);
    GFunctionPair pair(linear, sine);
    for (double x = 0; x <= 2; x += 0.13) {
        for (double y = 0; y <= 2; y += 0.37) {
            EXPECT_NEAR(Evaluate(linear, {x, y}), std::sin(x) * y, 2e-3);
            // Beyond the edges the cubic takes the samples mirrored, which bends it there.
            bool isInside = x > 0.5 && x < 1.25 && y > 0.5 && y < 1.25;
            EXPECT_NEAR(Evaluate(cubic, {x, y}), std::sin(x) * y, isInside ? 2e-3 : 0.1);
            EXPECT_NEAR(Evaluate(pair, {x, y}), std::sin(std::sin(x) * y) * x, 4e-3);
        }
    }
}

// What a file may say; none of it may read outside of an array, divide by zero or take for ever.
TEST(GSampledFunction, SurvivesContradictoryNumbers) {
    for (int32_t order : {1, 3}) {
        GSampledFunction function;
        function.SetOrder(order);
        EXPECT_TRUE(std::isnan(Evaluate(function, {1})));
        Set(function, {0, 0}, {2}, {51, 255});
        EXPECT_DOUBLE_EQ(Evaluate(function, {0.5}), 0.2);
        Set(function, {0, 1}, {0}, {51});
        EXPECT_DOUBLE_EQ(Evaluate(function, {NAN}), 0.2);
        Set(function, {0, 1, 0, 1}, {INT32_MAX, INT32_MAX}, {51});
        EXPECT_DOUBLE_EQ(Evaluate(function, {1, 1}), 0);
        Set(function, {0, 1, 0, 1}, {2}, {0, 255});
        EXPECT_DOUBLE_EQ(Evaluate(function, {1}), 1);
        function.SetEncode({NAN});
        function.SetDecode({});
        EXPECT_DOUBLE_EQ(Evaluate(function, {1, INFINITY}), 1);
    }
    GArray<double> domain;
    GArray<int32_t> size;
    for (int i = 0; i < 60; ++i) {
        domain.AppendRange(GArray<double>{0, 1});
        size.Append(i < 30 ? 1 : 2);
    }
    GSampledFunction wide;
    Set(wide, domain, size, {255});
    GArray<double> in;
    in.SetCount(60);
    for (double& value : in) value = 0.5;
    GWorkBudget budget(1'000'000, 0, 0);
    EXPECT_ANY_THROW(Evaluate(wide, in));
}

TEST(GShadingFunctionAdapter, JoinsTheOutputs) {
    Sine sine;
    GShadingFunctionAdapter single({&sine});
    EXPECT_EQ(single.GetOutputCount(), 2);
    GSampledFunction first;
    Set(first, {0, 1}, {2}, {0, 255});
    GSampledFunction second;
    Set(second, {0, 1}, {2}, {255, 0});
    GShadingFunctionAdapter both({&first, &second});
    GArray<double> out;
    both.Evaluate({0.25}, out);
    EXPECT_EQ(out, (GArray<double>{0.25, 0.75}));
    EXPECT_EQ(both.GetOutputCount(), 2);
    EXPECT_EQ(both.GetRange(), nullptr);
}

TEST(GSampleDecoder, DecodesAndEncodes) {
    GArray<double> values = {255, 0};
    GSampleDecoder({0, 1, 1, 0}, 8).Decode(values);
    EXPECT_EQ(values, (GArray<double>{1, 1}));
    values = {4294967295.0};
    GSampleDecoder({0, 1}, 32).Decode(values);
    EXPECT_EQ(values[0], 1);
    GArray<uint32_t> samples;
    GSampleEncoder({0, 1, 0, 1, 0, 0, 0, 1}, 8).Encode({1, 0.999, 5, -3}, samples);
    EXPECT_EQ(samples, (GArray<uint32_t>{255, 254, 0, 0}));
}
