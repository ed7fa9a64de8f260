#pragma once

#include <memory>
#include <vector>

#include "fonts/access/finding/GFFileInfo.h"
#include "fonts/access/finding/GFParsedStream.h"
#include "fonts/access/finding/GFParsedStreamManager.h"

class GFFileManager;

// Keeps fonts and CMaps that were opened from files.
class GFCachePSMF {
  public:
    virtual ~GFCachePSMF() = default;

    // Null when there is none; lent until the next Store.
    virtual const GFParsedStream* Find(const GFFileInfo& file) = 0;
    virtual void Store(const GSharedObject<GFFileInfo>& file, const GFParsedStream& stream) = 0;
};

// Keeps all that somebody still uses, and of the others the ten that were asked for last.
class GFCachePSMFDefault final : public GFCachePSMF {
  public:
    const GFParsedStream* Find(const GFFileInfo& file) override;
    void Store(const GSharedObject<GFFileInfo>& file, const GFParsedStream& stream) override;

  private:
    struct Entry {
        GSharedObject<GFFileInfo> file;
        GFParsedStream stream;
        int64_t lastUse;
    };
    void DropUnused();

    std::vector<Entry> entries_;
    int64_t uses_ = 0;
};

// Finds fonts and CMaps in the folders of a font-file manager.
class GFParsedStreamManagerFiles : public GFParsedStreamManager {
  public:
    explicit GFParsedStreamManagerFiles(std::unique_ptr<GFFileManager> files);
    ~GFParsedStreamManagerFiles() override;

    GNameKey GetKindId() const override { return GFKinds::Get().managerFiles; }
    bool Find(const GString& name, GNameKey kind, GFParsedStream& out, bool allowCID) override;
    // Opens a record that the manager gave; false when it doesn't hold for its file any more.
    bool Find(const GSharedObject<GFFileInfo>& file, GFParsedStream& out);

  private:
    GFParsedStream Open(const GSharedObject<GFFileInfo>& file);

    std::unique_ptr<GFFileManager> files_;
    GFCachePSMFDefault cache_;
};

// Asks one after another, until one finds something. They are borrowed.
class GFParsedStreamManagerCombined : public GFParsedStreamManager {
  public:
    GFParsedStreamManagerCombined(GFParsedStreamManager& first, GFParsedStreamManager& second)
        : first_(first), second_(second) {}

    GNameKey GetKindId() const override { return GFKinds::Get().managerCombined; }
    bool Find(const GString& name, GNameKey kind, GFParsedStream& out, bool allowCID) override {
        return first_.Find(name, kind, out, allowCID) || second_.Find(name, kind, out, allowCID);
    }

  private:
    GFParsedStreamManager& first_;
    GFParsedStreamManager& second_;
};
