#pragma once

#include <cstdint>
#include <unordered_map>

#include "foundation/memory/GRefCount.h"
#include "pdf/objects/values/GAObject.h"

class GADict;
class GAStream;
class GOClippingObject;
class GOColor;
class GOContentObject;
class GOElement;
class GOImageInterface;
class GOMarkedContentState;
class GOPaintedElement;
class GOPathBase;
class GOTextBase;
class GOTransparencyState;

// The hashes of streams' data, which never change. Who hashes many pages of a document keeps them between the pages.
struct GOStreamHashes : std::unordered_map<GAObject, uint64_t, GAObjectIdentityHash> {};

// Hashes all that decides how a content object looks: its data, its graphics state and clip, and the resources that it
// uses, to their last byte. Addresses, object numbers and resource names don't count, so that a page has the same
// hashes after any save. A form's hash leaves out what the form's content paints.
//
// Objects may neither change nor go while the hasher lives.
class GOContentHasher {
  public:
    // Borrowed; may be null.
    explicit GOContentHasher(GOStreamHashes* streams) : streams_(streams ? *streams : ownStreams_) {}

    // What is too broken to be read adds nothing.
    int32_t Hash(GOContentObject& object);

  private:
    class Sum;

    void AddObject(Sum& sum, GOContentObject& object);
    void AddElement(Sum& sum, GOElement& element);
    void AddImageColors(Sum& sum, const GOImageInterface& image);
    void AddLines(Sum& sum, const GOPaintedElement& element);
    void AddColor(Sum& sum, const GOColor& color);
    void AddOutline(Sum& sum, const GOPathBase& path);
    void AddText(Sum& sum, const GOTextBase& text);
    uint64_t HashClip(GOClippingObject* clip);
    uint64_t HashTransparency(const GOTransparencyState& state);
    uint64_t HashLayers(const GOMarkedContentState& state);

    uint64_t HashValue(const GAObject& value);
    uint64_t HashContainer(const GAObject& value);
    uint64_t HashEntries(const GADict& dict, bool (*counts)(const char* key));
    uint64_t HashData(const GAStream& stream);

    GOStreamHashes ownStreams_;
    GOStreamHashes& streams_;
    std::unordered_map<GAObject, uint64_t, GAObjectIdentityHash> containers_;
    std::unordered_map<const void*, uint64_t> shared_;  // clips and states
    int32_t depth_ = 0;
};
