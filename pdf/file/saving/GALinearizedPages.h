#pragma once

#include <vector>

#include "foundation/GGuards.h"
#include "pdf/file/saving/GASaveGathering.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/values/GADict.h"

// Makes every page carry what it inherits, for the first one is shown before the page tree has arrived. Answers the
// pages in their order; none when some page can't be told apart, so that the document can't be linearised.
std::vector<GAObjectID> GAFlattenPageTree(const GADict& catalog);

// A reader that fetches one page shouldn't have to look elsewhere for the length of its content.
void GAMakeStreamLengthsDirect(const GATrailerEntries& trailer);

// The objects of a linearised file in the order of its sections: what a reader needs to open the document and show its
// first page, then each other page with what only that needs, then what several of these share, then all else. In that
// last section, what belongs together stands together, so that hints can point at it.
//
// Readers work out the sections for themselves when they check a file, and the hints must agree with them: outlines
// keep all that they lead to, and so does what is needed at opening, before any page has its claim.
class GALinearizedPages {
  public:
    using Objects = std::vector<GAObjectID>;

    // The trailer's catalog is an indirect object.
    GALinearizedPages(GANativeObjectFactory& factory, GASaveTable& table, const GATrailerEntries& trailer,
                      const Objects& pages);

    struct Page {
        // The page itself comes first. Empty for the first page.
        Objects own;
        // Of the first page's or the shared section.
        Objects shared;
        Objects thumbnail;
    };
    struct Group {
        // Of its table in the hint stream's dictionary.
        const char* key = nullptr;
        // They follow one another.
        Objects own;
        // Of the first page's or the shared section.
        Objects shared;
    };

    Objects document;
    Objects firstPage;
    std::vector<Page> pages;
    Objects shared;
    Objects others;

    // These lie among the others; the outlines in the first page's section when they are shown at once.
    std::vector<Group> genericGroups;
    std::vector<Group> extendedGroups;
    std::vector<Group> embeddedFiles;
    Objects sharedThumbnails;

  private:
    // Who needs an object.
    struct Users {
        bool document = false;
        bool formOrThreads = false;
        bool firstPage = false;
        int32_t otherPages = 0;
        int32_t thumbnails = 0;
        bool others = false;
        bool isPlaced = false;
        // Lies in the first page's or the shared section.
        bool isShared = false;
    };

    void FindUsers(const GATrailerEntries& trailer);
    void FindUsersInCatalog();
    void FindUsersInPages();
    Objects Reach(const GAObject& root, const GAObjectID& excluded = {}) const;
    Objects ReachPage(const GAObjectID& page, const GVisitedSet<GAObjectID>& excluded) const;
    Objects WithoutMerged(const Objects& found) const;

    void Place(Objects& section, const GAObjectID& id);
    // Places what isn't placed yet among the others.
    Group PlaceGroup(const char* key, const Objects& ids);
    void PlaceDocumentObjects();
    void PlacePages(const Objects& shownOutlines);
    void PlaceEmbeddedFiles();
    void PlaceGroups(const GAObject& info);
    void PlaceThumbnails();

    GANativeObjectFactory& factory_;
    GASaveTable& table_;
    const GADict catalog_;
    const Objects pageIDs_;
    GVisitedSet<GAObjectID> isPage_;
    GHashMap<GAObjectID, Users> users_;
    // What each page needs.
    std::vector<Objects> needed_;
};
