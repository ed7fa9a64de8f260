#pragma once

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"

class GOBookmark;
class GODocument;
class GOPage;
class GOSignatureRequest;
struct GADocSaveParams;
struct GRect;

// How a document's pages come, go and move in what it is stored as. Places are those in the page tree, from 0. The
// document itself asks for permission, tells others, and keeps its page objects in step.
class GODocumentImp : GNonCopyable {
  public:
    virtual ~GODocumentImp() = default;

    virtual void RemovePage(GOPage& page) = 0;
    virtual void InsertNewPage(int32_t index, const GRect& mediaBox) = 0;
    virtual void InsertPage(int32_t index, GOPage& page) = 0;
    // Copies pages of another document, as far as it has them. Answers how many.
    virtual int32_t ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count) = 0;

    // The root of the bookmarks, lent; null when there is none and none is to be created.
    virtual GOBookmark* GetOutlines(bool create) = 0;

    // See GOSignatureRequest.
    virtual void SaveAndSign(const GADocSaveParams& params, const GOSignatureRequest& request) = 0;
};
