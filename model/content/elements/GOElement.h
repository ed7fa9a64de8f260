#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOContentObject.h"

struct GMatrix;
class GOClippingObject;
class GOFunction;
class GOGraphicsState;
class GOMatrixState;
class GOQuadrilateral;
class GOSoftMaskDict;
class GOTransparencyState;
struct GRect;

// A content object that paints. It carries the transformation, the transparency values and the clip that were in force,
// shared with the other elements painted under the same graphics state. An element that is changed first takes a copy
// of its own of what it changes. Paths, text and forms add the rest of the graphics state.
//
// Bounds and hit tests are answered in one of three spaces: see GOSpace.
class GOElement : public GOContentObject {
  public:
    ~GOElement() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Element); }

    void SetParent(GOContent* parent) override;

    virtual void GetBounds(GRect& bounds, int32_t space) const = 0;
    bool IntersectsRect(const GRect& rect, int32_t space) const;
    virtual bool IntersectsQuadrilateral(const GOQuadrilateral& area) const = 0;

    virtual const GMatrix& GetMatrix() const;
    virtual void SetMatrix(const GMatrix& matrix);

    // Shares all that the element keeps of a graphics state.
    virtual void SetGraphicsState(const GOGraphicsState& state);
    // Puts it into the state; leaves the other parts of the state as they were.
    virtual void GetGraphicsState(GOGraphicsState& state) const;

    // The clip may be null. It may be shared by many elements: AddClip takes a copy, RemoveClip changes all of them.
    GOClippingObject* GetClipGroup() const;
    void SetClipGroup(GOClippingObject* clip);
    void AddClip(GOClippingObject& clip);
    bool RemoveClip(GOClippingObject& clip);

    bool GetStrokeOverprint() const;
    bool GetFillOverprint() const;
    int32_t GetOverprintMode() const;
    const GBuffer& GetRenderingIntent() const;
    const GBuffer& GetBlendMode() const;
    void GetBlendModes(GArray<GBuffer>& names) const;
    double GetFillAlpha() const;
    double GetStrokeAlpha() const;
    bool GetAlphaIsShape() const;
    double GetSmoothness() const;
    GOFunction* GetBlackGeneration() const;
    GOFunction* GetUndercolorRemoval() const;
    void GetTransferFunctions(GArray<GSharedObject<GOFunction>>& functions) const;
    void SetStrokeOverprint(bool on);
    void SetFillOverprint(bool on);
    void SetOverprintMode(int32_t mode);
    void SetRenderingIntent(const GBuffer& name);
    void SetBlendMode(const GBuffer& name);
    void SetBlendModes(const GArray<GBuffer>& names);
    void SetFillAlpha(double alpha);
    void SetStrokeAlpha(double alpha);
    void SetAlphaIsShape(bool on);

    // The mask may be null. A mask set here keeps the element's present transformation.
    GOSoftMaskDict* GetSoftMask() const;
    const GMatrix& GetSoftMaskMatrix() const;
    void SetSoftMask(GOSoftMaskDict* mask);
    void SetSoftMaskMatrix(const GMatrix& matrix);

    GOMatrixState* GetMatrixState() const;
    GOTransparencyState* GetTransparencyState() const;

    // Failures inside the clip or the mask go to the visitor's handler.
    void AcceptClip(GOVisitor& visitor);
    void AcceptSoftMask(GOVisitor& visitor);

  protected:
    GOElement();
    explicit GOElement(const GOGraphicsState& state);
    GOElement(const GOElement& other, GOCloneStrategy& strategy);

    // The transparency state for a change: reported to the content, and this element's own.
    GOTransparencyState& UnshareTransparencyState();
    // Replaces the sub-states without a word to the content.
    void ShareStates(const GOGraphicsState& state);

  private:
    void TakeClip(GOClippingObject* clip);

    GSharedObject<GOMatrixState> matrix_;
    GSharedObject<GOTransparencyState> transparency_;
    GSharedObject<GOClippingObject> clip_;
};
