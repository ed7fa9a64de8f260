#include "colour/management/GCConverterFactory.h"

#include <gmock/gmock.h>

#include "colour/management/GCCIEConverters.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCDeviceConverters.h"
#include "colour/management/GCException.h"
#include "colour/management/GCReferenceSpaces.h"
#include "foundation/geometry/GFunction.h"
#include "foundation/messages/GException.h"

namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Colors = std::vector<double>;

GArray<double> Array(const Colors& values) {
    GArray<double> array;
    array.AppendRange(values.data(), static_cast<int32_t>(values.size()));
    return array;
}

Colors Apply(const GCConverterRef& converter, const Colors& color, const GCConverter::Functions& transfer = {},
             GFunction* removal = nullptr, GFunction* generation = nullptr) {
    GArray<double> out;
    converter->Convert(Array(color), transfer, removal, generation, out);
    return {out.begin(), out.end()};
}

// out = a * in + b
class Line : public GFunction {
  public:
    Line(double a, double b) : a_(a), b_(b) {}
    void Evaluate(const GArray<double>& in, GArray<double>& out) override { out = {a_ * in[0] + b_}; }
    int32_t GetInputCount() override { return 1; }
    int32_t GetOutputCount() override { return 1; }
    int32_t GetDomainSize() override { return 0; }
    int32_t GetRangeSize() override { return 0; }
    const GArray<double>* GetDomain() override { return nullptr; }
    const GArray<double>* GetRange() override { return nullptr; }

  private:
    double a_, b_;
};

TEST(DeviceConverters, FollowTheFormulas) {
    const struct {
        GCConverterRef converter;
        Colors color, expected;
    } kCases[] = {
        {GMakeShared<GCGrayToRGB>(), {0.2, 0.7}, {0.2, 0.2, 0.2, 0.7, 0.7, 0.7}},
        {GMakeShared<GCGrayToCMYK>(), {0.2}, {0, 0, 0, 0.8}},
        {GMakeShared<GCRGBToGray>(), {1, 0.5, 0}, {0.595}},
        {GMakeShared<GCRGBToCMYK>(), {0.8, 0.5, 0.3}, {0, 0.3, 0.5, 0.2}},
        {GMakeShared<GCCMYKToGray>(), {0.2, 0.1, 0.3, 0.4}, {0.448}},
        {GMakeShared<GCCMYKToRGB>(), {0.2, 0.1, 0.9, 0.4}, {0.4, 0.5, 0}},
        {GMakeShared<GCCMYKToCMYK>(), {0.2, 0.1, 0.9, 0.4}, {0.2, 0.1, 0.9, 0.4}},
    };
    for (const auto& c : kCases) {
        EXPECT_THAT(Apply(c.converter, c.color), Pointwise(DoubleNear(1e-9), c.expected));
    }
    EXPECT_THROW(Apply(GMakeShared<GCRGBToGray>(), {0.1, 0.2}), GCException);
}

TEST(DeviceConverters, ApplyFunctions) {
    Line half(0.5, 0), invert(-1, 1), none(0, 0);
    EXPECT_THAT(Apply(GMakeShared<GCGrayToRGB>(), {0.2}, {&invert}), Pointwise(DoubleNear(1e-9), Colors{.8, .8, .8}));
    EXPECT_THAT(Apply(GMakeShared<GCRGBToRGB>(), {0.2, 0.2, 0.2}, {&half, nullptr, &invert, nullptr}),
                Pointwise(DoubleNear(1e-9), Colors{0.1, 0.2, 0.8}));
    // Functions of ink work on its complement: 0.4 of ink is 0.6 of light.
    EXPECT_THAT(Apply(GMakeShared<GCCMYKToCMYK>(), {0.4, 0, 0, 0}, {&half, nullptr, nullptr, nullptr}),
                Pointwise(DoubleNear(1e-9), Colors{0.7, 0, 0, 0}));
    EXPECT_THAT(Apply(GMakeShared<GCRGBToCMYK>(), {0.8, 0.5, 0.3}, {}, &none, &half),
                Pointwise(DoubleNear(1e-9), Colors{0.2, 0.5, 0.7, 0.1}));
}

// A chain's last step converts device colours too, but not those that the functions were made for.
TEST(MultiStepConverter, AppliesFunctionsToTheSourceOnly) {
    Line invert(-1, 1), none(0, 0);
    const GCConverterRef toGray = GMakeShared<GCRGBToGray>(), toInk = GMakeShared<GCGrayToCMYK>();
    EXPECT_THAT(Apply(GMakeShared<GCMultiStepConverter>(std::vector<GCConverterRef>{toGray, toInk}), {0.2, 0.2, 0.2},
                      {&invert}, &none, &none),
                Pointwise(DoubleNear(1e-9), Colors{0, 0, 0, 0.2}));
}

