#include "raster/shadings/CreateShading.h"

#include <algorithm>
#include <cmath>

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
class MeshReader {
  public:
    // palette: null unless colours are the indices of one.
    MeshReader(const GAStream& stream, bool hasFlags, const GOIndexedSpace* palette, size_t numbersPerColour)
        : stream_(stream), palette_(palette), numbers_(palette ? 1 : numbersPerColour) {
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
        mesh_.components =
            palette ? static_cast<size_t>(palette->GetBaseSpace()->GetComponentCount()) : numbersPerColour;
    }

    Shading::Mesh ReadVertices() {
        const auto data = stream_.GetStream(true);
        GBitReader reader(data.get());
        while (reader.HasBits(8) && ReadRecord(reader, 1, 1)) {
        }
        return std::move(mesh_);
    }

    // A patch that continues the last one lacks what both share.
    Shading::Mesh ReadPatches(size_t pointsPerPatch) {
        const auto data = stream_.GetStream(true);
        GBitReader reader(data.get());
        bool isWhole = true;
        while (isWhole && reader.HasBits(8)) {
            const bool continues = reader.Peek(widths_.flag) & 3;
            isWhole = ReadRecord(reader, continues ? pointsPerPatch - 4 : pointsPerPatch, continues ? 2 : 4);
        }
        return std::move(mesh_);
    }

    bool IsCutShort() const { return isCutShort_; }
    double GetColourMin() const { return decode_[4]; }
    double GetColourMax() const { return decode_[5]; }

  private:
    double ReadNumber(GBitReader& reader, int32_t bits, int32_t range) const {
        uint32_t value;
        reader.Read(bits, value);
        const double low = decode_[2 * range], high = decode_[2 * range + 1];
        return low + (high - low) * value / (std::ldexp(1.0, bits) - 1);
    }

    // False at the end, and when the mesh has grown too large.
    bool ReadRecord(GBitReader& reader, size_t points, size_t colours) {
        const size_t pointsBefore = mesh_.points.size(), coloursBefore = mesh_.colours.size();
        uint32_t flag = 0;
        reader.Read(widths_.flag, flag);
        for (size_t i = 0; i < points; ++i) {
            const double x = ReadNumber(reader, widths_.coordinate, 0), y = ReadNumber(reader, widths_.coordinate, 1);
            mesh_.points.push_back({x, y});
        }
        for (size_t i = 0; i < colours; ++i) ReadColour(reader);
        reader.AlignToByte();
        if (reader.IsOverrun()) {
            mesh_.points.resize(pointsBefore);
            mesh_.colours.resize(coloursBefore);
            return false;
        }
        mesh_.flags.push_back(static_cast<uint8_t>(flag));
        isCutShort_ = mesh_.points.size() >= kMaxMeshPoints && reader.HasBits(8);
        return !isCutShort_;
    }

    void ReadColour(GBitReader& reader) {
        if (palette_) {
            const int32_t index = GToInt32(std::round(ReadNumber(reader, widths_.component, 2)));
            Numbers colour;
            palette_->GetLookupColor(index).GetComponents(colour);
            colour.SetCount(static_cast<int32_t>(mesh_.components));
            for (const double number : colour) mesh_.colours.push_back(static_cast<float>(number));
            return;
        }
        for (size_t j = 0; j < numbers_; ++j) {
            const int32_t range = 2 + static_cast<int32_t>(j);
            mesh_.colours.push_back(static_cast<float>(ReadNumber(reader, widths_.component, range)));
        }
    }

    const GAStream stream_;
    const GOIndexedSpace* const palette_;
    const size_t numbers_;
    GOMeshWidths widths_;
    Numbers decode_;
    Shading::Mesh mesh_;
    bool isCutShort_ = false;
};

RessPtr SetPoints(Shading& shading, MeshReader& reader, const GADict& dict, int32_t type) {
    switch (type) {
        case 4:
            return shading.SetFreeFormMesh(reader.ReadVertices());
        case 5: {
            const GNameKey key("VerticesPerRow");
            const int32_t columns = dict.Has(key) ? dict.GetNumber(key).GetInt() : 0;
            if (columns < 2) throw Exception("Invalid type mesh shading specification");
            return shading.SetLatticeMesh(reader.ReadVertices(), columns);
        }
        case 6:
            return shading.SetCoonsPatchMesh(reader.ReadPatches(12));
        default:
            return shading.SetTensorPatchMesh(reader.ReadPatches(16));
    }
}

void SetMesh(ShadingResult& result, const GAStream& stream, FunctionFactory& factory, int32_t type,
             const GOIndexedSpace* palette) {
    Shading& shading = *result.shading;
    const GADict dict = stream.GetDict();
    const bool hasFunction = dict.Has(GNameKey("Function"));
    MeshReader reader(stream, type != 5, hasFunction ? nullptr : palette,
                      hasFunction ? 1 : shading.GetComponentCount());
    if (hasFunction) {
        shading.SetFunctions(ReadShadingFunctions(dict, factory), reader.GetColourMin(), reader.GetColourMax());
    }
    result.region = SetPoints(shading, reader, dict, type);
    result.isCutShort = reader.IsCutShort();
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
