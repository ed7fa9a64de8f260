#include "renderer/inks/GprColorContext.h"

#include <gmock/gmock.h>

#include "colour/management/GCCallbackConverter.h"
#include "colour/management/GCTestSettings.h"
#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GTestColors.h"
#include "colour/spaces/functions/GOFunction.h"
#include "model/document/GOObjectFactory.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/inks/GprProfileCache.h"
#include "renderer/pixels/GprPixelRow.h"

namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Space = GSharedObject<GOColorSpaceResource>;
using Colors = std::vector<double>;

// A page in DeviceRGB that uses one spot colour, with the profiles that lie beside the programs.
class ColorContext : public testing::Test {
  protected:
    ColorContext() {
        GCColorManipulation& colors = *GCGetColorManipulation();
        colors.SetBlackPointCompensation(true);
        for (const auto& [family, name] :
             {std::pair(GCColorFamily::Gray, "Gray"), std::pair(GCColorFamily::RGB, "RGB"),
              std::pair(GCColorFamily::CMYK, "CMYK"), std::pair(GCColorFamily::Lab, "Lab")}) {
            for (const bool source : {false, true}) {
                colors.SetDefaultProfilePath(family, GCTestSettings::GetProfilePath(name), source, true);
                colors.SetDefaultProfilePath(family, GCTestSettings::GetProfilePath(name), source, false);
                colors.SetDefaultProfileState(family, source, GCProfileState::Set, true);
                colors.SetDefaultProfileState(family, source, GCProfileState::Set, false);
            }
        }
        GOColorInfoReport report(GOColorInfoReport::kSpaces);
        report.AddSpace(*orange_.GetSpace());
        context_.space = Space(GOObjectFactory::Get()->GetDeviceRGB());
        context_.isOutputSpace = true;
        context_.colorants = GMakeShared<GprColorantMap>(report);
        context_.profiles = std::make_shared<GprProfileCache>();
        settings_.kind = GprPaintSettings::kPath;
        settings_.managed = true;
        settings_.intent = 3;
    }

    GprPaintColor Convert(const char* space, const GArray<double>& color) {
        GTestObject object(space, kObjects);
        const GOColor own(object.GetSpace(), std::make_unique<GOColorNValue>(color));
        return context_.ConvertPaintColor(*own.GetValue(), Space(own.GetColorSpace()), false, settings_);
    }

    static constexpr char kObjects[] =
        "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 0.5 1 0] >> endobj\n"
        "7 0 obj << /N 3 /Length @ >> stream\nnot a profile\nendstream endobj\n"
        "8 0 obj << /N 2 /Length @ >> stream\nnot a profile\nendstream endobj\n";

    GCTestSettings start_;
    GTestObject orange_{"[/Separation /Orange /DeviceCMYK 6 0 R]", kObjects};
    GprColorContext context_;
    GprPaintSettings settings_;
};

TEST_F(ColorContext, FindsTheWayOfEverySpace) {
    const struct {
        const char* space;
        GArray<double> color;
        Colors process;  // of 255
        double spot = 0;
    } kCases[] = {
        {"/DeviceRGB", {0.2, 0.4, 0.6}, {51, 102, 153}},
        {"/DeviceGray", {0.2}, {51, 51, 51}},
        {"[/ICCBased 7 0 R]", {0.2, 0.4, 0.6}, {51, 102, 153}},  // with a broken profile
        {"/DeviceCMYK", {0, 0, 0, 1}, {0, 0, 0}},                // neutral, so by formula
        {"/DeviceCMYK", {0, 0.5, 1, 0}, {243.7, 146.3, 0}},      // through profiles
        {"[/Lab << /WhitePoint [0.9642 1 0.8249] /Range [-128 127 -128 127] >>]", {60, 40, -30}, {193.2, 117.1, 198.6}},
        {"[/CalGray << /WhitePoint [0.9505 1 1.089] /Gamma 1 >>]", {0.2140}, {127.5, 127.5, 127.5}},
        {"[/Indexed /DeviceRGB 1 <000000336699>]", {1.7}, {51, 102, 153}},
        {"[/Separation /All /DeviceGray 6 0 R]", {0.2}, {204, 204, 204}, 0.2},
        {"[/Separation /None /DeviceGray 6 0 R]", {0.2}, {255, 255, 255}},
        {"[/Separation /Orange /DeviceCMYK 6 0 R]", {0.7}, {255, 255, 255}, 0.7},
        {"[/Separation /Unheard /DeviceCMYK 6 0 R]", {1}, {243.7, 146.3, 0}},  // without a channel
    };
    for (const auto& c : kCases) {
        GprPaintColor result = Convert(c.space, c.color);
        for (double& value : result.process) value *= 255;
        EXPECT_THAT(result.process, Pointwise(DoubleNear(0.6), c.process)) << c.space;
        EXPECT_THAT(result.spots, testing::ElementsAre(DoubleNear(c.spot, 1e-9))) << c.space;
    }
}

