#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "model/content/paths/GOSubPath.h"

struct GMatrix;
class GOCloneStrategy;
class GOContent;
class GOContentObject;
struct GRect;

// The outline that paths and clip paths have in common: an ordered list of sub-paths, which it owns. The object that
// contains this part answers for matrix and fill rule, and hears of changes.
class GOPathBase {
  public:
    virtual ~GOPathBase();

    int32_t GetSubPathCount() const { return subPaths_.GetCount(); }
    // The index must lie within the count.
    GOSubPath* GetSubPath(int32_t index) const { return subPaths_[index].get(); }
    // -1 when it isn't here.
    int32_t IndexOfSubPath(const GOSubPath* subPath) const;
    int32_t CountPoints() const;

    void AppendSubPath(std::unique_ptr<GOSubPath> subPath);
    // An index outside the list appends.
    void ReplaceSubPath(int32_t index, std::unique_ptr<GOSubPath> subPath);
    // Null when it isn't here.
    std::unique_ptr<GOSubPath> RemoveSubPath(GOSubPath* subPath);
    std::unique_ptr<GOSubPath> RemoveSubPathAt(int32_t index);
    void DeleteSubPath(GOSubPath* subPath) { RemoveSubPath(subPath); }
    void DeleteSubPathAt(int32_t index) { RemoveSubPathAt(index); }

    // The union of the sub-paths' bounds; all zero without any.
    void GetBounds(GRect& bounds, int32_t space) const;

    // From the sub-paths' coordinates to the content's.
    virtual const GMatrix& GetMatrix() const = 0;
    virtual int32_t GetFillRule() const = 0;
    // The path or clip path that this is a part of.
    virtual GOContentObject* GetOwnerObject() = 0;
    const GOContentObject* GetOwnerObject() const { return const_cast<GOPathBase*>(this)->GetOwnerObject(); }
    GOContentObject* GetContentObject() { return GetOwnerObject(); }
    virtual bool IsSelected() const = 0;
    virtual void Changed() = 0;

  protected:
    GOPathBase() = default;
    GOPathBase(const GOPathBase& other);
    GOPathBase& operator=(const GOPathBase&) = delete;

    void SetSubPathParents(GOContent* content);
    void ForgetSubPathBounds();
    // Visits the sub-paths; the visitor may take some out or put some in.
    void AcceptSubPaths(GOVisitor& visitor);
    // Appends what the records describe.
    void AppendPathData(const GPathData& data, const GMatrix& matrix);

  private:
    GArray<std::unique_ptr<GOSubPath>> subPaths_;
};
