#include "raster/shadings/CreateShading.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "colour/spaces/GOIndexedSpace.h"
#include "colour/spaces/functions/GOFunction.h"
#include "colour/spaces/patterns/GOMeshes.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "filters/bits/GBitReader.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "raster/functions/FunctionFactory.h"

namespace PDFTools {

using namespace GraphicsTools;

namespace {

using Numbers = GArray<double>;

// The numbers under a key, which must be at least so many; the default when there is no such key.
Numbers ReadNumbers(const GADict& dict, const char* key, const Numbers& missing, int32_t count) {
    if (!dict.Has(GNameKey(key)) && missing.GetCount() >= count) return missing;
    Numbers numbers = GOReadNumbers(dict.GetArray(GNameKey(key)));
    if (numbers.GetCount() < count) throw Exception("Incomplete shading");
    return numbers;
}

// Functions that are Identity are left out.
std::vector<FunctionPtr> ReadShadingFunctions(const GADict& dict, FunctionFactory& factory) {
    std::vector<FunctionPtr> functions;
    const GAObject entry = dict.Get(GNameKey("Function"));
    const auto add = [&](const GAObject& object) {
        if (FunctionPtr function = factory.GetFunction(GOObjectFactory::Get()->GetFunction(object))) {
            functions.push_back(std::move(function));
        }
    };
    if (entry.GetType() != GAType::Array) {
        add(entry);
        return functions;
    }
    const GAArray array = entry.ToArray();
    for (int32_t i = 0; i < std::min(array.GetCount(), kMaxFunctionParts); ++i) add(array.Get(i));
    return functions;
}

RessPtr SetFunctionBased(Shading& shading, const GADict& dict, FunctionFactory& factory) {
    const Numbers m = ReadNumbers(dict, "Matrix", {1, 0, 0, 1, 0, 0}, 6);
    const Numbers domain = ReadNumbers(dict, "Domain", {0, 1, 0, 1}, 4);
    return shading.SetFunctionBased({m[0], m[1], m[2], m[3], m[4], m[5]}, {domain[0], domain[2], domain[1], domain[3]},
                                    ReadShadingFunctions(dict, factory));
}

RessPtr SetGradient(Shading& shading, const GADict& dict, FunctionFactory& factory, bool isRadial) {
    const Numbers c = ReadNumbers(dict, "Coords", {}, isRadial ? 6 : 4);
    const Numbers t = ReadNumbers(dict, "Domain", {0, 1}, 2);
    bool extend[2] = {};
    if (dict.Has(GNameKey("Extend"))) {
        const GAArray flags = dict.GetArray(GNameKey("Extend"));
        for (int32_t i = 0; i < 2; ++i) extend[i] = flags.GetBool(i).Get();
    }
    shading.SetFunctions(ReadShadingFunctions(dict, factory), t[0], t[1]);
    if (!isRadial) return shading.SetAxial({c[0], c[1]}, {c[2], c[3]}, t[0], t[1], extend[0], extend[1]);
    return shading.SetRadial({c[0], c[1], c[2]}, {c[3], c[4], c[5]}, t[0], t[1], extend[0], extend[1]);
}

// Unpacks the points and colours of a mesh. Every vertex or patch begins at a byte; one that is cut off is left out.
class MeshReader : public Shading::MeshSource {
  public:
    // palette: null unless colours are the indices of one. pointsPerPatch: 1 for vertices.
    MeshReader(const GAStream& stream, bool hasFlags, size_t pointsPerPatch, const GOIndexedSpace* palette,
               size_t numbersPerColour)
        : stream_(stream),
          pointsPerPatch_(pointsPerPatch),
          palette_(palette),
          numbers_(palette ? 1 : numbersPerColour) {
        const GADict dict = stream.GetDict();
        try {
            widths_ = GOReadMeshWidths(dict, hasFlags);
            decode_ = GOReadNumbers(dict.GetArray(GNameKey("Decode")));
        } catch (const GAException&) {
            decode_.RemoveAll();
        }
        if (decode_.GetCount() < 4 + 2 * static_cast<int64_t>(numbers_)) {
            throw Exception("Invalid type mesh shading specification");
        }
        components_ = palette ? static_cast<size_t>(palette->GetBaseSpace()->GetComponentCount()) : numbersPerColour;
    }

    Shading::Mesh ReadPiece() override {
        if (!reader_) Restart();
        piece_ = {{}, {}, {}, components_};
        while (piece_.points.size() < kPointsPerPiece && reader_->HasBits(8) && ReadRecord()) {
        }
        return std::move(piece_);
    }

    void Restart() override {
        reader_.reset();
        data_ = stream_.GetStream(true);
        reader_.emplace(data_.get());
    }

    double GetColourMin() const { return decode_[4]; }
    double GetColourMax() const { return decode_[5]; }

  private:
    static constexpr size_t kPointsPerPiece = 1 << 14;

    double ReadNumber(int32_t bits, int32_t range) {
        uint32_t value;
        reader_->Read(bits, value);
        const double low = decode_[2 * range], high = decode_[2 * range + 1];
        return low + (high - low) * value / static_cast<double>((uint64_t{1} << bits) - 1);
    }

