#pragma once

#include <bitset>
#include <cstdint>
#include <exception>
#include <memory>
#include <utility>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOContentObject.h"
#include "model/document/GOObject.h"

class GOContainer;
class GOPage;
struct GRect;

enum GOContentWarning : uint32_t { kTooManySavedStates = 5, kUnknownOperator = 6, kPropertiesNotFound = 7 };

// What a content stream, or a chain of them, describes: its objects in the order of painting.
//
// Children may be taken out and put in while a visitor walks them: every walk is known to its content, which moves it
// along, so that no child is left out or visited twice.
class GOContent : public GOObject {
  public:
    explicit GOContent(GOContainer* owner = nullptr);
    // Copies every child. The copy has no owner until it is given one.
    GOContent(const GOContent& source, GOCloneStrategy& strategy);
    ~GOContent() override;
    GOContent& operator=(const GOContent&) = delete;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Content); }

    virtual void Append(std::unique_ptr<GOContentObject> child);
    void InsertAt(int32_t index, std::unique_ptr<GOContentObject> child);
    // Takes the new child only when the existing one is found, and answers whether it did.
    bool InsertNextTo(const GOContentObject& existing, std::unique_ptr<GOContentObject>& child, bool before);
    // What is removed belongs to the caller, and can be used on any page; null when it was no child. A visitor that
    // removes the child it is shown has to keep it until its Accept has returned.
    std::unique_ptr<GOContentObject> Remove(const GOContentObject& child);
    std::unique_ptr<GOContentObject> RemoveAt(int32_t index);
    // The child lives on until no walk can be inside it.
    void Delete(const GOContentObject& child);
    void DeleteAt(int32_t index);
    // As Remove. Takes the new child only when the old one is found.
    std::unique_ptr<GOContentObject> Replace(const GOContentObject& oldChild,
                                             std::unique_ptr<GOContentObject>& newChild);

    int32_t GetCount() const { return children_.GetCount(); }
    GOContentObject* GetAt(int32_t index) const { return children_[index].get(); }
    // Of all that it paints, whatever its owner says.
    GRect GetContentBounds() const;
    // The child that the innermost walk stands on; -1 and null when none does.
    int32_t GetCurrentIndex() const;
    GOContentObject* GetCurrent() const;

    // A content remembers that it has to be written back, except while tracking is suspended. Suspending doesn't nest.
    virtual void MarkChanged() {
        changed_ = changed_ || tracking_;
        changeCount_ += tracking_;
    }
    void ClearChanged() { changed_ = false; }
    bool IsChanged() const { return changed_; }
    // Tells whether anything was changed in between.
    uint32_t GetChangeCount() const { return changeCount_; }
    void SuspendChangeTracking() { tracking_ = false; }
    void ResumeChangeTracking() { tracking_ = true; }
    bool IsTrackingChanges() const { return tracking_; }

    // False while a content is parsed, and for ever when that failed: it is never written back then.
    bool IsComplete() const { return complete_; }
    void SetComplete(bool complete) {
        complete_ = complete;
        if (complete) failure_ = nullptr;
    }
    // What parsing failed with, or what damaged data it passed over. It is done once, so whoever leads a visitor to the
    // content throws it again.
    void SetFailure(std::exception_ptr failure) { failure_ = std::move(failure); }
    void ThrowFailure() const {
        if (failure_) std::rethrow_exception(failure_);
    }

    GOContainer* GetOwner() const { return owner_; }
    // The page that shows the content, directly or in forms; may be null.
    GOPage* FindPage() const;
    GOContentLink* GetLink() const { return self_.link.Get(); }

    // Identifies a text object of this content. Never 0.
    int32_t NextID();

    // Odd things met while parsing: those of the lexer, and GOContentWarning.
    void AddWarning(uint32_t code) { warnings_.set(code); }
    std::bitset<8> GetWarnings() const { return warnings_; }

  protected:
    void SetOwner(GOContainer* owner) { owner_ = owner; }

    // The body of every Accept that walks children: in the strategy's order, and each failure goes to the handler.
    void AcceptChildren(GOVisitor& visitor);

  private:
    using Children = GArray<std::unique_ptr<GOContentObject>>;

    // Ends the link also when a constructor fails.
    struct Self {
        ~Self() { link->content = nullptr; }
        GSharedObject<GOContentLink> link;
    };

    int32_t FindChild(const GOContentObject& child) const;
    std::unique_ptr<GOContentObject> TakeOut(int32_t index);

    Children children_;
    Children deleted_;  // during a walk
    Self self_{GMakeShared<GOContentLink>(this)};
    GOContainer* owner_;
    const Children::Iterator* innermostWalk_ = nullptr;
    uint32_t changeCount_ = 0;
    bool changed_ = false;
    bool tracking_ = true;
    bool complete_ = true;
    std::exception_ptr failure_;
    int32_t nextID_ = 1;
    std::bitset<8> warnings_;
};
