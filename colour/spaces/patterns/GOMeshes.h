#pragma once

#include "colour/spaces/patterns/GOShadingImp.h"
#include "foundation/memory/GBuffer.h"

class GADict;
class GBitReader;

// How many bits the numbers of a mesh have.
struct GOMeshWidths {
    int32_t flag = 0, coordinate = 0, component = 0;
};
// Throws GAExWrongObjectType for widths that PDF doesn't know.
GOMeshWidths GOReadMeshWidths(const GADict& dict, bool hasFlags);

// Shadings whose geometry stands in a stream: triangles or patches with a colour at each corner.
//
// The stream is packed most significant bit first: for each vertex or patch an edge flag, the coordinates and the
// colours, and then zeros up to the next byte. A colour is the input of the function, where there is one, else one
// number for each component. Decode gives the ranges of x, y and the numbers.
class GOMeshImp : public GOShadingImp {
  public:
    // A corner with the numbers that stand for its colour.
    struct Vertex {
        GPoint point;
        GArray<double> color;
    };

  protected:
    GOMeshImp(const GAObject& object, bool hasFlags);

    // The rectangle of all coordinates that can be written, whatever is there.
    bool GetBounds(GRect& bounds) override;

    void Load();
    const GBuffer& GetData() const { return data_; }
    uint32_t ReadFlag(GBitReader& reader) const;
    GPoint ReadPoint(GBitReader& reader) const;
    GArray<double> ReadColor(GBitReader& reader) const;
    bool PaintNumbers(const GArray<double>& numbers, GOColorValue& color);

  private:
    double ReadNumber(GBitReader& reader, int32_t bits, int32_t range) const;

    const bool hasFlags_;
    bool loaded_ = false;
    GOMeshWidths widths_;
    int32_t numbersPerColor_ = 0;
    GArray<double> decode_;
    GBuffer data_;
};

class GOTriangleMeshImp : public GOMeshImp {
  public:
    // Of triangles that overlap, the last one shows. Beyond the edges goes on what is nearest.
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) override;

  protected:
    class Search;

    using GOMeshImp::GOMeshImp;
    virtual void Walk(GBitReader& reader, Search& search) const = 0;
    Vertex ReadVertex(GBitReader& reader) const;
};

// Each vertex says which edge of the last triangle it continues.
class GOShadingImpType4 : public GOTriangleMeshImp {
  public:
    explicit GOShadingImpType4(const GAObject& object) : GOTriangleMeshImp(object, true) {}
    int32_t GetShadingType() const override { return 4; }

  protected:
    void Walk(GBitReader& reader, Search& search) const override;
};

// Rows of vertices.
class GOShadingImpType5 : public GOTriangleMeshImp {
  public:
    explicit GOShadingImpType5(const GAObject& object) : GOTriangleMeshImp(object, false) {}
    int32_t GetShadingType() const override { return 5; }

  protected:
    void Walk(GBitReader& reader, Search& search) const override;
};

// Patches with curved edges. In type 6 their inside follows from the edges.
class GOShadingImpType6_7 : public GOMeshImp {
  public:
    struct Patch {
        GPoint points[4][4];       // rows along u, columns along v
        GArray<double> colors[4];  // at (0, 0), (0, 3), (3, 3) and (3, 0)
    };

    GOShadingImpType6_7(const GAObject& object, int32_t type) : GOMeshImp(object, true), type_(type) {}
    int32_t GetShadingType() const override { return type_; }
    // Extend changes nothing.
    bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) override;

  private:
    void ReadPatch(GBitReader& reader, Patch& patch) const;

    const int32_t type_;
};
