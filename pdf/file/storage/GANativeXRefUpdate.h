#pragma once

#include <memory>

#include "foundation/containers/GHashMap.h"
#include "pdf/file/reading/GAXRefOriginal.h"

class GANativeTempIndex;

// The cross-reference of a writable document, over what its file says: which objects are new, changed or freed, and the
// texts of those that had to leave memory.
class GANativeXRefUpdate : public GAXRef {
  public:
    explicit GANativeXRefUpdate(std::unique_ptr<GAXRefOriginal> original);
    ~GANativeXRefUpdate() override;

    uint16_t GetGeneration(uint32_t number) const override;
    int64_t GetByteOffset(const GAObjectID& id) const override;
    GAObjectID GetFirstObject() const override;
    uint32_t GetMaxObjectNumber() const override;
    uint32_t GetOriginalMaxObjectNumber() const override;

    bool IsInUse(const GAObjectID& id) const override;
    bool IsListedInUse(const GAObjectID& id) const override;
    bool IsChanged(const GAObjectID& id) const override;
    bool IsCompressed(const GAObjectID& id) const override;
    bool IsInXRefStream(const GAObjectID& id) const override;
    GAObjectID GetObjectStreamOf(const GAObjectID& id) const override;

    std::unique_ptr<GInStream> OpenObjectStream(const GAObjectID& id, bool& fromFile) override;
    std::unique_ptr<GInStream> OpenTrailerStream() override;
    std::unique_ptr<GOutStream> OpenObjectOutStream(const GAObjectID& id) override;
    std::unique_ptr<GOutStream> OpenPatchStream(const GAObjectID& id, const GBuffer& key) override;

    GAObjectID ReserveObjectNumber() override;
    bool ReleaseObjectNumber(const GAObjectID& id) override;

    void GetFreeObjects(GArray<GAObjectID>& out) const override;
    void GetObjectStreams(GArray<GAObjectID>& out) const override;
    void GetXRefStreams(GArray<GAObjectID>& out) const override;
    bool HasXRefTable() const override;
    const GArray<int64_t>& GetRevisions() const override;
    const GADict& GetTrailer() const override;
    GAXRefOriginal* GetOriginal() override { return original_.get(); }

  private:
    bool IsRewritten(const GAObjectID& id) const { return changed_.Contains(id) || new_.Contains(id); }

    std::unique_ptr<GAXRefOriginal> original_;
    uint32_t highest_;
    // Whether the file had the object in use.
    GHashMap<GAObjectID, bool> freed_;
    GHashMap<GAObjectID, bool> changed_;
    GHashMap<GAObjectID, bool> new_;
    // Streams that write a text may outlive this object.
    const std::shared_ptr<GANativeTempIndex> texts_;
};
