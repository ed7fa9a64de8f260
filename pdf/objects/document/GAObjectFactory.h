#pragma once

#include <cstdint>
#include <memory>

#include "pdf/objects/values/GAObject.h"

template <class T>
class GArray;
class GAArrayIteratorImp;
class GADictIteratorImp;
class GAFilter;
class GAXRefOriginal;
class GBuffer;
class GInStream;
class GNameKey;
class GString;
struct GAObjectID;

// Makes every value of one document. The handles ask it: GADict(doc, storage) is NewDict(storage) of doc's factory.
class GAObjectFactory {
  public:
    // The document owns the factory.
    explicit GAObjectFactory(GADocImp& doc) : doc_(doc) {}
    virtual ~GAObjectFactory() = default;
    GAObjectFactory(const GAObjectFactory&) = delete;
    GAObjectFactory& operator=(const GAObjectFactory&) = delete;

    virtual GAArray NewArray(GAStorage storage) = 0;
    virtual GABool NewBool(bool value, GAStorage storage) = 0;
    virtual GADict NewDict(GAStorage storage) = 0;
    virtual GAName NewName(GNameKey name, GAStorage storage) = 0;
    virtual GANumber NewNumber(double value, GAStorage storage) = 0;
    virtual GAString NewString(const GBuffer& bytes, GAStorage storage) = 0;
    virtual GAString NewTextString(const GString& text, GAStorage storage) = 0;
    // See GAStream's constructors.
    virtual GAStream NewStream(const GADict& dict, GInStream& data, bool encoded, const GArray<GAFilter>& filters) = 0;
    // These need no document. An iterator serves inline containers and those of a file, and must not outlive its own.
    static GANull NewNull();
    static std::unique_ptr<GAArrayIteratorImp> NewArrayIterator(const GAArray& array, bool reverse);
    static std::unique_ptr<GADictIteratorImp> NewDictIterator(const GADict& dict);

    // These live as long as somebody holds them, whatever becomes of the factory.
    GAArray NewInlineArray();
    GABool NewInlineBool(bool value);
    GADict NewInlineDict();
    GAName NewInlineName(GNameKey name);
    GANumber NewInlineNumber(double value);
    GAString NewInlineString(const GBuffer& bytes);

    // Another indirect object of the document with the same content; an empty handle when there is none, or when object
    // is used two or more times.
    virtual GAObject FindEquivalentObject(const GAObject& object) = 0;
    virtual int64_t GetByteOffset(const GAObjectID& id) = 0;
    virtual void ReleaseLoadedObjects() = 0;
    virtual GAObject ReloadObject(const GAObjectID& id) = 0;
    // Whether the object reads as null only because the file's can't be read. Ask when it was read.
    virtual bool IsUnreadable(const GAObjectID& id) const = 0;
    // One for each revision of the file, the current one last. The factory owns them.
    virtual void GetRevisionXRefs(GArray<GAXRefOriginal*>& xrefs) = 0;

  private:
    GADocImp& doc_;
};
