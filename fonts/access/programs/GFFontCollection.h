#pragma once

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFreeType.h"

// A file with several fonts. Each is opened when it is first asked for; a font may outlive the collection.
class GFFontCollectionImp : public GFParsedStreamImp {
  public:
    // Takes over the face of the first font, from which the collection became known.
    GFFontCollectionImp(const GFFontSource& source, GFFace first);

    GNameKey GetKindId() const override { return GFKinds::Get().fontCollection; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().fontCollection || GFParsedStreamImp::IsKindOf(kind);
    }

    int32_t GetCount() const { return fonts_.GetCount(); }
    // Throws 700021 without such a member, and what the loader throws when it can't be opened.
    GFFont GetFont(int32_t index);

  private:
    GFFontSource source_;
    GArray<GFFont> fonts_;  // empty until opened
};

class GFFontCollection : public GFTypedStream<GFFontCollectionImp, &GFKinds::fontCollection, kGFNotACollection> {
  public:
    using GFTypedStream::GFTypedStream;
    explicit GFFontCollection(const GPathName& path) : GFFontCollection(GFParsedStream(path)) {}

    int32_t GetCount() const { return GetImp().GetCount(); }
    GFFont GetFont(int32_t index) const { return GetImp().GetFont(index); }
};
