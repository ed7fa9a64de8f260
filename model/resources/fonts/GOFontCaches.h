#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "fonts/access/finding/GFParsedStream.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/signals/GSignal.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObject.h"

class GOFontResource;
class GOResource;

// The font resources whose fonts are loaded, the one used last in front. Who leaves the list lets go of its font, and
// loads it again when it is needed: so a document with thousands of fonts holds 50. An undo or a redo may have put in
// or taken out a program, so all fonts of that document leave.
class GOFontResourceList : private GReceiver<GADoc> {
  public:
    GOFontResourceList();

    void Touch(GOFontResource& font);
    bool ContainsFont(const GOResource& resource) const;
    void Remove(const GOResource& resource);
    void RemoveDocument(const GADoc& doc);

  private:
    static constexpr size_t kMaxLoaded = 50;
    using Fonts = std::vector<GSharedObject<GOFontResource>>;

    void OnMessage(int32_t, const GADoc& doc) override { RemoveDocument(doc); }
    Fonts::iterator Find(const GOResource& resource);
    void Drop(Fonts::iterator font);

    Fonts fonts_;
};

// What was parsed from the streams of a document: font programs, or CMaps. Those in use stay, and of the others the ten
// that were used last.
class GOFontProgramCache {
  public:
    // Null when there is none; lent until the next change.
    const GFParsedStream* Find(const GAObject& object);
    // original is what the object was written from, if that is known.
    void Insert(const GAObject& object, const GFParsedStream& program, const GFParsedStream& original = {});
    // Not set when the document has none here.
    GAObject FindCopyOf(const GFParsedStream& original, const GADoc& doc) const;
    // Drops what nobody uses. Both answer whether anything went.
    bool PurgeIdle(const GADoc& doc);
    bool RemoveDocument(const GADoc& doc);

  private:
    static constexpr size_t kMaxIdle = 10;
    struct Entry {
        GFParsedStream program;
        GFParsedStream original;
        int64_t lastUse;
    };

    void DropOldestIdle();

    std::unordered_map<GAObject, Entry, GAObjectIdentityHash> entries_;
    int64_t uses_ = 0;
};
