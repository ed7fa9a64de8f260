#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>

#include "colour/spaces/GOColor.h"
#include "filters/bits/GBitReader.h"
#include "foundation/geometry/GSampleDecoder.h"
#include "pdf/objects/values/GAObject.h"

class GBitWriter;
class GInStream;
class GOShadingImp;

// Rewrites the colours of a mesh and leaves its geometry bit for bit as it was. The layout is that of GOMeshImp; an
// element is a vertex of types 4 and 5, or a patch of types 6 and 7.
class GOShadingVertexBase {
  public:
    using Samples = GArray<uint32_t>;
    struct Layout {
        int32_t type, bitsPerFlag, bitsPerCoordinate, bitsPerComponent, components;

        // How many there are in an element with that edge flag. Patches continue the one before them with flags 1 to 3,
        // and with higher ones are nothing but the flag.
        int32_t GetPointCount(uint32_t flag) const;
        int32_t GetColorCount(uint32_t flag) const;
    };

    GOShadingVertexBase(const Layout& layout, const GArray<double>& ranges, GOColorSpaceResource& space)
        : layout_(layout), decoder_(ranges, layout.bitsPerComponent), space_(&space) {}

    // False at the end of the data; a part of an element is none.
    bool Read(GBitReader& reader);

    void GetColors(GArray<GOColor>& colors) const;
    // As many as there were, with the components of the target, whose element this is from then on.
    void SetColors(const GArray<GArray<double>>& colors, GOColorSpaceResource& target);
    // The width of the samples that SetColors makes: a bit that chooses from a palette can't hold what it chose.
    static int32_t GetConvertedWidth(int32_t bitsPerComponent) { return std::max(bitsPerComponent, 8); }
    void Write(GBitWriter& writer) const;

  private:
    Layout layout_;
    GSampleDecoder decoder_;
    GSharedObject<GOColorSpaceResource> space_;
    uint32_t flag_ = 0;
    Samples coordinates_;  // x and y in turn
    GArray<Samples> colors_;
};

class GOShadingVertexOperator {
  public:
    virtual ~GOShadingVertexOperator() = default;
    virtual void Apply(GOShadingVertexBase& element) = 0;
};

// Hands the elements of a mesh without a function to an operator, one at a time.
class GOShadingVertexReader {
  public:
    // Throws GAExWrongObjectType for widths that PDF doesn't have and for a short Decode.
    explicit GOShadingVertexReader(GOShadingImp& shading);
    ~GOShadingVertexReader();
    // Null at the end of the data; a part of an element is none.
    std::unique_ptr<GOShadingVertexBase> ReadNext();
    // For all elements that are left.
    void ForEach(GOShadingVertexOperator& operation);

  private:
    GOShadingVertexBase::Layout layout_;
    GArray<double> ranges_;
    GSharedObject<GOColorSpaceResource> space_;
    std::unique_ptr<GInStream> data_;
    GBitReader reader_;
};
