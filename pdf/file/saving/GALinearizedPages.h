#pragma once

#include <vector>

#include "pdf/file/saving/GASaveGathering.h"
#include "pdf/file/saving/GASaveTable.h"

// Makes every page carry what it inherits, for the first one is shown before the page tree has arrived. Answers the
// pages in their order; none when some page can't be told apart, so that the document can't be linearised.
std::vector<GAObjectID> GAFlattenPageTree(const GADict& catalog);

// A reader that fetches one page shouldn't have to look elsewhere for the length of its content.
void GAMakeStreamLengthsDirect(const GATrailerEntries& trailer);

// The objects of a linearised file in the order of its sections: what a reader needs to open the document and show its
// first page, then each other page with what only that needs, then what several of these share, then all else.
class GALinearizedPages {
  public:
    GALinearizedPages(GANativeObjectFactory& factory, GASaveTable& table, const GATrailerEntries& trailer,
                      const std::vector<GAObjectID>& pages);

    struct Page {
        // The page itself comes first. Empty for the first page.
        std::vector<GAObjectID> own;
        // Of the first page's or the shared section.
        std::vector<GAObjectID> shared;
    };

    std::vector<GAObjectID> document;
    std::vector<GAObjectID> firstPage;
    std::vector<Page> pages;
    std::vector<GAObjectID> shared;
    std::vector<GAObjectID> others;
    // Where the outlines begin among the others, or in the first page's section when they are shown at once.
    bool outlinesAreShown = false;
    std::vector<GAObjectID> outlines;

  private:
    // Who needs an object.
    struct Users {
        bool document = false;
        bool outlines = false;
        bool firstPage = false;
        int32_t otherPages = 0;
        bool others = false;
        bool isPlaced = false;
    };

    void FindUsers(const GATrailerEntries& trailer, const std::vector<GAObjectID>& pageIDs);
    void FindUsersInCatalog(const GADict& catalog);
    std::vector<GAObjectID> Reach(const GAObject& root) const;
    std::vector<GAObjectID> ReachPage(const GAObjectID& page) const;
    std::vector<GAObjectID> WithoutMerged(std::vector<GAObjectID> found) const;
    void Place(std::vector<GAObjectID>& section, const GAObjectID& id);
    void PlaceObjects(const GAObjectID& catalog, const std::vector<GAObjectID>& pageIDs);

    GANativeObjectFactory& factory_;
    GASaveTable& table_;
    GHashMap<GAObjectID, bool> isPage_;
    GHashMap<GAObjectID, Users> users_;
    // What each page needs.
    std::vector<std::vector<GAObjectID>> needed_;
};
