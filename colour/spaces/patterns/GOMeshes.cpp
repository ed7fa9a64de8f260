#include "colour/spaces/patterns/GOMeshes.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "filters/bits/GBitReader.h"
#include "foundation/GGuards.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

constexpr uint64_t Widths(std::initializer_list<int> widths) {
    uint64_t set = 0;
    for (int width : widths) set |= uint64_t{1} << width;
    return set;
}

GArray<double> Mix(const GArray<double>& a, const GArray<double>& b, double t) {
    GArray<double> result;
    for (int32_t i = 0; i < a.GetCount(); ++i) result.Append(a[i] + t * (b[i] - a[i]));
    return result;
}

GPoint Mix(const GPoint& a, const GPoint& b, double t) {
    return {a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)};
}

int32_t ReadWidth(const GADict& dict, const char* key, uint64_t allowed) {
    const int32_t width = dict.GetNumber(GNameKey(key)).GetInt();
    if (width < 1 || width > 32 || !(allowed >> width & 1)) throw GAExWrongObjectType();
    return width;
}

}  // namespace

GOMeshWidths GOReadMeshWidths(const GADict& dict, bool hasFlags) {
    GOMeshWidths widths;
    if (hasFlags) widths.flag = ReadWidth(dict, "BitsPerFlag", Widths({2, 4, 8}));
    widths.coordinate = ReadWidth(dict, "BitsPerCoordinate", Widths({1, 2, 4, 8, 12, 16, 24, 32}));
    widths.component = ReadWidth(dict, "BitsPerComponent", Widths({1, 2, 4, 8, 12, 16}));
    return widths;
}

GOMeshImp::GOMeshImp(const GAObject& object, bool hasFlags) : GOShadingImp(object.ToStream()), hasFlags_(hasFlags) {}

void GOMeshImp::Load() {
    if (loaded_) return;
    widths_ = GOReadMeshWidths(GetDict(), hasFlags_);
    decode_ = GOReadNumbers(GetDict().GetArray(GNameKey("Decode")));
    numbersPerColor_ = GetFunctions().IsEmpty() ? GetColorSpace()->GetComponentCount() : 1;
    if (decode_.GetCount() < 4 + 2 * int64_t{numbersPerColor_}) throw GAExWrongObjectType();
    GAReadUpToDamage(*GetPDFObject().ToStream().GetStream(true), data_);
    loaded_ = true;
}

bool GOMeshImp::GetBounds(GRect& bounds) {
    const GArray<double> decode = GOReadNumbers(GetDict().GetArray(GNameKey("Decode")));
    if (decode.GetCount() < 4) throw GAExWrongObjectType();
    bounds = {std::min(decode[0], decode[1]), std::min(decode[2], decode[3]), std::max(decode[0], decode[1]),
              std::max(decode[2], decode[3])};
    constexpr double kPoint = 1.6e-8;
    if (bounds == GRect()) bounds = {-kPoint, -kPoint, kPoint, kPoint};
    return true;
}

double GOMeshImp::ReadNumber(GBitReader& reader, int32_t bits, int32_t range) const {
    uint32_t value;
    reader.Read(bits, value);
    const double low = decode_[2 * range], high = decode_[2 * range + 1];
    return low + (high - low) * value / (std::ldexp(1.0, bits) - 1);
}

// Flags have values up to 3, however wide they are.
uint32_t GOMeshImp::ReadFlag(GBitReader& reader) const {
    uint32_t flag;
    reader.Read(widths_.flag, flag);
    return flag & 3;
}

GPoint GOMeshImp::ReadPoint(GBitReader& reader) const {
    const double x = ReadNumber(reader, widths_.coordinate, 0);
    return {x, ReadNumber(reader, widths_.coordinate, 1)};
}

GArray<double> GOMeshImp::ReadColor(GBitReader& reader) const {
    GArray<double> color;
    for (int32_t i = 0; i < numbersPerColor_; ++i) color.Append(ReadNumber(reader, widths_.component, 2 + i));
    return color;
}

bool GOMeshImp::PaintNumbers(const GArray<double>& numbers, GOColorValue& color) {
    if (!GetFunctions().IsEmpty()) return Paint(numbers, color);
    color.Assign(GOColorNValue(numbers));
    return true;
}

// Looks for a point among triangles.
class GOTriangleMeshImp::Search {
  public:
    Search(const GPoint& point, bool extend) : point_(point), extend_(extend) {}

    void Add(const Vertex& a, const Vertex& b, const Vertex& c) {
        const GPoint corners[] = {a.point, b.point, c.point};
        if (GIsPointInPolygon(point_.x, point_.y, corners, 3)) {
            inside_ = Interpolate(a, b, c);
        } else if (extend_) {
            AddEdge(a, b);
            AddEdge(b, c);
            AddEdge(c, a);
        }
    }
    // Null when the point is nowhere.
    const GArray<double>* GetColor() const { return inside_ ? &*inside_ : nearest_ ? &*nearest_ : nullptr; }

