#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/storage/GANativePDFTempFile.h"
#include "pdf/objects/values/GAObjectID.h"

// One text in the temporary store. Gives its blocks back when nobody reads it any more: a stream may still need the old
// text of an object that has a new one.
class GANativeTempText {
  public:
    explicit GANativeTempText(std::shared_ptr<GANativePDFTempFile> store) : store_(std::move(store)) {}
    GANativeTempText(const GANativeTempText&) = delete;
    GANativeTempText& operator=(const GANativeTempText&) = delete;
    ~GANativeTempText();

    int64_t GetLength() const { return length_; }
    void Append(const GBuffer& bytes);
    // Replaces out by the bytes from the position on, at most max.
    void Read(int64_t position, GBuffer& out, int32_t max) const;
    // Bytes beyond the end aren't taken. Returns the number of those that are.
    int32_t Overwrite(int64_t position, const GBuffer& bytes);

  private:
    const std::shared_ptr<GANativePDFTempFile> store_;
    std::vector<uint32_t> blocks_;
    int64_t length_ = 0;
};

// Which text the objects of a document have in its temporary store.
class GANativeTempIndex {
  public:
    // Null without one.
    std::shared_ptr<GANativeTempText> Find(const GAObjectID& id) const;
    std::shared_ptr<GANativeTempText> NewText();
    void Put(const GAObjectID& id, std::shared_ptr<GANativeTempText> text) { texts_.Put(id, std::move(text)); }
    void Remove(const GAObjectID& id) { texts_.Remove(id); }

  private:
    std::shared_ptr<GANativePDFTempFile> store_;
    GHashMap<GAObjectID, std::shared_ptr<GANativeTempText>> texts_;
};

class GANativeTempInStream : public GInStream {
  public:
    explicit GANativeTempInStream(std::shared_ptr<const GANativeTempText> text) : text_(std::move(text)) {}
    std::unique_ptr<GInStream> Clone() override { return std::make_unique<GANativeTempInStream>(*this); }
    int32_t Read(GBuffer& out, int32_t max) override;
    int64_t Skip(int64_t count) override;
    void Reset() override { position_ = 0; }

  private:
    std::shared_ptr<const GANativeTempText> text_;
    int64_t position_ = 0;
};

// Writes a new text for an object. Until the stream is destroyed the object keeps the old one, and for good when a
// write failed.
class GANativeTempOutStream : public GOutStream {
  public:
    GANativeTempOutStream(std::shared_ptr<GANativeTempIndex> index, const GAObjectID& id)
        : index_(std::move(index)), id_(id), text_(index_->NewText()) {}
    ~GANativeTempOutStream() override;
    int32_t Write(const GBuffer& bytes) override;

  private:
    const std::shared_ptr<GANativeTempIndex> index_;
    const GAObjectID id_;
    const std::shared_ptr<GANativeTempText> text_;
    bool isComplete_ = true;
};

// Writes over a part of a text, which keeps its length.
class GANativeTempPatchStream : public GOutStream {
  public:
    GANativeTempPatchStream(std::shared_ptr<GANativeTempText> text, int64_t position)
        : text_(std::move(text)), position_(position) {}
    int32_t Write(const GBuffer& bytes) override;

  private:
    const std::shared_ptr<GANativeTempText> text_;
    int64_t position_;
};