class Unmanaged : public testing::Test {
  protected:
    static Colors Convert(const GCColorSpace& from, const GCColorSpace& to, const Colors& color) {
        GCDefaultConverterFactory factory;
        return Apply(
            factory.CreateUnmanagedConverter({GCSourceObjectInfo(1, {}, from, true, nullptr, 0), to, nullptr, 0}),
            color);
    }

    const GArray<double> kD50{0.9642, 1, 0.82491}, kBlack{0, 0, 0};
    const GCLab lab_{kD50, kBlack, {0, 100, -100, 100, -100, 100}};
};

// The figures are those of the CIE's formulas, worked out by hand.
TEST_F(Unmanaged, CalibratedSpacesMeetInXYZ) {
    EXPECT_THAT(Convert(lab_, GCXYZ(), {50, 0, 0}), Pointwise(DoubleNear(1e-4), Colors{0.17758, 0.18419, 0.15194}));
    EXPECT_THAT(Convert(GCXYZ(), lab_, {0.17758, 0.18419, 0.15194}), Pointwise(DoubleNear(0.02), Colors{50, 0, 0}));
    EXPECT_THAT(Convert(GCCalGray(kD50, kBlack, 2), GCXYZ(), {0.5}),
                Pointwise(DoubleNear(1e-6), Colors{0.24105, 0.25, 0.2062275}));
    // Seen in another light, white stays white.
    const GCCalGray daylight({0.9505, 1, 1.089}, kBlack, 2), candle({1.1, 1, 0.35}, kBlack, 2);
    for (const GCCalGray* space : {&daylight, &candle}) {
        EXPECT_THAT(Convert(*space, GCXYZ(), {1}), Pointwise(DoubleNear(0.002), Colors{0.9642, 1, 0.82491}));
    }
}

TEST_F(Unmanaged, BlueStaysBlueHoweverDaylightIsRounded) {
    for (const GArray<double>& whitePoint : {Array({0.9505, 1, 1.089}), Array({0.95043, 1, 1.09})}) {
        const GCCalRGB space(whitePoint, kBlack, {2.2, 2.2, 2.2},
                             {0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505});
        EXPECT_THAT(Convert(space, GCDeviceRGB(), {0, 0, 1}), Pointwise(DoubleNear(0.05), Colors{0, 0, 1}));
    }
}

TEST_F(Unmanaged, EverySpaceLeadsToEveryOther) {
    const GCCalGray calGray(kD50, kBlack, 2.2);
    const GCCalRGB calRGB(kD50, kBlack, {2.2, 2.2, 2.2},
                          {0.4852, 0.2502, 0.0227, 0.3489, 0.6977, 0.1163, 0.1303, 0.0521, 0.6861});
    const GCDeviceGray gray;
    const GCDeviceRGB rgb;
    const GCDeviceCMYK cmyk;
    const GCXYZ xyz;
    const std::pair<const GCColorSpace&, Colors> whites[] = {{gray, {1}},          {rgb, {1, 1, 1}},
                                                             {cmyk, {0, 0, 0, 0}}, {calGray, {1}},
                                                             {calRGB, {1, 1, 1}},  {xyz, {0.9642, 1, 0.82491}},
                                                             {lab_, {100, 0, 0}}};
    for (const auto& [from, white] : whites) {
        for (const auto& [to, expected] : whites) {
            const double tolerance = to.GetKind() == GCSpaceKind::Lab ? 1 : 0.01;
            EXPECT_THAT(Convert(from, to, white), Pointwise(DoubleNear(tolerance), expected))
                << static_cast<int>(from.GetKind()) << " to " << static_cast<int>(to.GetKind());
        }
    }
}

TEST(ConversionInfo, ClampsWholeColors) {
    GCObjectInfo info(1, Array({2, -1, 0.5, 0.1, 0.2, 9}), GCDeviceRGB(), nullptr, 0);
    info.ClampComponents();
    EXPECT_EQ(info.GetComponents(), Array({1, 0, 0.5, 0.1, 0.2, 1}));
}

TEST(CIEConverters, LeaveTheOutputWhenTheInputIsNoWholeColor) {
    GArray<double> output{7};
    EXPECT_THROW(GCXYZToCalRGB(GCGetD50RGB()).Convert({1, 1}, {}, nullptr, nullptr, output), GException);
    EXPECT_EQ(output, GArray<double>{7});
}

}  // namespace
