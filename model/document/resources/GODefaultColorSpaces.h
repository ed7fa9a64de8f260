#pragma once

#include <memory>
#include <vector>

#include "foundation/memory/GRefCount.h"

class GOColorSpaceResource;
class GOResource;
class GOResourceManager;
class GOShadingResource;
struct GOResourceCopies;

// The spaces that a content's resources put in the place of the device spaces, so that its colours mean the same on
// every device; or, for a content that is written, the way back.
//
// They also hold below other resources: for the base of a palette or of an uncoloured pattern, the alternate of inks
// (in their "Colorants" too), and the space of a shading. Such a resource may serve another content without them, so it
// is replaced by a copy that stands on the other space. Each is copied once for a page and all its forms.
class GODefaultColorSpaces {
  public:
    GODefaultColorSpaces();
    explicit GODefaultColorSpaces(GOResourceManager& resources);
    GODefaultColorSpaces(const GODefaultColorSpaces&);
    GODefaultColorSpaces& operator=(const GODefaultColorSpaces&);
    ~GODefaultColorSpaces();

    // One space that is replaced by another.
    void Add(GOColorSpaceResource& from, GOColorSpaceResource& to);
    bool IsEmpty() const { return pairs_.empty(); }

    // The resource to use for this one, lent: itself where nothing is to be replaced, and where it can't be read.
    GOColorSpaceResource* Replace(GOColorSpaceResource* space) const;
    GOShadingResource* Replace(GOShadingResource* shading) const;

  private:
    struct Pair {
        GSharedObject<GOColorSpaceResource> from, to;
    };

    GOColorSpaceResource* ReplaceBelow(GOColorSpaceResource& space) const;
    GOColorSpaceResource* ReplaceInColorants(GOColorSpaceResource& space) const;
    template <class Resource, class Part, class Copy>
    Resource* ReplacePart(Resource& resource, Part* part, Copy copy) const;

    std::vector<Pair> pairs_;
    std::shared_ptr<GOResourceCopies> copies_;
};
