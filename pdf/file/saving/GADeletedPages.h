#pragma once

#include <cstdint>
#include <optional>

#include "foundation/GGuards.h"
#include "foundation/containers/GHashMap.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

class GANativeObjectFactory;

// What a new file leaves out: pages that were deleted, though bookmarks, links, tags or fields still lead to them, and
// what shows only there. Whoever takes out a page wants its text gone.
//
// A page was deleted when it names a parent and the page tree doesn't lead to it; templates name none. That can be told
// only by a tree that is whole: where it is damaged, pages may be missing for another reason, and all stay.
//
// Images and forms that the resources of other pages list too stay, whether those show them or not: to tell would mean
// to read the content of every page.
class GADeletedPages {
  public:
    GADeletedPages(GANativeObjectFactory& factory, const GADict& catalog);

    // Whether the object is such a page, or shows only on such pages.
    bool Covers(const GAObject& object);

  private:
    bool EnterTree(const GADict& node, int32_t depth);
    bool CoversAnnotation(const GADict& annotation);
    bool CoversField(const GADict& field);
    bool CoversTag(const GADict& tag);
    bool CoversTagKid(const GAObject& kid, bool isOnDeletedPage);
    bool ShowsInTree(const GADict& annotationOrField);
    bool IsBeingSigned(const GADict& widget) const;

    GANativeObjectFactory& factory_;
    // Of the tree, as are its pages. Their arrays of kids stand there too.
    GVisitedSet<GAObjectID> nodes_;
    GHashMap<GAObjectID, bool> pages_;
    int32_t pageCount_ = 0;
    bool isTreeWhole_ = false;
    // The annotations of the pages in the tree, and the fields above them; read when somebody asks.
    std::optional<GVisitedSet<GAObjectID>> shown_;
    // What is known of dictionaries.
    GHashMap<GAObjectID, bool> isCovered_;
    // The arrays of kids of fields and tags. Each belongs to one of them.
    GVisitedSet<GAObjectID> kids_;
    int32_t depth_ = 0;
};
