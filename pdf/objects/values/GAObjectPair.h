#pragma once

#include <cstddef>

#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObjectID.h"

// The identity of an object as a hash key. An indirect object is known by its document and number, so that a table of
// a million of them keeps none loaded; any other by its value. While a pair names an indirect object, the document
// counts it as used and doesn't give its number away.
class GAObjectPair {
  public:
    explicit GAObjectPair(const GAObject& object);
    GAObjectPair(const GAObjectPair& other);
    GAObjectPair(GAObjectPair&& other) noexcept;
    GAObjectPair& operator=(GAObjectPair other) noexcept;
    ~GAObjectPair();

    // The object, loaded again when needed.
    GAObject GetObject() const;

    size_t Hash() const;
    bool operator==(const GAObjectPair& other) const {
        return doc_ == other.doc_ && value_ == other.value_ && id_ == other.id_;
    }

  private:
    // Both are set for an indirect object only.
    GADoc doc_;
    GAObjectID id_;
    // Any other object.
    GAObject value_;
};

template <>
struct std::hash<GAObjectPair> {
    size_t operator()(const GAObjectPair& pair) const noexcept { return pair.Hash(); }
};
