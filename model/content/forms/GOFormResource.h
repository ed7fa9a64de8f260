#pragma once

#include <cstdint>
#include <memory>

#include "model/content/forms/GOGroupEntry.h"
#include "model/content/forms/GOTransparencyGroup.h"
#include "model/content/forms/GOXObjectResource.h"
#include "pdf/objects/values/GADict.h"

class GDateTime;
struct GMatrix;
struct GRect;

// The stream of a form: reads and writes the entries of its dictionary, never its content. Changes are seen by all uses
// of the form; GOForm first gets a resource of its own.
class GOFormResource : public GOXObjectResource, public GOTransparencyGroup {
  public:
    explicit GOFormResource(const GAStream& stream);
    GOFormResource(const GOFormResource& other, GOCloneStrategy& strategy);
    ~GOFormResource() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::FormResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    std::unique_ptr<GOXObject> CreateElement() override;

    // Without a usable BBox these throw 1115000.
    void GetBBox(GRect& box) const;
    void GetTransformedBBox(GRect& box) const;
    void GetMatrix(GMatrix& matrix) const;
    void SetMatrix(const GMatrix& matrix);

    GAObject GetOPI() const;
    void SetOPI(const GAObject& opi);
    void RemoveOPI();
    // -1 when there is none.
    int32_t GetStructParent() const;
    // Now, when the form doesn't say.
    void GetLastModified(GDateTime& time) const;
    void SetLastModifiedNow();
    bool HasPieceInfo() const;

    // Makes the form a transparency group.
    GADict GetOrCreateGroupDict() { return GetGroup().GetOrCreate(); }
    bool IsTransparencyGroup() const override;
    void RemoveTransparencyGroup() override;
    GOColorSpaceResource* GetBlendColorSpace() override;
    void SetBlendColorSpace(GOColorSpaceResource* space) override;
    bool GetKnockout() const override { return GetGroup().GetFlag(GOGroupEntry::kKnockout); }
    void SetKnockout(bool on) override { GetGroup().SetFlag(GOGroupEntry::kKnockout, on); }
    bool GetIsolated() const override { return GetGroup().GetFlag(GOGroupEntry::kIsolated); }
    void SetIsolated(bool on) override { GetGroup().SetFlag(GOGroupEntry::kIsolated, on); }

  private:
    GADict GetDict() const { return stream_.GetDict(); }
    GOGroupEntry GetGroup() const { return GOGroupEntry(GetDict()); }

    GSharedObject<GOColorSpaceResource> blendSpace_;  // kept once found
};
