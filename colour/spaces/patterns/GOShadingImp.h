#pragma once

#include <cstdint>
#include <memory>

#include "colour/spaces/functions/GOFunction.h"
#include "foundation/geometry/GMatrix.h"
#include "pdf/objects/values/GAObject.h"

class GOColorSpaceResource;
class GOColorValue;
class GShadingFunctionAdapter;

// What a shading's dictionary or stream says, for one of the seven types. It is read when it is first asked for.
//
// The renderer takes from here the colour space and the box, and reads the geometry itself. Colours at points serve
// those who look at a document without painting it.
class GOShadingImp {
  public:
    using Functions = GArray<GSharedObject<GOFunction>>;

    // Throws GOSimpleException 1117001 for a type that PDF doesn't know, and GAExWrongObjectType for an object that
    // can't be of its type.
    static std::unique_ptr<GOShadingImp> Create(const GAObject& object);
    virtual ~GOShadingImp();

    virtual int32_t GetShadingType() const = 0;
    const GAObject& GetPDFObject() const { return object_; }
    GADict GetDict() const;

    // Colours. False leaves the colour as it was: nothing is painted at the point. With extend, the shading goes on
    // beyond its edges.
    virtual bool GetColorAt(const GPoint& point, GOColorValue& color, bool extend) = 0;
    // Two colours that show what the shading is like.
    virtual void GetEndColors(GOColorValue& first, GOColorValue& second);
    // One flag for each component: 1 where the shading may put ink.
    virtual void GetUsedComponents(GArray<uint8_t>& flags, bool withBackground);
    // Empty when there is none.
    const GArray<double>& GetBackground();

    // Lent. Throws 1117001 for what is no uniform space.
    GOColorSpaceResource* GetColorSpace();
    // Names another space; the numbers stay. Where it has another number of components, they are cut or lengthened
    // with zeros. That takes one exponential or stitched function: otherwise false, and nothing has changed.
    bool ConvertToColorSpace(GOColorSpaceResource& space);
    // The dictionary's entry alone.
    GAObject GetColorSpaceObject() const;
    void SetColorSpaceObject(GAObject object);

    // In the shading's own space: its BBox, as far as its geometry reaches. Sides may be infinite. A shading whose box
    // misses it has the zero box and paints nothing.
    const GRect& GetBBox();
    bool IsEmpty() { return GetBBox() == GRect() && isEmpty_; }

    // One function for all components, one for each, or none.
    const Functions& GetFunctions();
    // Null without functions. It borrows them.
    std::unique_ptr<GShadingFunctionAdapter> MakeFunctionAdapter();
    // False for a function of other inputs, outputs or domain.
    virtual bool SetFunction(GOFunction& function);
    virtual void GetDomain(GArray<double>& domain);
    // The components that the functions give; none without functions.
    void Evaluate(const GArray<double>& in, GArray<double>& out);
    void EvaluateAt(double t, GArray<double>& out) { Evaluate({t}, out); }

  protected:
    explicit GOShadingImp(const GAObject& object);

    // False when the shading is unbounded.
    virtual bool GetBounds(GRect& bounds) = 0;

    bool Paint(const GArray<double>& in, GOColorValue& color);
    bool PaintBackground(GOColorValue& color);
    void FindUsedComponents(GArray<uint8_t>& flags, bool withBackground);
    void ReplaceFunction(GOFunction& function);
    // The numbers under a key; none when it is no array.
    GArray<double> ReadOptional(const char* key) const;

  private:
    bool SetComponentCount(int32_t count);

    GAObject object_;
    GSharedObject<GOColorSpaceResource> space_;
    Functions functions_;
    bool functionsRead_ = false;
    GArray<double> background_;
    bool backgroundRead_ = false;
    GRect box_;
    bool boxKnown_ = false;
    bool isEmpty_ = false;
};
