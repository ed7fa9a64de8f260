#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"
#include "report/values/GrValue.h"

// The identity of a document, and what it says of itself.
struct GrFileInfo {
    enum Trapped : int32_t { kTrappedUnknown = 1, kTrapped, kNotTrapped };
    enum Thumbnails : int32_t { kNoThumbnails, kLatentThumbnails, kHasThumbnails };

    GBuffer firstID, secondID;
    GString path;
    GString relativePath;  // counts for no comparison
    GString creationDate, modificationDate, producer, creator, author, title, subject, keywords;
    Trapped trapped = kTrappedUnknown;
    int32_t pageCount = 0;
    int32_t majorVersion = -1, minorVersion = -1;
    bool wasRepaired = false;
    bool isLinearized = false;
    Thumbnails thumbnails = kNoThumbnails;
    bool readsLeftToRight = true;
    bool hasJobTicket = false;
    uint32_t encryption = 4;
    int32_t permissions = 0;
    uint32_t trapping = 3;
};

class GrValueFileInfo : public GrValueOf<GrValueFileInfo, kGrValueFileInfo> {
  public:
    explicit GrValueFileInfo(const GrFileInfo& info = {}) : info_(info) {}
    const GrFileInfo& GetInfo() const { return info_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitFileInfo(*this); }
    // Any dictionary will do: entries of the wrong type count as missing.
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueFileInfo& other) const;

  private:
    GrFileInfo info_;
};
