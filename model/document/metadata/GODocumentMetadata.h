#pragma once

#include <memory>
#include <optional>

#include "foundation/signals/GSubject.h"
#include "foundation/text/GNameKey.h"
#include "model/document/metadata/GOXMPMetadata.h"
#include "pdf/objects/values/GADict.h"

struct GOInfoXMPMapping;

// Keeps a document's information dictionary and its XMP packet in agreement, for GODocument.
//
// It watches the packet that the object factory shares, and just before that is serialised goes through the values that
// both can hold. What one side lacks it gets from the other. Where they differ, a value that somebody has set in the
// packet wins, and otherwise the side whose stored date is the later one. What agrees isn't touched, since the packet
// can say more than the dictionary: other languages, several authors. A packet never wins with the mere notation of
// what the dictionary says.
//
// Which side is the later one is decided before anything is stamped, and holds until the packet is read again, after a
// save, an undo or a redo.
class GODocumentMetadata : public GObserver {
  public:
    // The handle is the one that will be saved through: it remembers that ModDate is set.
    explicit GODocumentMetadata(GADoc& doc) : doc_(doc) {}
    ~GODocumentMetadata() override;

    // For these see GODocument.
    GOXMPMetadata* GetXMPMetadata(bool create);
    const GOXMPMetadata* GetPrivateXMP();
    GOXMPStatus GetInfoValueFromXMP(GNameKey key, GString& text);
    void SetXMPValue(GNameKey key, const GString& text);
    bool SyncInfoAndXMP();

    // False when neither side could take the value.
    bool SetInfo(GNameKey key, const GString& text);
    bool MayModify() const;

    void ReleasePrivateXMP() {
        privateXMP_.reset();
        privateSource_.Reset();
    }

    void Update(GSubject* subject, int32_t aspect) override { OnXMPChanged(subject, aspect); }

  private:
    enum class Precedence { Info, Undecided, XMP };
    using Row = GOInfoXMPMapping;

    void OnXMPChanged(GSubject* subject, int32_t aspect);
    void ComputeMetadataPrecedence();

    // Each answers whether it wrote.
    bool SyncValue(GOXMPMetadata& xmp, GNameKey key);
    bool SyncAuthor(GOXMPMetadata& xmp);
    bool SyncKeywords(GOXMPMetadata& xmp);
    bool SyncTrapped(GOXMPMetadata& xmp);
    bool RemoveInfo(GNameKey key);
    // Whether the packet's value is to replace the dictionary's, from which it differs.
    bool Wins(const GOXMPMetadata& xmp, const Row& row, const std::optional<GString>& info, const GString& value) const;

    // Not set when there is something else in its place, or nothing and nothing is to be created.
    GADict GetInfo(bool create) const;
    std::optional<GString> GetInfoString(GNameKey key) const;
    bool SetInfoString(GNameKey key, const GString& text);
    std::optional<GBuffer> GetTrapped() const;
    bool SetTrapped(const GBuffer& value);

    GADoc& doc_;
    Precedence precedence_ = Precedence::Undecided;
    GAObject privateSource_;
    std::unique_ptr<GOXMPMetadata> privateXMP_;
};