struct HostColors : GCCallbackChangeColor {
    int32_t ChangeColor(const GCConversionInfo& info, const GArray<double>&, GArray<double>& output) override {
        heard += std::to_string(info.GetSource().GetKind()) + (info.GetSource().IsFill() ? "f " : "s ");
        output = {0, 0, 0};
        return 0;
    }
    std::string heard;
};

TEST_F(ColorContext, TellsTheHostWhatIsPainted) {
    HostColors host;
    GCSetColorCallback(&host);
    GCSetConverterFactory(std::make_unique<GCCallbackConverterFactory>());
    for (const bool fill : {true, false}) {
        for (const int32_t kind : {GprPaintSettings::kPath, GprPaintSettings::kText}) {
            settings_.kind = kind;
            settings_.fill = fill;
            Convert("/DeviceCMYK", {0, 0.5, 1, 0});
        }
    }
    GCSetColorCallback(nullptr);
    EXPECT_EQ(host.heard, "1f 2f 1s 2s ");
}

// Rows have to get the colours that single ones get.
TEST_F(ColorContext, ConvertsRowsLikeColors) {
    const struct {
        const char* space;
        GArray<double> colors;
    } kCases[] = {
        {"/DeviceRGB", {0.2, 0.4, 0.6, 1, 0, 0}},
        {"/DeviceGray", {0.2, 0.9}},
        {"/DeviceCMYK", {0, 0.5, 1, 0, 0.3, 0.1, 0.2, 0.1}},
        {"[/Separation /Orange /DeviceCMYK 6 0 R]", {0.7, 0.1}},
        {"[/Separation /Cyan /DeviceCMYK 6 0 R]", {0.7, 0.1}},
        {"[/Separation /Unheard /DeviceCMYK 6 0 R]", {1, 0.5}},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.space);
        GTestObject object(c.space, kObjects);
        const Space space(object.GetSpace());
        GprColorContext source = context_;
        source.space = space;
        source.isOutputSpace = false;
        GprPixelRow row;
        row.Prepare(0, 2, source);
        Colors expected;
        for (int32_t i = 0; i < 2; ++i) {
            const int32_t count = c.colors.GetCount() / 2;
            GArray<double> color;
            color.AppendRange(c.colors.GetData() + i * count, count);
            for (int32_t j = 0; j < count; ++j) row.samples[static_cast<size_t>(i * (count + 1) + j)] = color[j];
            const GprPaintColor single = context_.ConvertPaintColor(GOColorNValue(color), space, false, settings_);
            expected.insert(expected.end(), single.process.begin(), single.process.end());
            expected.insert(expected.end(), single.spots.begin(), single.spots.end());
        }
        const auto converter = context_.CreateConverter(space, false, settings_);
        context_.ConvertRow(row, settings_, converter.Get());
        EXPECT_THAT(row.samples, Pointwise(DoubleNear(1e-6), expected));
    }
}

TEST_F(ColorContext, NeedsNoProfilesForScreenColors) {
    Convert("/DeviceRGB", {0.2, 0.4, 0.6});
    Convert("/DeviceGray", {0.2});
    EXPECT_FALSE(context_.CreateConverter(context_.space, false, settings_));
    for (const auto family : {GCColorFamily::Gray, GCColorFamily::RGB, GCColorFamily::CMYK}) {
        EXPECT_FALSE(GCGetColorManipulation()->GetDefaultProfile(family, true, true)->IsLoaded());
    }
}

TEST_F(ColorContext, RefusesColorsWithoutMeaning) {
    EXPECT_THROW(Convert("[/ICCBased 8 0 R]", {0.2, 0.4}), GException);
}

}  // namespace
