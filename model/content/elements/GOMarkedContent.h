#pragma once

#include <cstdint>
#include <unordered_map>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GNonCopyable.h"
#include "foundation/memory/GRefCount.h"
#include "model/document/resources/GOPropertiesResource.h"
#include "pdf/objects/values/GAObject.h"

class GOClippingObject;
class GOCloneStrategy;

// The tag of a marked-content sequence or point with its properties: none, an inline dictionary, or a resource.
class GOMarkProperties {
  public:
    explicit GOMarkProperties(const GBuffer& tag) : tag_(tag) {}
    GOMarkProperties(const GOMarkProperties& other, GOCloneStrategy& strategy);

    const GBuffer& GetTag() const { return tag_; }
    bool HasProperties() const;
    // The dictionary, or a null object.
    GAObject GetProperties() const;
    // May be null.
    GOPropertiesResource* GetPropertiesResource() const { return resource_.Get(); }

    // An inline dictionary is kept itself; one of the document is kept as its resource; anything else means none.
    void SetProperties(const GAObject& properties);
    void SetPropertiesResource(GOPropertiesResource* resource);

    bool operator==(const GOMarkProperties& other) const;

  private:
    GBuffer tag_;
    GSharedObject<GOPropertiesResource> resource_;
    GAObject inline_;
};

// One open marked-content sequence. Where a sequence begins and ends is told by the identity of this object, so that
// two equal sequences in a row stay two.
class GOMarkedContentProperty : public GRefCount, public GFastAllocatable, public GOMarkProperties {
  public:
    explicit GOMarkedContentProperty(const GBuffer& tag) : GOMarkProperties(tag) {}
    GOMarkedContentProperty(const GBuffer& tag, const GAObject& properties);
    GOMarkedContentProperty(const GBuffer& tag, GOPropertiesResource* resource);
    GOMarkedContentProperty(const GOMarkedContentProperty& other, GOCloneStrategy& strategy);

    // Also true among an item and its unchanged copies: a copied content may share its clips, which stay in the
    // original's sequences, and objects may be replaced by their copies one by one.
    bool IsSameSequence(const GOMarkedContentProperty& other) const;

  private:
    const GOMarkedContentProperty& GetOriginal() const { return original_ ? *original_ : *this; }

    GSharedObject<const GOMarkedContentProperty> original_;  // null unless this is a copy
};

// The marked-content sequences around an object. A file can nest them a hundred thousand deep, and each level is a
// state of its own: so states are lists that share their outer part, and a copy with one more item costs one link.
class GOMarkedContentState : public GRefCount, public GFastAllocatable {
  public:
    GOMarkedContentState();
    GOMarkedContentState(const GOMarkedContentState& other);
    explicit GOMarkedContentState(const GArray<GSharedObject<GOMarkedContentProperty>>& items);
    ~GOMarkedContentState() override;

    // The clone has items of its own, but see GOMarkedContentCopies.
    GSharedObject<GOMarkedContentState> Clone(GOCloneStrategy& strategy) const;

    int32_t GetCount() const;
    // Null when nothing encloses the object.
    GOMarkedContentProperty* GetInnermost() const;
    // Outermost first. Takes time for each item.
    GArray<GSharedObject<GOMarkedContentProperty>> GetItems() const;
    void AppendItem(GOMarkedContentProperty* item);
    void SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items);

  private:
    friend class GOMarkedContentCopies;
    class Link;

    GSharedObject<Link> innermost_;
};

// While this lives, the strategy clones each item once: objects that stood in one sequence do so in the copy of their
// content too. So with clips, each copy of which would be written anew, in its sequences.
class GOMarkedContentCopies : GNonCopyable {
  public:
    explicit GOMarkedContentCopies(GOCloneStrategy& strategy);
    ~GOMarkedContentCopies();

    GSharedObject<GOMarkedContentState> Clone(const GOMarkedContentState& state);
    // What the strategy makes of the clip, which may be null; once for each where a content is being copied.
    static GSharedObject<GOClippingObject> CloneClip(GOClippingObject* clip, GOCloneStrategy& strategy);

  private:
    using Link = GOMarkedContentState::Link;

    GOCloneStrategy& strategy_;
    GOMarkedContentCopies* const outer_;
    std::unordered_map<const Link*, GSharedObject<Link>> links_;
    std::unordered_map<const GOMarkedContentProperty*, GSharedObject<GOMarkedContentProperty>> items_;
    std::unordered_map<const GOClippingObject*, GSharedObject<GOClippingObject>> clips_;
};
