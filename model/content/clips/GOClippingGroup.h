#pragma once

#include <vector>

#include "model/content/clips/GOClippingObject.h"

// Several clips in force at once: their intersection. Groups nest, and share their members.
class GOClippingGroup : public GOClippingObject {
  public:
    GOClippingGroup() = default;
    GOClippingGroup(const GOClippingGroup& source, GOCloneStrategy& strategy);
    ~GOClippingGroup() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ClippingGroup); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void SetParent(GOContent* parent) override;
    // These two reach every member, and leave the group's own state alone.
    void SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) override;
    void SetMarkedContentState(GOMarkedContentState* state) override;

    // Also true of a plain group all of whose members this one contains.
    bool Contains(const GOClippingObject* other) const override;
    bool TestIntersection(const GOQuadrilateral& quad, bool withInterior) const override;
    bool HasClip() const override;
    void GetBounds(GRect& bounds, int32_t space) const override;

    void Append(GOClippingObject* clip);
    // Searches nested groups too.
    bool Remove(const GOClippingObject* clip);
    int32_t GetCount() const { return int32_t(members_.size()); }
    GOClippingObject* GetAt(int32_t index) const { return members_[size_t(index)].Get(); }
    void SetAt(int32_t index, GOClippingObject* clip);

  protected:
    void AcceptMembers(GOVisitor& visitor);

  private:
    std::vector<GSharedObject<GOClippingObject>> members_;
};

// The clip as a group; null for a single clip. The texts of a text clipping group are one.
GOClippingGroup* GOAsPlainGroup(GOClippingObject* clip);
inline const GOClippingGroup* GOAsPlainGroup(const GOClippingObject* clip) {
    return GOAsPlainGroup(const_cast<GOClippingObject*>(clip));
}
