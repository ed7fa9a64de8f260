#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GNonCopyable.h"
#include "pdf/objects/bodies/GAArrayNativeImp.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAObjectID.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"

class GANativeObjectFactory;

// Keeps the walk that gathers the objects of a new file out of pages that were deleted, though bookmarks, links, tags
// or fields still lead to them, and out of what shows only there. Whoever takes out a page wants its text gone.
//
// A page was deleted when it names a parent and the page tree doesn't lead to it; templates name none. That can be told
// only by a tree that is whole: where it is damaged, pages may be missing for another reason, and all stays.
//
// Readers trip over a null among fields or tags. So what is left out leaves no place in their lists: for as long as
// this lives the document is without it there, and nobody is told, since all comes back. The form's own lists are done
// at once, before others note places in them. In all other lists the place counts.
//
// Images and forms that the resources of other pages list too stay, whether those show them or not: to tell would mean
// to read the content of every page.
class GADeletedPages : public GAProcessingStrategy {
  public:
    explicit GADeletedPages(GANativeObjectFactory& factory);

    bool ShouldProcess(const GAObject& object) override;
    bool ShouldProcessEntry(GNameKey key, const GAObject& value) override;

  private:
    // Where an object shows; of several places the last one here counts.
    enum class Place { Nowhere, OnDeletedPage, Elsewhere };

    bool EnterTree(const GADict& node, int32_t depth);
    Place Find(const GAObject& object);
    Place FindAmongKids(const GADict& field);
    Place FindTag(const GADict& tag);
    Place FindTagKid(const GAObject& kid, Place ofTag);
    template <class FindKid>
    Place FindGreatest(const GAObject& kids, FindKid findKid);
    bool IsOnDeletedPage(const GADict& annotation);
    bool ShowsInTree(const GADict& annotationOrField);
    bool IsBeingSigned(const GADict& widget) const;

    void ThinLists(const GADict& dict);
    template <class FindKid>
    void Thin(const GAObject& list, FindKid findKid);

    GANativeObjectFactory& factory_;
    // Of the tree, as are its pages. Their arrays of kids stand there too.
    GVisitedSet<GAObjectID> nodes_;
    GHashMap<GAObjectID, bool> pages_;
    int32_t pageCount_ = 0;
    bool isTreeWhole_ = false;
    // The annotations of the pages in the tree, and the fields above them; read when somebody asks.
    std::optional<GVisitedSet<GAObjectID>> shown_;
    // What is known of dictionaries.
    GHashMap<GAObjectID, Place> places_;
    // The arrays of kids of fields and tags. Each belongs to one of them.
    GVisitedSet<GAObjectID> kids_;
    int32_t depth_ = 0;
    // The lists that were looked through.
    GVisitedSet<GAObjectID> lists_;
    // Those that lack elements now, and all that they had. They get it back also when the constructor fails.
    struct ThinnedLists : GNonCopyable {
        ~ThinnedLists();
        std::vector<std::pair<GAArray, GAArrayNativeImp::Elements>> lists;
    } thinned_;
};
