#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "model/document/resources/GOResource.h"
#include "pdf/objects/values/GADict.h"

class GOFunction;
class GOGraphicsState;
class GOSoftMaskDict;

// An extended graphics-state dictionary. All values live in the dictionary; the setters write single entries of it.
class GOExtGStateResource : public GOResource {
  public:
    explicit GOExtGStateResource(const GADict& dict);
    GOExtGStateResource(const GOExtGStateResource& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ExtGStateResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    const GAObject& GetPDFObject() const override { return dict_; }
    void SetPDFObject(const GAObject& object) override;
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    // Sets every entry in the graphics state. An entry of a wrong type throws 1113000; those before it stay applied.
    void ApplyTo(GOGraphicsState& state) const;

    void SetStrokeOverprint(bool on);
    void SetFillOverprint(bool on);
    void SetOverprintMode(int32_t mode);
    void SetStrokeAlpha(double alpha);
    void SetFillAlpha(double alpha);
    void SetSmoothness(double smoothness);
    void SetAlphaIsShape(bool on);
    void SetTextKnockout(bool on);
    void SetStrokeAdjustment(int32_t adjustment);
    void SetBlendMode(const GBuffer& name);
    void SetBlendModes(const GArray<GBuffer>& names);
    void SetSoftMaskNone();
    void SetSoftMask(GOSoftMaskDict* mask);
    void SetBlackGeneration(GOFunction* function);
    void SetUndercolorRemoval(GOFunction* function);
    void SetTransferFunction(GOFunction* function);
    void SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions);
    void SetHalftone(const GAObject& halftone);
    void SetHalftonePhase(int32_t x, int32_t y);

  private:
    void PutBool(const char* key, bool value);
    void PutNumber(const char* key, double value);
    void PutName(const char* key, const GBuffer& name);
    void PutCopy(const char* key, GAObject object, bool isInline);
    // The newer of two keys takes the name that unsets a function.
    void PutFunction(const char* key, const char* newerKey, GOFunction* function);

    GADict dict_;
};
