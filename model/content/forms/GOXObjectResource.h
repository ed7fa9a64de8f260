#pragma once

#include <cstdint>
#include <memory>

#include "model/document/resources/GOResource.h"
#include "pdf/objects/values/GAStream.h"

class GInStream;
class GOXObject;

// An external object's stream, shared by all uses of it.
class GOXObjectResource : public GOResource {
  public:
    explicit GOXObjectResource(const GAStream& stream) : stream_(stream) {}
    GOXObjectResource(const GOXObjectResource& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::XObjectResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    const GAObject& GetPDFObject() const override { return stream_; }
    void SetPDFObject(const GAObject& object) override;
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    // The element that one use of the object is.
    virtual std::unique_ptr<GOXObject> CreateElement();

    // The Length entry.
    int32_t GetLength() const;
    // The decoded data.
    std::unique_ptr<GInStream> GetDataStream() const;
    const GAStream& GetStream() const { return stream_; }

  protected:
    GAStream stream_;
};
