#pragma once

#include <cstdint>
#include <memory>

#include "colour/spaces/GOColor.h"
#include "foundation/containers/GArray.h"
#include "pdf/objects/values/GAObject.h"

class GAFilter;
class GInStream;
class GODefaultColorSpaces;
class GOElement;
class GOProcessingStrategy;
struct GMatrix;
struct GRect;

// What an image is, whether it is an external object or stands in the content itself: a rectangle of samples over the
// unit square of its matrix, with the first row at the top.
//
// A stencil has no colours of its own. It keeps the colour that was in force where it stands, and lets it through where
// its samples are 0.
class GOImageInterface {
  public:
    virtual ~GOImageInterface() = default;

    virtual void GetBounds(GRect& bounds, int32_t space) const = 0;
    virtual const GMatrix& GetMatrix() const = 0;
    virtual void SetMatrix(const GMatrix& matrix) = 0;

    virtual bool IsImageMask() const = 0;
    // Of a stencil. Throws GOSimpleException 1116001 where none was in force, as for the masks of other images.
    const GOColor& GetMaskColor() const;
    // Lent. That of the mask colour for a stencil; null for an image that brings its colours in its data.
    GOColorSpaceResource* GetColorSpace() const;

    // Throws GOSimpleException 1116000 where the dictionary doesn't tell a size.
    void GetSize(int32_t& width, int32_t& height) const;
    // 0 when the dictionary doesn't tell.
    int32_t GetBitsPerComponent() const;
    // Empty without a Decode array.
    void GetDecode(GArray<double>& decode) const;

    // The value under the long or the short key; the null object without either.
    virtual GAObject GetParameter(const char* shortKey, const char* longKey) const = 0;
    // The data as they are stored, and in decoding order what they went through.
    virtual std::unique_ptr<GInStream> GetStoredData() const = 0;
    virtual void GetFilters(GArray<GAFilter>& filters) const = 0;

    // Puts the space that the content's resources name in the place of a device space.
    void UseDefaultColorSpaces(const GODefaultColorSpaces& defaults);

  protected:
    GOImageInterface() = default;
    GOImageInterface(const GOImageInterface& other, GOCloneStrategy& strategy);
    // What a copy holds in the place of a space. Null gives null.
    static GSharedObject<GOColorSpaceResource> CloneSpace(GOColorSpaceResource* space, GOCloneStrategy& strategy);

    // A selected image takes the space that the visitor puts in the place of its own, if its samples fit that.
    void AcceptColorSpace(GOElement& element, GOVisitor& visitor);
    // For this use of the image alone; never called for a stencil.
    virtual void StoreColorSpace(GOColorSpaceResource& space, GOProcessingStrategy& strategy) = 0;
    // Null for a stencil.
    virtual GOColorSpaceResource* FindColorSpace() const = 0;

    GOColor maskColor_;
    GSharedObject<GOColorSpaceResource> replacement_;  // of the space that the dictionary names
};

// The family or device space that a short name stands for; the name itself where it isn't one.
GAName GOGetLongSpaceName(const GAName& name);
// The short keys are meant for inline images, but others use them too.
GAObject GOGetImageParameter(const GADict& dict, const char* shortKey, const char* longKey);
