#pragma once

#include "foundation/streams/GPartialInStream.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/values/GADict.h"

// A stream of a file: a direct dictionary, and a window on the stored data that is never read itself. Every reader gets
// a clone of it, so the data stays where it is until someone asks.
//
// Where the data ends is found out for the first reader (GAStreamEnds); GASimpleException 1001025 when nothing tells.
// Writing changes nothing here: the output gets the true "Length".
//
// "F" may name another file that holds the data. Readers get it, but it never moves into a file that is written, nor
// into a clone: whoever made the document could so have it carry away what else lies in the user's folder.
class GAStreamNativeImp : public GAStreamImp, public GAObjectNativeImp {
  public:
    // For the parser. The window begins with the data and may reach beyond it.
    GAStreamNativeImp(const GADict& dict, std::unique_ptr<GPartialInStream> source, bool fromFile);
    // Takes the dictionary as its own; 1000103 when that belongs to a container. The window ends with the data.
    GAStreamNativeImp(const GAObjectID& id, const GADict& dict, std::unique_ptr<GPartialInStream> source);

    void ReplaceDataSource(std::unique_ptr<GPartialInStream> source);

    GADict GetDict() const override { return dict_; }
    // Throws GSimpleException 2452 when there is more data than memory should hold.
    void GetData(GBuffer& out) override;
    std::unique_ptr<GInStream> GetStream(bool decoded) override;
    // As stored in the document, whatever "F" names.
    std::unique_ptr<GInStream> OpenOwnData();
    void GetFilters(GArray<GAFilter>& filters) const override;
    GAObjectImp* AsObject() override { return this; }
    GAStreamImp* AsStream() override { return this; }

    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    // A stream has no inline form.
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    GAType GetType() const override { return GAType::Stream; }
    void SetCompressed(bool) override {}
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy& strategy) override;
    void Flatten(GATokenStack& tokens) override;
    void DetachFromDoc() override { GetDictImp().DetachFromDoc(); }
    void SetIdWord(const GAObjectID& id) override;
    void SetObjectNumber(const GAObjectID& id) override;
    void AttachToDoc(const GSharedObject<GADocLink>& doc) override;
    void Decrypt(const GAStandardSecurityHandler& handler) override;
    bool IsUnshared() const override { return GetDictImp().IsUnshared(); }
    void HashUpdate(GAHashAccumulator& accumulator) override;
    int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) override;

  private:
    GAObjectNativeImp& GetDictImp() const { return *dict_.GetImp()->AsNative(); }
    // Makes the window end with the data; false when nothing tells where that is.
    bool FindEnd();
    int64_t WriteDict(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption,
                      int64_t length) const;

    GADict dict_;
    std::unique_ptr<GPartialInStream> source_;
    // Whether the window ends where the data does.
    bool endIsKnown_;
    const bool fromFile_ = false;
};
