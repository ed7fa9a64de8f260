#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAObject.h"

class GBuffer;

// What GAObject::Accept reports, in document order: a container's begin, each key or index followed by the whole value,
// the container's end. Who only overrides VisitObject sees every value once.
class GAVisitor {
  public:
    virtual ~GAVisitor() = default;

    virtual void VisitObject(const GAObject& object);
    virtual void VisitNull(const GANull& null);
    virtual void VisitBool(const GABool& value);
    virtual void VisitNumber(const GANumber& number);
    virtual void VisitName(const GAName& name);
    virtual void VisitString(const GAString& string);
    virtual void VisitArray(const GAArray& array);
    virtual void VisitDict(const GADict& dict);
    virtual void VisitStream(const GAStream& stream);
    // Accept has no document to report: for callers that hand one over themselves.
    virtual void VisitDoc(const GADoc& doc);

    virtual void VisitKey(GNameKey key);
    virtual void VisitIndex(int32_t index);
    virtual void VisitArrayEnd(const GAArray& array);
    virtual void VisitDictEnd(const GADict& dict);
    virtual void VisitStreamEnd(const GAStream& stream);
};

// One step of a walk that is still to be taken.
struct GAToken {
    enum class Kind { DictBegin, DictEnd, ArrayBegin, ArrayEnd, StreamBegin, StreamEnd, Value, Enter, Entry, Element };

    Kind kind;
    GAObject object;
    // Element only.
    int32_t index = 0;
    // Entry only.
    GNameKey key = {};
};

// Worked off from its end: values push what comes last first.
class GATokenStack : public std::vector<GAToken> {};

// Appends the syntax of inline values, as page content holds them, to a buffer. Streams give their dictionary only.
class GAInlineGenerator : public GAVisitor {
  public:
    explicit GAInlineGenerator(GBuffer& out) : out_(out) {}

    void VisitNull(const GANull& null) override;
    void VisitBool(const GABool& value) override;
    void VisitNumber(const GANumber& number) override;
    void VisitName(const GAName& name) override;
    void VisitString(const GAString& string) override;
    void VisitArray(const GAArray& array) override;
    void VisitDict(const GADict& dict) override;
    void VisitStream(const GAStream& stream) override;
    void VisitKey(GNameKey key) override;
    void VisitArrayEnd(const GAArray& array) override;
    void VisitDictEnd(const GADict& dict) override;

  private:
    GBuffer& out_;
};
