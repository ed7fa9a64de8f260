#include "colour/management/engines/BCMColorTable.h"

#include <algorithm>

#include "foundation/GLimits.h"

namespace {

constexpr uint32_t kNarrow = 0x6D667431, kWide = 0x6D667432;

// Where the parts of a table lie: 48 bytes of header, the numbers of entries in wide ones, then the samples.
struct Layout {
    uint32_t type;
    size_t offset = 48, sampleSize = 1, inputEntries = 256, outputEntries = 256;
    size_t inputs = 0, outputs = 0, points = 1;

    explicit Layout(GCProfileBytes tag) : type(GCReadUInt32(tag, 0)) {
        if (tag.size() < 12) return;
        inputs = tag[8], outputs = tag[9];
        for (size_t i = 0; i < std::min<size_t>(inputs, 4); ++i) points *= tag[10];
        if (type != kWide) return;
        offset = 52, sampleSize = 2;
        inputEntries = GCReadUInt16(tag, 48), outputEntries = GCReadUInt16(tag, 50);
    }
};

using Point = BCMColorTable::Point;

// The way through the grid from the point below a colour to the one above it, along the edge of the largest fraction
// first, and how much of the colour lies at each of its four points.
class Tetrahedron {
  public:
    Tetrahedron(const int32_t* steps, const float* fractions) {
        int32_t a = 0, b = 1, c = 2;
        if (fractions[a] < fractions[b]) std::swap(a, b);
        if (fractions[b] < fractions[c]) std::swap(b, c);
        if (fractions[a] < fractions[b]) std::swap(a, b);
        second_ = steps[a], third_ = second_ + steps[b], last_ = third_ + steps[c];
        weights_ = Point{1 - fractions[a], fractions[a] - fractions[b], fractions[b] - fractions[c], fractions[c]};
    }
    Point Mix(const Point* first) const {
        return first[0] * weights_[0] + first[second_] * weights_[1] + first[third_] * weights_[2] +
               first[last_] * weights_[3];
    }

  private:
    int32_t second_, third_, last_;
    Point weights_;
};

// The matrix before the tables is for colours in XYZ; others have the identity.
bool HasMatrix(GCProfileBytes tag) {
    for (size_t i = 0; i < 9; ++i) {
        if (GCReadUInt32(tag, 12 + 4 * i) != (i % 4 == 0 ? 0x10000u : 0)) return true;
    }
    return false;
}

}  // namespace

bool BCMColorTable::Accepts(GCProfileBytes tag, int32_t inputs, int32_t outputs) {
    const Layout layout(tag);
    if ((layout.type != kNarrow && layout.type != kWide) || tag.size() < layout.offset) return false;
    if (tag[8] != inputs || tag[9] != outputs || inputs < 3 || inputs > 4 || outputs < 3 || outputs > 4) return false;
    if (tag[10] < 2 || layout.inputEntries < 2 || layout.outputEntries < 2) return false;
    if (inputs == 3 && HasMatrix(tag)) return false;
    if (layout.points > kMaxProfileBlock / sizeof(Point)) return false;
    const size_t samples =
        layout.inputs * layout.inputEntries + layout.points * layout.outputs + layout.outputs * layout.outputEntries;
    return (tag.size() - layout.offset) / layout.sampleSize >= samples;
}

BCMColorTable::BCMColorTable(GCProfileBytes tag)
    : isWide_(GCReadUInt32(tag, 0) == kWide), inputs_(tag[8]), outputs_(tag[9]), last_(tag[10] - 1) {
    const Layout layout(tag);
    size_t offset = layout.offset;
    const auto next = [&] {
        const uint8_t* sample = &tag[offset];
        offset += layout.sampleSize;
        return static_cast<uint16_t>(sample[0] << 8 | sample[layout.sampleSize - 1]);
    };
    const auto readCurves = [&](std::vector<BCMSamples>& curves, size_t count, size_t entries) {
        for (size_t i = 0; i < count; ++i) {
            std::vector<float> values(entries);
            for (float& value : values) value = static_cast<float>(next()) / 65535;
            curves.emplace_back(std::move(values));
        }
    };
    readCurves(inputCurves_, inputs_, layout.inputEntries);
    int32_t stride = 1;
    for (size_t i = inputs_; i-- > 0; stride *= last_ + 1) strides_[i] = stride;
    grid_.assign(layout.points, Point{});
    for (Point& point : grid_) {
        for (size_t j = 0; j < outputs_; ++j) point[j] = static_cast<float>(next()) / 65535;
    }
    readCurves(outputCurves_, outputs_, layout.outputEntries);
}

BCMColorTable::Point BCMColorTable::Evaluate(const float* values) const {
    return inputs_ == 4 ? EvaluateInputs<4>(values) : EvaluateInputs<3>(values);
}

template <size_t inputs>
BCMColorTable::Point BCMColorTable::EvaluateInputs(const float* values) const {
    const Point* point = grid_.data();
    int32_t steps[inputs];
    float fractions[inputs];
#pragma GCC unroll 4
    for (size_t i = 0; i < inputs; ++i) {
        const float place = inputCurves_[i].At(values[i]) * static_cast<float>(last_);
        const int32_t below = std::min(static_cast<int32_t>(place), last_);
        fractions[i] = place - static_cast<float>(below);
        steps[i] = below < last_ ? strides_[i] : 0;
        point += below * strides_[i];
    }
    constexpr bool isInk = inputs == 4;
    const Tetrahedron tetrahedron(steps + isInk, fractions + isInk);
    Point result = tetrahedron.Mix(point);
    if constexpr (isInk) result += (tetrahedron.Mix(point + steps[0]) - result) * fractions[0];
    const auto curved = [&](size_t j) { return outputCurves_[j].At(std::min(result[j], 1.0f)); };
    return Point{curved(0), curved(1), curved(2), outputs_ > 3 ? curved(3) : 0};
}
