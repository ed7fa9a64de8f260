#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/images/GprImageSource.h"

class GOImageInterface;
class GOImageResource;

// Opens images, and holds those that a page uses more than once: a logo on every card, a picture that is drawn again
// and again under other clips. The second use makes a small copy, with some pixels for each one of the device, and all
// later ones of about that size read it.
class GprImageStore {
  public:
    GprImageStore();
    ~GprImageStore();

    // The matrix leads from the unit square to the device.
    std::unique_ptr<GprImageSource> Open(const GOImageInterface& image, const GMatrix& matrix,
                                         const GprImageMasking& masking);

  private:
    struct Copy;
    struct Entry {
        GSharedObject<GOImageResource> resource;
        GSharedObject<GOColorSpaceResource> space;
        bool joinsMask;
        std::shared_ptr<const Copy> copy;
    };
    class FileSource;
    class CopySource;

    Entry* FindUsedBefore(const GOImageInterface& image, bool joinsMask);
    std::shared_ptr<const Copy> MakeCopy(GprImageSource& source, int32_t width, int32_t height);

    std::vector<Entry> entries_;
    int64_t samplesHeld_ = 0;
};
