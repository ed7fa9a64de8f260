#pragma once

#include <cstddef>

#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObjectID.h"

// The identity of an object as a hash key. An indirect object is known by its document and number, so that a table of
// a million of them keeps none loaded; any other by its value. While a pair names an indirect object, the document
// counts it as used and doesn't give its number away. A pair dies with the handles of its document, and equals none
// that is made afterwards.
class GAObjectPair {
  public:
    explicit GAObjectPair(const GAObject& object);
    GAObjectPair(const GAObjectPair& other);
    GAObjectPair(GAObjectPair&& other) noexcept;
    GAObjectPair& operator=(GAObjectPair other) noexcept;
    ~GAObjectPair();

    // The object, loaded again when needed; not set once the pair is dead.
    GAObject GetObject() const;

    size_t Hash() const;
    bool operator==(const GAObjectPair& other) const {
        return link_.Get() == other.link_.Get() && value_ == other.value_ && id_ == other.id_;
    }

  private:
    // Null unless the pair names an indirect object and lives.
    GANativeObjectFactory* FindFactory() const;

    // These are set for an indirect object only.
    GADoc doc_;
    GSharedObject<GADocLink> link_;
    GAObjectID id_;
    // Any other object.
    GAObject value_;
};

template <>
struct std::hash<GAObjectPair> {
    size_t operator()(const GAObjectPair& pair) const noexcept { return pair.Hash(); }
};