  private:
    GArray<double> Interpolate(const Vertex& a, const Vertex& b, const Vertex& c) const {
        const GPoint ab{b.point.x - a.point.x, b.point.y - a.point.y}, ac{c.point.x - a.point.x, c.point.y - a.point.y},
            ap{point_.x - a.point.x, point_.y - a.point.y};
        const double area = ab.x * ac.y - ac.x * ab.y;
        if (area == 0) return a.color;
        const double toB = (ap.x * ac.y - ac.x * ap.y) / area, toC = (ab.x * ap.y - ap.x * ab.y) / area;
        GArray<double> result;
        for (int32_t i = 0; i < a.color.GetCount(); ++i) {
            result.Append(a.color[i] + toB * (b.color[i] - a.color[i]) + toC * (c.color[i] - a.color[i]));
        }
        return result;
    }
    void AddEdge(const Vertex& a, const Vertex& b) {
        const double dx = b.point.x - a.point.x, dy = b.point.y - a.point.y, length = dx * dx + dy * dy;
        const double along = (point_.x - a.point.x) * dx + (point_.y - a.point.y) * dy;
        const double t = length > 0 ? GClamp(along / length, 0, 1) : 0;
        const GPoint foot = Mix(a.point, b.point, t);
        const double distance = std::hypot(foot.x - point_.x, foot.y - point_.y);
        if (nearest_ && distance >= distance_) return;
        distance_ = distance;
        nearest_ = Mix(a.color, b.color, t);
    }

    const GPoint point_;
    const bool extend_;
    std::optional<GArray<double>> inside_, nearest_;
    double distance_ = 0;
};

bool GOTriangleMeshImp::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) {
    Load();
    GMemoryInStream stream(GetData());
    GBitReader reader(&stream);
    Search search(point, extend);
    Walk(reader, search);
    const GArray<double>* found = search.GetColor();
    return found ? PaintNumbers(*found, color) : PaintBackground(color);
}

GOMeshImp::Vertex GOTriangleMeshImp::ReadVertex(GBitReader& reader) const {
    Vertex vertex;
    vertex.point = ReadPoint(reader);
    vertex.color = ReadColor(reader);
    reader.AlignToByte();
    return vertex;
}

void GOShadingImpType4::Walk(GBitReader& reader, Search& search) const {
    std::vector<Vertex> triangle;
    while (reader.HasBits(1)) {
        const uint32_t flag = ReadFlag(reader);
        if (triangle.size() == 3 && flag == 0) triangle.clear();
        if (triangle.size() == 3) triangle.erase(triangle.begin() + (flag == 1 ? 0 : 1));
        triangle.push_back(ReadVertex(reader));
        if (triangle.size() == 3) search.Add(triangle[0], triangle[1], triangle[2]);
    }
}

void GOShadingImpType5::Walk(GBitReader& reader, Search& search) const {
    const int32_t perRow = GetDict().GetNumber(GNameKey("VerticesPerRow")).GetInt();
    if (perRow < 2) throw GAExWrongObjectType();
    std::vector<Vertex> upper, lower;
    while (reader.HasBits(1)) {
        lower.push_back(ReadVertex(reader));
        const size_t last = lower.size() - 1;
        if (last > 0 && !upper.empty()) {
            search.Add(upper[last - 1], lower[last - 1], upper[last]);
            search.Add(lower[last - 1], upper[last], lower[last]);
        }
        if (lower.size() < static_cast<size_t>(perRow)) continue;
        upper = std::move(lower);
        lower.clear();
    }
}

// Patches.

namespace {

using Patch = GOShadingImpType6_7::Patch;

// The order in which a patch's points are written: around the edge, then inside.
constexpr int kOrder[16][2] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 3}, {2, 3}, {3, 3}, {3, 2},
                               {3, 1}, {3, 0}, {2, 0}, {1, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}};
constexpr int kEdgePoints = 12;

// The inner point near corner (i, j) of a patch whose inside follows from its edges.
GPoint FindInnerPoint(const GPoint (&p)[4][4], int i, int j) {
    const int row = i == 1 ? 0 : 3, column = j == 1 ? 0 : 3, farRow = 3 - row, farColumn = 3 - column;
    const auto combine = [&](double GPoint::*c) {
        return (-4 * p[row][column].*c + 6 * (p[row][j].*c + p[i][column].*c) -
                2 * (p[row][farColumn].*c + p[farRow][column].*c) + 3 * (p[farRow][j].*c + p[i][farColumn].*c) -
                p[farRow][farColumn].*c) /
               9;
    };
    return {combine(&GPoint::x), combine(&GPoint::y)};
}

