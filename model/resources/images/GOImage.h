#pragma once

#include <map>
#include <memory>
#include <utility>

#include "model/content/forms/GOXObject.h"
#include "model/resources/images/GOImageInterface.h"

class GOImageResource;

// One use of an image: it fills the unit square of its matrix.
class GOImage : public GOXObject, public GOImageInterface {
  public:
    explicit GOImage(GOImageResource* resource);
    GOImage(const GOImage& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Image); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    const GMatrix& GetMatrix() const override { return GOXObject::GetMatrix(); }
    void SetMatrix(const GMatrix& matrix) override { GOXObject::SetMatrix(matrix); }
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;

    // Takes the colour too, with which a stencil is painted.
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    GOImageResource* GetImageResource() const;
    bool IsImageMask() const override;
    GAObject GetParameter(const char* shortKey, const char* longKey) const override;
    std::unique_ptr<GInStream> GetStoredData() const override;
    void GetFilters(GArray<GAFilter>& filters) const override;

    // What hides parts of the image: a stencil; ranges of samples, two numbers for each component; an image of
    // opacities, with the colour that it was mixed with, in the image's components. Null or empty without such an
    // entry. An image's masks have none of their own.
    GOImageResource* GetMask() const;
    void GetColorKeyMask(GArray<int32_t>& ranges) const;
    GOImageResource* GetSoftMask() const;
    void GetMatteColor(GOColor& color) const;

    // Writes the space that took a device space's place into a copy of the resource, which other contents may use
    // too. False when there is none. Images that are given the same list share their copies.
    using Copies = std::map<std::pair<const GOResource*, const GOResource*>, GOXObjectResource*>;
    bool ApplyReplacementColorSpace();
    bool ApplyReplacementColorSpace(Copies& copies);

  private:
    GOColorSpaceResource* FindColorSpace() const override;
    void StoreColorSpace(GOColorSpaceResource& space, GOProcessingStrategy& strategy) override;
};

// Where an element lies that fills the unit square of its matrix.
void GOGetUnitSquareBounds(const GOElement& element, GRect& bounds, int32_t space);
bool GOUnitSquareIntersects(const GOElement& element, const GOQuadrilateral& area);
