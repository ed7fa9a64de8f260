#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "visitors/GOContentHasher.h"
#include "visitors/GOVisitorBase.h"

struct GRect;

// Tells whether a page still shows what it showed: the kind, place and looks of every content object, in the order of
// painting and with those of forms. The same page opened twice has equal signatures.
//
// Stored as a checksum, the page index and the records, all numbers as 32 bits with the lowest byte first. Places are
// in thousandths.
class GOPageSignature {
  public:
    static constexpr int32_t kVersion = 1;

    GOPageSignature() = default;
    // Throws GOSimpleException 1122200 for bytes that are no signature of the version.
    GOPageSignature(const GBuffer& bytes, int32_t version);
    void Serialize(GBuffer& bytes, int32_t& version) const;

    void SetPageIndex(int32_t index) { pageIndex_ = index; }
    int32_t GetPageIndex() const { return pageIndex_; }

    void AddRecord(GOContentObject& object, int32_t kind, const GRect& bounds, int32_t dataHash);
    int32_t GetCount() const { return int32_t(records_.size()); }
    // The record of an object that was met when the signature was made, as long as the page lives; -1 for others.
    int32_t FindObject(const GOContentObject& object) const { return FindObject(&object); }
    // The address is only compared.
    int32_t FindObject(const GOContentObject* object) const;
    // Before the page goes: other objects will have the same addresses.
    void ForgetObjects() { objects_ = Objects(); }

    // The same content, on whatever page.
    bool Compare(const GOPageSignature& other) const { return records_ == other.records_; }

  private:
    using Objects = std::unordered_map<const GOContentObject*, int32_t>;
    struct Record {
        int32_t kind, left, bottom, right, top, dataHash;
        bool operator==(const Record&) const = default;
    };

    int32_t pageIndex_ = -1;
    std::vector<Record> records_;
    Objects objects_;
};

// Fills the signature while it walks the page. It logs no failures: it runs while records are finished.
class GOVPageSignatureGenerator : public GOVisitorBase {
  public:
    explicit GOVPageSignatureGenerator(GOPageSignature& signature, GOStreamHashes* streams = nullptr);

    void BeginPage(GOPage& page) override;
    void VisitContentObject(GOContentObject& object) override;

  private:
    GOPageSignature& signature_;
    GOContentHasher hasher_;
};