    // False at the end. A patch that continues the last one lacks what both share.
    bool ReadRecord() {
        const size_t pointsBefore = piece_.points.size(), coloursBefore = piece_.colours.size();
        uint32_t flag = 0;
        reader_->Read(widths_.flag, flag);
        const bool isPatch = pointsPerPatch_ > 1, continues = isPatch && flag & 3;
        const size_t colours = isPatch ? (continues ? 2 : 4) : 1;
        for (size_t i = continues ? 4 : 0; i < pointsPerPatch_; ++i) {
            const double x = ReadNumber(widths_.coordinate, 0), y = ReadNumber(widths_.coordinate, 1);
            piece_.points.push_back({x, y});
        }
        for (size_t i = 0; i < colours; ++i) ReadColour();
        reader_->AlignToByte();
        if (reader_->IsOverrun()) {
            piece_.points.resize(pointsBefore);
            piece_.colours.resize(coloursBefore);
            return false;
        }
        piece_.flags.push_back(static_cast<uint8_t>(flag));
        return true;
    }

    void ReadColour() {
        if (palette_) {
            const int32_t index = GToInt32(std::round(ReadNumber(widths_.component, 2)));
            Numbers colour;
            palette_->GetLookupColor(index).GetComponents(colour);
            colour.SetCount(static_cast<int32_t>(components_));
            for (const double number : colour) piece_.colours.push_back(static_cast<float>(number));
            return;
        }
        for (size_t j = 0; j < numbers_; ++j) {
            const int32_t range = 2 + static_cast<int32_t>(j);
            piece_.colours.push_back(static_cast<float>(ReadNumber(widths_.component, range)));
        }
    }

    const GAStream stream_;
    const size_t pointsPerPatch_;
    const GOIndexedSpace* const palette_;
    const size_t numbers_;
    size_t components_ = 0;
    GOMeshWidths widths_;
    Numbers decode_;
    std::unique_ptr<GInStream> data_;
    std::optional<GBitReader> reader_;
    Shading::Mesh piece_;
};

// Meshes of triangles (4 and 5) list single vertices.
size_t PointsPerPatch(int32_t type) {
    if (type < 6) return 1;
    return type == 6 ? 12 : 16;
}

RessPtr SetPoints(Shading& shading, std::unique_ptr<MeshReader> reader, const GADict& dict, int32_t type) {
    switch (type) {
        case 4:
            return shading.SetFreeFormMesh(std::move(reader));
        case 5: {
            const GNameKey key("VerticesPerRow");
            const int32_t columns = dict.Has(key) ? dict.GetNumber(key).GetInt() : 0;
            if (columns < 2) throw Exception("Invalid type mesh shading specification");
            return shading.SetLatticeMesh(std::move(reader), columns);
        }
        case 6:
            return shading.SetCoonsPatchMesh(std::move(reader));
        default:
            return shading.SetTensorPatchMesh(std::move(reader));
    }
}

void SetMesh(ShadingResult& result, const GAStream& stream, FunctionFactory& factory, int32_t type,
             const GOIndexedSpace* palette) {
    Shading& shading = *result.shading;
    const GADict dict = stream.GetDict();
    const bool hasFunction = dict.Has(GNameKey("Function"));
    auto reader = std::make_unique<MeshReader>(stream, type != 5, PointsPerPatch(type), hasFunction ? nullptr : palette,
                                               hasFunction ? 1 : shading.GetComponentCount());
    if (hasFunction) {
        shading.SetFunctions(ReadShadingFunctions(dict, factory), reader->GetColourMin(), reader->GetColourMax());
    }
    result.region = SetPoints(shading, std::move(reader), dict, type);
    result.isCutShort = shading.IsMeshCutShort();
}

}  // namespace

ShadingResult CreateShading(const GOShadingResource& resource, FunctionFactory& factory, const GMatrix& matrix,
                            const RessBounds& clip, int32_t pitch, float tolerance) {
    const GOColorSpaceResource* space = resource.GetColorSpace();
    const auto* palette = dynamic_cast<const GOIndexedSpace*>(space);
    const GOColorSpaceResource* base = palette ? palette->GetBaseSpace() : space;
    GODecodeRanges decode;
    base->GetDefaultDecode(decode);
    std::vector<ComponentRange> ranges;
    for (const auto& [low, high] : decode) ranges.push_back({static_cast<float>(low), static_cast<float>(high)});

    // Gradients are sampled at whole numbers.
    const int32_t type = resource.GetShadingType();
    GMatrix toSamples = matrix;
    if (type < 4) toSamples.e -= 0.5, toSamples.f -= 0.5;
    ShadingResult result{std::make_shared<Shading>(std::move(ranges), toSamples, clip, pitch, tolerance), nullptr};
    const GAObject& object = resource.GetPDFObject();
    switch (type) {
        case 1:
            result.region = SetFunctionBased(*result.shading, object.ToDict(), factory);
            break;
        case 2:
        case 3:
            result.region = SetGradient(*result.shading, object.ToDict(), factory, type == 3);
            break;
        default:
            SetMesh(result, object.ToStream(), factory, type, palette);
            break;
    }
    return result;
}

}  // namespace PDFTools
