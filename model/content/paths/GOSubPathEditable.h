#pragma once

#include <memory>
#include <vector>

#include "foundation/containers/GArray.h"
#include "model/content/paths/GOPathNode.h"
#include "model/content/paths/GOSubPath.h"

// A sub-path that is edited point by point. Beside its segments it keeps a node for each point, control points too:
//
//     moveto, line   the node alone
//     c              first control, node, second control
//     v              node, second control
//     y              first control, node
//
// Every edit of nodes writes them back as segments. The nodes that the last edit made or changed carry the flag
// GOPathNode::kTouched. Indices that callers give lie within the count of nodes.
class GOSubPathEditable : public GOSubPath {
  public:
    using Indices = GArray<int32_t>;

    GOSubPathEditable() = default;
    explicit GOSubPathEditable(const GOSubPath& source);
    GOSubPathEditable(const GOSubPathEditable& other) = default;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::SubPathEditable); }
    GOClone Clone(GOCloneStrategy& strategy) const override;

    int32_t CountPoints() const override;
    bool IsClosed() const override;
    void SetMoveTo(const GPoint& point) override;
    void SetRect(const GRect& rect) override;
    void SetRectOriginSize(const GPoint& origin, const GPoint& size) override;
    void LineTo(const GPoint& point) override;
    void CurveTo(const GPoint& control1, const GPoint& control2, const GPoint& end) override;
    void CurveToV(const GPoint& control2, const GPoint& end) override;
    void CurveToY(const GPoint& control1, const GPoint& end) override;
    void ClosePath() override;
    void Open() override;
    void Transform(const GMatrix& matrix) override;
    void Reverse() override;

    int32_t GetNodeCount() const { return int32_t(nodes_.size()); }
    GOPathNode& GetNode(int32_t index) { return nodes_[size_t(index)]; }
    const GOPathNode& GetNode(int32_t index) const { return nodes_[size_t(index)]; }
    void GetOnCurvePoints(GArray<GPoint>& points) const;

    // Pushes a selection bit on every node: set for those in the list.
    void SelectNodes(const Indices& indices);
    void GetSelectedNodes(Indices& indices) const;
    void PopSelectedNodes(Indices& indices);
    void SetNodeUserFlags(const Indices& indices, int32_t flags);
    void ClearNodeUserFlags(const Indices& indices, int32_t flags);
    void FindNodesInQuadrilateral(const GOQuadrilateral& area, Indices& indices) const;

    void TransformNodes(const Indices& indices, const GMatrix& matrix);
    // These answer whether anything changed.
    bool ConvertToLines(const Indices& indices);
    bool ConvertToCurves(const Indices& indices);
    // Turns the way out of each node into the direction of the way in.
    bool SmoothNodes(const Indices& indices);
    // Joins the segments on both sides.
    void DeleteNodes(const Indices& indices);
    // Splits the segment that ends at the node; for a moveto, the one that closes the sub-path. Answers the index.
    int32_t SplitSegment(int32_t index, double t);

    // After nodes were changed from outside.
    void Commit();
    void RebuildPathData();
    void RebuildNodes();

  private:
    static constexpr size_t kNone = size_t(-1);

    size_t FindPrevious(size_t index) const;
    size_t FindNext(size_t index) const;
    void Append(std::initializer_list<GOPathNode> nodes);
    void AppendRect(const GRect& rect);
    void Insert(size_t index, const GOPathNode& node);
    void Erase(size_t index);
    void ClearTouched();
    template <class Edit>
    bool EditFromLast(const Indices& indices, Edit&& edit);

    bool ConvertToLine(size_t index);
    bool ConvertToCurve(size_t index);
    bool Smooth(size_t index);
    size_t FindIncoming(size_t index) const;
    GPoint GetEndTangent(size_t index) const;
    std::vector<bool> MarkForDeletion(const Indices& indices) const;
    void JoinAround(std::vector<bool>& marked);
    void SplitLine(size_t index, double t);
    void SplitCurve(size_t index, double t);

    std::vector<GOPathNode> nodes_;
};
