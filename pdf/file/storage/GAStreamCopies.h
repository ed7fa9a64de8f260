#pragma once

#include <unordered_map>
#include <vector>

#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAStream.h"

class GADoc;
class GANumber;
class GANativeObjectFactory;
class GOutStream;

// A stream object in the temporary store: "n g obj", the dictionary and the data, as in a file.
struct GAStreamRecord {
    // Of the data, counted from the record's start.
    int64_t offset;
    int64_t length;

    static GAStreamRecord Write(GOutStream& out, const GAObjectID& id, const GADict& dict, GInStream& data);
    // The text that takes the place of "TQVM:TessaryLength 999999999" in a record.
    static GBuffer GetLengthEntry(const GANumber& length);
};

// The streams that a document copied from others. A copy reads its source's data until the source's document saves or
// closes, or memory runs out; then the data moves into the temporary store.
class GAStreamCopies {
  public:
    explicit GAStreamCopies(GANativeObjectFactory& factory) : factory_(factory) {}

    void Add(const GAStream& source, GAObjectNativeImp& copy);
    void Remove(const GAObjectNativeImp& copy);
    void MoveAll();
    void MoveThoseFrom(const GADoc& doc);

  private:
    using Copies = std::vector<GAObjectNativeImp*>;

    void Move(const Copies& copies);

    GANativeObjectFactory& factory_;
    // The factory holds the copies and removes those that it drops.
    std::unordered_map<GAObject, Copies, GAObjectIdentityHash> copies_;
};