// Finds where in a patch a point lies, by halving the patch both ways until what is left is tiny. Of several places the
// one with the largest v, and then u, shows. A patch that is folded up has too many to look at all.
class PatchSearch {
  public:
    explicit PatchSearch(const GPoint& point) : point_(point) {}

    struct Place {
        double u, v;
    };
    std::optional<Place> Find(const GPoint (&p)[4][4], double u, double v, double size) {
        constexpr double kTiny = 0.0625;
        constexpr int32_t kMaxSteps = 10000;
        GPoint low = p[0][0], high = low;
        for (const auto& row : p) {
            for (const GPoint& q : row) {
                low = {std::min(low.x, q.x), std::min(low.y, q.y)};
                high = {std::max(high.x, q.x), std::max(high.y, q.y)};
            }
        }
        const bool isInside =
            point_.x >= low.x && point_.x <= high.x && point_.y >= low.y && point_.y <= high.y && ++steps_ < kMaxSteps;
        if (!isInside) return std::nullopt;
        if (size < 1e-12 || (high.x - low.x <= kTiny && high.y - low.y <= kTiny)) return Place{u, v};

        const double half = size / 2;
        const auto find = [&](bool upperU, bool upperV) {
            GPoint quarter[4][4];
            Split(p, upperU, upperV, quarter);
            return Find(quarter, u + upperU * half, v + upperV * half, half);
        };
        const auto upper = Prefer(find(true, true), find(false, true));
        return upper ? upper : Prefer(find(true, false), find(false, false));
    }

  private:
    static std::optional<Place> Prefer(const std::optional<Place>& a, const std::optional<Place>& b) {
        if (!a || !b) return a ? a : b;
        return b->v > a->v || (b->v == a->v && b->u > a->u) ? b : a;
    }
    // One half of a curve.
    static void Split(GPoint& a, GPoint& b, GPoint& c, GPoint& d, bool upper) {
        const GPoint ab = Mix(a, b, 0.5), bc = Mix(b, c, 0.5), cd = Mix(c, d, 0.5);
        const GPoint abc = Mix(ab, bc, 0.5), bcd = Mix(bc, cd, 0.5), middle = Mix(abc, bcd, 0.5);
        if (upper) {
            a = middle, b = bcd, c = cd;
        } else {
            b = ab, c = abc, d = middle;
        }
    }
    static void Split(const GPoint (&p)[4][4], bool upperU, bool upperV, GPoint (&quarter)[4][4]) {
        std::copy_n(&p[0][0], 16, &quarter[0][0]);
        for (auto& row : quarter) Split(row[0], row[1], row[2], row[3], upperV);
        for (int j = 0; j < 4; ++j) Split(quarter[0][j], quarter[1][j], quarter[2][j], quarter[3][j], upperU);
    }

    const GPoint point_;
    int32_t steps_ = 0;
};

}  // namespace

void GOShadingImpType6_7::ReadPatch(GBitReader& reader, Patch& patch) const {
    uint32_t flag = ReadFlag(reader);
    if (patch.colors[0].IsEmpty()) flag = 0;  // there is no patch before it
    int firstPoint = 0, firstColor = 0;
    if (flag > 0) {
        const Patch before = patch;
        for (int i = 0; i < 4; ++i) {
            const auto [row, column] = kOrder[(3 * flag + i) % kEdgePoints];
            patch.points[0][i] = before.points[row][column];
        }
        patch.colors[0] = before.colors[flag];
        patch.colors[1] = before.colors[(flag + 1) % 4];
        firstPoint = 4;
        firstColor = 2;
    }
    const int count = type_ == 6 ? kEdgePoints : 16;
    for (int i = firstPoint; i < count; ++i) patch.points[kOrder[i][0]][kOrder[i][1]] = ReadPoint(reader);
    for (int i = firstColor; i < 4; ++i) patch.colors[i] = ReadColor(reader);
    reader.AlignToByte();
    for (int i = count; i < 16; ++i) {
        const auto [row, column] = kOrder[i];
        patch.points[row][column] = FindInnerPoint(patch.points, row, column);
    }
}

bool GOShadingImpType6_7::GetColorAt(const GPoint& point, GOColorValue& color, bool) {
    Load();
    GMemoryInStream stream(GetData());
    GBitReader reader(&stream);
    Patch patch;
    std::optional<GArray<double>> found;
    while (reader.HasBits(1)) {
        ReadPatch(reader, patch);
        if (const auto place = PatchSearch(point).Find(patch.points, 0, 0, 1)) {
            found = Mix(Mix(patch.colors[0], patch.colors[3], place->u),
                        Mix(patch.colors[1], patch.colors[2], place->u), place->v);
        }
    }
    return found ? PaintNumbers(*found, color) : PaintBackground(color);
}
