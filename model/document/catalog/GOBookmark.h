#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GRefCount.h"
#include "foundation/text/GNameKey.h"
#include "model/document/GOObject.h"
#include "pdf/objects/values/GADict.h"

class GOBookmarkImp;
class GORGBValue;

// One item of a document's outline, or the root above all items. Items know their neighbours, their parent, and their
// first and last child; their count is the number of items that show below them, and negative in a closed item.
//
// There is one object for each dictionary. The object factory lends it, until the document changes beneath its model:
// who keeps one counts it.
class GOBookmark : public GOObject, public GRefCount {
  public:
    // GOObjectFactory::GetBookmark makes them.
    explicit GOBookmark(const GADict& dict);
    ~GOBookmark() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Bookmark); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    const GADict& GetDict() const { return dict_; }

    // Null where there is none.
    GOBookmark* GetParent() const;
    GOBookmark* GetPrev() const;
    GOBookmark* GetNext() const;
    GOBookmark* GetFirst() const;
    GOBookmark* GetLast() const;

    int32_t GetCount() const;
    bool IsOpen() const { return GetCount() > 0; }

    // These take a bookmark that stands nowhere yet. All that change what is below an item open it, and those above it.
    void AppendChild(GOBookmark& bookmark);
    // The root has no place of its own: GAExWrongObjectType.
    void InsertBefore(GOBookmark& bookmark);
    void InsertAfter(GOBookmark& bookmark);

    // What is removed keeps its children. Without such a bookmark nothing happens. Throws GAExWrongObjectType where the
    // links contradict one another.
    void RemoveNext();
    void RemovePrev();
    void RemoveFirstChild();
    void RemoveLastChild();

    void SetOpen(bool open);
    // 1 for italic, 2 for bold.
    void SetFlags(int32_t flags);
    void SetColor(const GORGBValue& color);

  private:
    GOBookmark* GetLink(GNameKey key) const;
    GOBookmarkImp& GetImp();

    const GADict dict_;
    std::unique_ptr<GOBookmarkImp> imp_;
};
