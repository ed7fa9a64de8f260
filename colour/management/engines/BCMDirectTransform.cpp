#include "colour/management/engines/BCMDirectTransform.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/memory/GBigEndian.h"

namespace {

using XYZ = BCMColorTable::Point;

constexpr XYZ kWhite = {0.9642f, 1, 0.8249f};
// What version 4 takes for the black of a print.
constexpr XYZ kPerceptualBlack = {0.00336f, 0.0034731f, 0.00287f};
constexpr int32_t kSamples = 1024;

// Tables into and out of the connection space, by intent; A2B0 and B2A0 serve where another is missing.
constexpr uint32_t kToPCS[] = {GFourCharacters("A2B0"), GFourCharacters("A2B1"), GFourCharacters("A2B2")};
constexpr uint32_t kFromPCS[] = {GFourCharacters("B2A0"), GFourCharacters("B2A1"), GFourCharacters("B2A2")};
// Those of floating point, which go before all others.
constexpr uint32_t kFloatTables[] = {GFourCharacters("D2B0"), GFourCharacters("D2B1"), GFourCharacters("D2B2"),
                                     GFourCharacters("B2D0"), GFourCharacters("B2D1"), GFourCharacters("B2D2")};

template <size_t count>
bool HasAny(const BCMEngineProfile& profile, const uint32_t (&tags)[count]) {
    return std::any_of(tags, tags + count, [&](uint32_t tag) { return !profile.FindTag(tag).empty(); });
}

GCProfileBytes FindTable(const BCMEngineProfile& profile, const uint32_t* tags, int32_t intent) {
    const GCProfileBytes tag = profile.FindTag(tags[intent]);
    return tag.empty() ? profile.FindTag(tags[0]) : tag;
}

// A table that changes nothing has the form in which LittleCMS writes it: three curves that are straight lines.
bool IsIdentity(GCProfileBytes tag) {
    if (tag.size() < 80 || GCReadUInt32(tag, 0) != GFourCharacters("mAB ") || GCReadUInt32(tag, 12) != 32) return false;
    for (size_t part = 16; part < 32; part += 4) {
        if (GCReadUInt32(tag, part) != 0) return false;
    }
    for (size_t curve = 32; curve < 80; curve += 16) {
        BCMToneCurve line;
        if (!line.Read(tag.subspan(curve, 16)) || line != BCMToneCurve()) return false;
    }
    return true;
}

XYZ LabToXYZ(float l, float a, float b) {
    const float y = (l + 16) * (1.0f / 116);
    const XYZ f = {y + a * (1.0f / 500), y, y - b * (1.0f / 200)};
    return kWhite * (f > 6.0f / 29 ? f * f * f : (f - 4.0f / 29) * (108.0f / 841));
}

XYZ TableToXYZ(const BCMColorTable& table, bool leadsToLab, const float* color) {
    const BCMColorTable::Point t = table.Evaluate(color);
    constexpr float kXYZ = 65535.0f / 32768, kWideL = 65535 / 652.8f, kWideA = 65535 / 256.0f;
    if (!leadsToLab) return XYZ{t[0] * kXYZ, t[1] * kXYZ, t[2] * kXYZ};
    if (!table.IsWide()) return LabToXYZ(t[0] * 100, t[1] * 255 - 128, t[2] * 255 - 128);
    return LabToXYZ(t[0] * kWideL, t[1] * kWideA - 128, t[2] * kWideA - 128);
}

// Black is neutral and at most a middle gray.
XYZ NeutralBlack(const XYZ& color) {
    constexpr float kMiddle = 0.1841865f;  // L is 50
    const float y = std::min(std::max(color[1], 0.0f), kMiddle);
    return XYZ{kWhite[0] * y, y, kWhite[2] * y};
}

template <class Function>
BCMSamples Sample(Function function) {
    std::vector<float> values;
    for (int32_t i = 0; i <= kSamples; ++i) {
        values.push_back(static_cast<float>(std::clamp(function(i * 1.0 / kSamples), 0.0, 1.0)));
    }
    return BCMSamples(std::move(values));
}

BCMSamples SampleLight(const BCMToneCurve& curve) {
    return Sample([&](double x) { return curve.Evaluate(x); });
}

BCMSamples SampleDevice(const BCMToneCurve& curve) {
    return Sample([&](double root) { return curve.Invert(root * root); });
}

// Most profiles have one curve for all channels.
template <class Function>
std::vector<BCMSamples> SampleAll(const std::vector<BCMToneCurve>& curves, Function sample) {
    std::vector<BCMSamples> all;
    for (size_t i = 0; i < curves.size(); ++i) {
        all.push_back(i > 0 && curves[i] == curves[0] ? all[0] : sample(curves[i]));
    }
    return all;
}

// Both matrices column by column.
bool InvertMatrix(const std::array<XYZ, 3>& matrix, std::array<XYZ, 3>& inverse) {
    const auto cross = [](const XYZ& a, const XYZ& b) {
        return XYZ{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
    };
    const XYZ rows[] = {cross(matrix[1], matrix[2]), cross(matrix[2], matrix[0]), cross(matrix[0], matrix[1])};
    const float determinant = matrix[0][0] * rows[0][0] + matrix[0][1] * rows[0][1] + matrix[0][2] * rows[0][2];
    if (!(std::abs(determinant) > 1e-6f)) return false;
    for (size_t i = 0; i < 3; ++i) {
        for (size_t j = 0; j < 3; ++j) inverse[j][i] = rows[i][j] / determinant;
    }
    return true;
}

// The darkest print of all inks together as the perceptual intent makes it; nothing for tables of other forms.
std::optional<XYZ> FindPrintedBlack(const BCMEngineProfile& profile, const BCMColorTable& table) {
    if (profile.FindTag(kToPCS[0]).empty()) return XYZ{};
    const GCProfileBytes tag = profile.FindTag(kFromPCS[0]);
    if (!BCMColorTable::Accepts(tag, 3, 4)) return {};
    const BCMColorTable inks(tag);
    // Version 4 moves black to its own on the way in; this is the Lab of kPerceptualBlack.
    const XYZ lab = profile.GetVersion() >= 4 ? XYZ{3.1372f, 0.0454f, -0.0095f} : XYZ{};
    const float lightness = inks.IsWide() ? 652.8f / 65535 : 1 / 100.0f,
                step = inks.IsWide() ? 256 / 65535.0f : 1 / 255.0f;
    const float black[] = {lab[0] * lightness, (lab[1] + 128) * step, (lab[2] + 128) * step};
    const BCMColorTable::Point ink = inks.Evaluate(black);
    const float color[] = {ink[0], ink[1], ink[2], ink[3]};
    return NeutralBlack(TableToXYZ(table, true, color));
}

}  // namespace

bool BCMDirectTransform::ReadShaper(const BCMEngineProfile& profile, Shaper& shaper) {
    constexpr uint32_t kCurves[] = {GFourCharacters("rTRC"), GFourCharacters("gTRC"), GFourCharacters("bTRC")};
    constexpr uint32_t kPrimaries[] = {GFourCharacters("rXYZ"), GFourCharacters("gXYZ"), GFourCharacters("bXYZ")};
    if (profile.GetConnectionSpace() != BCMColorSpace::XYZ || HasAny(profile, kFloatTables)) return false;
    if (profile.GetColorSpace() == BCMColorSpace::Gray) {
        shaper.curves.resize(1);
        shaper.primaries = {kWhite};
        return shaper.curves[0].Read(profile.FindTag(GFourCharacters("kTRC")));
    }
    if (profile.GetColorSpace() != BCMColorSpace::RGB) return false;
    shaper.curves.resize(3);
    for (size_t i = 0; i < 3; ++i) {
        const GArray<double> primary = GCReadXYZ(profile.FindTag(kPrimaries[i]));
        if (primary.IsEmpty() || !shaper.curves[i].Read(profile.FindTag(kCurves[i]))) return false;
        for (int32_t j = 0; j < 3; ++j) shaper.primaries[i][j] = static_cast<float>(primary[j]);
    }
    return true;
}

bool BCMDirectTransform::CanRead(const BCMEngineProfile& profile) {
    const GCProfileBytes table = profile.FindTag(kToPCS[0]);
    Shaper shaper;
    return table.empty()
               ? ReadShaper(profile, shaper)
               : BCMColorTable::Accepts(table, profile.GetChannelCount(), 3) && !HasAny(profile, kFloatTables);
}

bool BCMDirectTransform::SetSource(const BCMEngineProfile& profile, int32_t intent) {
    const BCMColorSpace space = profile.GetColorSpace(), connection = profile.GetConnectionSpace();
    inputs_ = static_cast<size_t>(profile.GetChannelCount());
    const uint32_t kind = profile.GetDeviceClass();
    if (kind == GFourCharacters("link") || kind == GFourCharacters("nmcl")) return false;
    const GCProfileBytes tag = FindTable(profile, kToPCS, intent);
    if (space == connection) {
        source_ = space == BCMColorSpace::Lab ? Source::Lab : Source::XYZ;
        return IsIdentity(tag);
    }
    if (tag.empty()) {
        Shaper shaper;
        if (!ReadShaper(profile, shaper)) return false;
        toLight_ = SampleAll(shaper.curves, SampleLight);
        primaries_ = shaper.primaries;
        return true;
    }
    leadsToLab_ = connection == BCMColorSpace::Lab;
    if (!leadsToLab_ && connection != BCMColorSpace::XYZ) return false;
    if (space != BCMColorSpace::RGB && space != BCMColorSpace::CMYK) return false;
    if (HasAny(profile, kFloatTables) || !BCMColorTable::Accepts(tag, profile.GetChannelCount(), 3)) return false;
    table_ = std::make_unique<BCMColorTable>(tag);
    source_ = Source::Table;
    return true;
}

BCMDirectTransform::XYZ BCMDirectTransform::ToXYZ(const float* color) const {
    switch (source_) {
        case Source::Table:
            return TableToXYZ(*table_, leadsToLab_, color);
        case Source::Lab:
            return LabToXYZ(color[0], color[1], color[2]);
        case Source::XYZ:
            return XYZ{color[0], color[1], color[2]};
        case Source::Shaper:
            break;
    }
    XYZ result{};
    for (size_t i = 0; i < inputs_; ++i) result += toLight_[i].At(color[i]) * primaries_[i];
    return result;
}

std::optional<BCMDirectTransform::XYZ> BCMDirectTransform::FindSourceBlack(const BCMEngineProfile& profile,
                                                                           int32_t intent) const {
    if (source_ == Source::Lab || source_ == Source::XYZ) return XYZ{};
    const bool isCMYK = profile.GetColorSpace() == BCMColorSpace::CMYK;
    if (table_ && intent != kBCMRelative && profile.GetVersion() >= 4) return kPerceptualBlack;
    if (isCMYK && intent == kBCMRelative && profile.GetDeviceClass() == GFourCharacters("prtr")) {
        return leadsToLab_ ? FindPrintedBlack(profile, *table_) : std::nullopt;
    }
    const float ink = isCMYK ? 1 : 0, black[] = {ink, ink, ink, ink};
    return NeutralBlack(ToXYZ(black));
}

std::unique_ptr<BCMDirectTransform> BCMDirectTransform::Create(const BCMEngineProfile& source,
                                                               const BCMEngineProfile& screen, int32_t intent,
                                                               bool blackPointCompensation) {
    Shaper shaper;
    if (intent < kBCMPerceptual || intent > kBCMSaturation || screen.GetColorSpace() != BCMColorSpace::RGB)
        return nullptr;
    if (HasAny(screen, kFromPCS) || !ReadShaper(screen, shaper)) return nullptr;
    auto transform = std::make_unique<BCMDirectTransform>();
    if (!transform->SetSource(source, intent) || !InvertMatrix(shaper.primaries, transform->toScreen_)) return nullptr;
    transform->toDevice_ = SampleAll(shaper.curves, SampleDevice);

    // Version 4 always compensates, except for colorimetric intents.
    if (!blackPointCompensation && (intent == kBCMRelative || screen.GetVersion() < 4)) return transform;
    const std::optional<XYZ> from = transform->FindSourceBlack(source, intent);
    if (!from) return nullptr;
    XYZ to{};
    for (size_t i = 0; i < 3; ++i) {
        const auto light = static_cast<float>(shaper.curves[i].Evaluate(0));
        for (size_t j = 0; j < 3; ++j) to[j] += light * shaper.primaries[i][j];
    }
    transform->MoveBlack(*from, NeutralBlack(to));
    return transform;
}

// White stays where it is.
void BCMDirectTransform::MoveBlack(const XYZ& from, const XYZ& to) {
    for (size_t j = 0; j < 3; ++j) {
        const float room = kWhite[j] - from[j];
        for (size_t i = 0; i < 3; ++i) {
            offset_[i] += toScreen_[j][i] * kWhite[j] * (to[j] - from[j]) / room;
            toScreen_[j][i] *= (kWhite[j] - to[j]) / room;
        }
    }
}

void BCMDirectTransform::Convert(int64_t count, const double* input, double* output) const {
    const bool isLab = source_ == Source::Lab;
    const double low[] = {0, isLab ? -128.0 : 0, isLab ? -128.0 : 0, 0};
    const double high = isLab ? 127 : source_ == Source::XYZ ? 2 : 1;
    for (int64_t n = 0; n < count; ++n, input += inputs_, output += 3) {
        // Pictures have plain areas.
        if (n > 0 && std::equal(input, input + inputs_, input - inputs_)) {
            std::copy_n(output - 3, 3, output);
            continue;
        }
        float color[4] = {};
        for (size_t i = 0; i < inputs_; ++i) {
            color[i] = static_cast<float>(input[i] > low[i] ? std::min(input[i], high) : low[i]);
        }
        const XYZ xyz = ToXYZ(color);
        XYZ light = toScreen_[0] * xyz[0] + toScreen_[1] * xyz[1] + toScreen_[2] * xyz[2] + offset_;
        light = light > 0 ? light : XYZ{};
        light = light < 1 ? light : XYZ{1, 1, 1, 1};
        for (size_t i = 0; i < 3; ++i) output[i] = toDevice_[i].At(std::sqrt(light[i]));
    }
}
