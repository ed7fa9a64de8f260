#pragma once

#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "model/content/elements/GOElement.h"
#include "model/resources/images/GOImageInterface.h"
#include "pdf/objects/values/GADict.h"

class GAFilter;
class GAName;

// An image that stands in the content itself. Its dictionary keeps the short names in which it was written.
class GOInlineImage : public GOElement, public GOImageInterface {
  public:
    GOInlineImage();
    GOInlineImage(const GOInlineImage& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::InlineImage); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void GetBounds(GRect& bounds, int32_t space) const override;
    const GMatrix& GetMatrix() const override { return GOElement::GetMatrix(); }
    void SetMatrix(const GMatrix& matrix) override { GOElement::SetMatrix(matrix); }
    bool IntersectsQuadrilateral(const GOQuadrilateral& area) const override;

    // Takes the colour too, with which a stencil is painted.
    void SetGraphicsState(const GOGraphicsState& state) override;
    void GetGraphicsState(GOGraphicsState& state) const override;

    const GADict& GetDictionary() const { return dict_; }
    GAObject GetParameter(const char* shortKey, const char* longKey) const override;
    std::unique_ptr<GInStream> GetStoredData() const override;
    void GetFilters(GArray<GAFilter>& filters) const override;
    bool IsImageMask() const override;

    // What may stand around the data.
    static constexpr bool IsWhiteSpace(uint8_t byte) { return (byte >= 8 && byte <= 11) || byte == 13 || byte == 32; }

    // The bytes as they stand in the content.
    const GBuffer& GetData() const { return data_; }
    // Takes the data when it decodes to a whole image, with or without a last byte of white space. trials counts the
    // bytes that this took. Called for each place where the data may end.
    bool SetData(const GBuffer& data, int64_t& trials);

  private:
    // Null for a space that the resources of the content lack, too.
    GOColorSpaceResource* FindColorSpace() const override;
    void StoreColorSpace(GOColorSpaceResource& space, GOProcessingStrategy& strategy) override;
    GOColorSpaceResource* MakeColorSpace() const;
    GOColorSpaceResource* FindNamedSpace(const GAName& name) const;
    int64_t GetDecodedSize() const;
    bool IsWhole(const GBuffer& data, int64_t& trials) const;

    GADict dict_;
    GBuffer data_;
    mutable int64_t decodedSize_ = -1;
    mutable GSharedObject<GOColorSpaceResource> space_;
    mutable bool hasSpace_ = false;  // space_ was looked for
};
