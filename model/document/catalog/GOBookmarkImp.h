#pragma once

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"

class GOBookmark;
class GORGBValue;

// How a bookmark is changed in what it is stored as. See GOBookmark.
class GOBookmarkImp : GNonCopyable {
  public:
    virtual ~GOBookmarkImp() = default;

    virtual void AppendChild(GOBookmark& bookmark) = 0;
    virtual void InsertBefore(GOBookmark& bookmark) = 0;
    virtual void InsertAfter(GOBookmark& bookmark) = 0;
    virtual void RemoveNext() = 0;
    virtual void RemovePrev() = 0;
    virtual void RemoveFirstChild() = 0;
    virtual void RemoveLastChild() = 0;
    virtual void SetOpen(bool open) = 0;
    virtual void SetFlags(int32_t flags) = 0;
    virtual void SetColor(const GORGBValue& color) = 0;
};
