#pragma once

#include "model/document/catalog/GOBookmarkImp.h"

class GADict;

// Makes the parents, previous and last items of an outline agree with its first and next ones, which viewers follow.
// Does nothing to what has no title: a stale link may lead to a page.
void GOMendOutline(const GADict& root);

// Changes the dictionaries of the outline. Links are read again at each step, and after each change the counts of all
// items above it are made anew, whatever they were.
class GONativeBookmarkImp : public GOBookmarkImp {
  public:
    explicit GONativeBookmarkImp(GOBookmark& bookmark) : bookmark_(bookmark) {}

    void AppendChild(GOBookmark& bookmark) override;
    void InsertBefore(GOBookmark& bookmark) override;
    void InsertAfter(GOBookmark& bookmark) override;
    void RemoveNext() override;
    void RemovePrev() override;
    void RemoveFirstChild() override;
    void RemoveLastChild() override;
    void SetOpen(bool open) override;
    void SetFlags(int32_t flags) override;
    void SetColor(const GORGBValue& color) override;

  private:
    static void UpdateCounts(const GADict& item);
    static void Insert(const GADict& parent, const GADict& before, const GADict& item, const GADict& after);
    static void Remove(const GADict& parent, const GADict& before, const GADict& item, const GADict& after);

    GOBookmark& bookmark_;
};
