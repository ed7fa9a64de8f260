#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOMarkedContent.h"

class GOCloneStrategy;
class GOContent;

// The part of a content object that says which marked-content sequences and how many compatibility sections enclose it.
class GOMarkable {
  public:
    virtual ~GOMarkable() = default;

    // The sequences around this object, outermost first.
    virtual GArray<GSharedObject<GOMarkedContentProperty>> GetItems() const;
    virtual void SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items);
    // Never null. Objects in the same sequences share one state.
    virtual GOMarkedContentState* GetMarkedContentState() const { return state_.Get(); }
    virtual void SetMarkedContentState(GOMarkedContentState* state);

    int32_t GetCompatibilityDepth() const { return compatibilityDepth_; }
    void SetCompatibilityDepth(int32_t depth);

    // The content that hears of changes; may be null.
    virtual GOContent* GetOwnerContent() const = 0;

  protected:
    GOMarkable();
    GOMarkable(const GOMarkable& other) = default;
    GOMarkable(const GOMarkable& other, GOCloneStrategy& strategy);

  private:
    void MarkOwnerChanged();

    GSharedObject<GOMarkedContentState> state_;
    int32_t compatibilityDepth_ = 0;
};
