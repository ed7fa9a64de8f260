#include "model/content/paths/GOSubPathEditable.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "foundation/geometry/GGeometry.h"
#include "model/content/paths/GOQuadrilateral.h"

static GOPathNode MakeNode(int32_t kind, const GPoint& point) {
    GOPathNode node(kind, point, false);
    node.SetFlags(GOPathNode::kTouched);
    return node;
}

void GOSubPath::Reverse() {
    GOSubPathEditable editable(*this);
    editable.Reverse();
    data_ = editable.GetPathData();
    Changed();
}

GOSubPathEditable::GOSubPathEditable(const GOSubPath& source) : GOSubPath(source) {
    RebuildNodes();
}

GOClone GOSubPathEditable::Clone(GOCloneStrategy&) const {
    return std::make_unique<GOSubPathEditable>(*this);
}

size_t GOSubPathEditable::FindPrevious(size_t index) const {
    while (index-- > 0) {
        if (nodes_[index].IsOnCurve()) return index;
    }
    return kNone;
}

size_t GOSubPathEditable::FindNext(size_t index) const {
    while (++index < nodes_.size()) {
        if (nodes_[index].IsOnCurve()) return index;
    }
    return kNone;
}

void GOSubPathEditable::ClearTouched() {
    for (GOPathNode& node : nodes_) node.ClearFlags(GOPathNode::kTouched);
}

void GOSubPathEditable::Append(std::initializer_list<GOPathNode> nodes) {
    ClearTouched();
    nodes_.insert(nodes_.end(), nodes);
}

void GOSubPathEditable::AppendRect(const GRect& rect) {
    nodes_.insert(
        nodes_.end(),
        {MakeNode(GOPathNode::kMoveTo, {rect.x0, rect.y0}), MakeNode(GOPathNode::kLineTo, {rect.x1, rect.y0}),
         MakeNode(GOPathNode::kLineTo, {rect.x1, rect.y1}), MakeNode(GOPathNode::kLineTo, {rect.x0, rect.y1})});
    nodes_.back().SetClosed(true);
}

void GOSubPathEditable::Insert(size_t index, const GOPathNode& node) {
    nodes_.insert(nodes_.begin() + ptrdiff_t(index), node);
}

void GOSubPathEditable::Erase(size_t index) {
    nodes_.erase(nodes_.begin() + ptrdiff_t(index));
}

int32_t GOSubPathEditable::CountPoints() const {
    return int32_t(
        std::count_if(nodes_.begin(), nodes_.end(), [](const GOPathNode& node) { return node.IsOnCurve(); }));
}

bool GOSubPathEditable::IsClosed() const {
    const size_t last = FindPrevious(nodes_.size());
    return last != kNone && nodes_[last].IsClosed();
}

void GOSubPathEditable::SetMoveTo(const GPoint& point) {
    nodes_ = {MakeNode(GOPathNode::kMoveTo, point)};
    GOSubPath::SetMoveTo(point);
}

void GOSubPathEditable::SetRect(const GRect& rect) {
    nodes_.clear();
    AppendRect(rect);
    GOSubPath::SetRect(rect);
}

void GOSubPathEditable::SetRectOriginSize(const GPoint& origin, const GPoint& size) {
    nodes_.clear();
    AppendRect({origin.x, origin.y, origin.x + size.x, origin.y + size.y});
    GOSubPath::SetRectOriginSize(origin, size);
}

void GOSubPathEditable::LineTo(const GPoint& point) {
    Append({MakeNode(GOPathNode::kLineTo, point)});
    GOSubPath::LineTo(point);
}

void GOSubPathEditable::CurveTo(const GPoint& control1, const GPoint& control2, const GPoint& end) {
    Append({MakeNode(GOPathNode::kControl, control1), MakeNode(GOPathNode::kCurve, end),
            MakeNode(GOPathNode::kControl, control2)});
    GOSubPath::CurveTo(control1, control2, end);
}

void GOSubPathEditable::CurveToV(const GPoint& control2, const GPoint& end) {
    Append({MakeNode(GOPathNode::kCurveFromStart, end), MakeNode(GOPathNode::kControl, control2)});
    GOSubPath::CurveToV(control2, end);
}

void GOSubPathEditable::CurveToY(const GPoint& control1, const GPoint& end) {
    Append({MakeNode(GOPathNode::kControl, control1), MakeNode(GOPathNode::kCurveToEnd, end)});
    GOSubPath::CurveToY(control1, end);
}

void GOSubPathEditable::ClosePath() {
    const size_t last = FindPrevious(nodes_.size());
    if (last == kNone) return;
    nodes_[last].SetClosed(true);
    GOSubPath::ClosePath();
}

void GOSubPathEditable::Open() {
    const size_t last = FindPrevious(nodes_.size());
    if (last == kNone) return;
    nodes_[last].SetClosed(false);
    GOSubPath::Open();
}

void GOSubPathEditable::Transform(const GMatrix& matrix) {
    for (GOPathNode& node : nodes_) {
        const GPoint point = matrix.Transform(node.GetPoint());
        node.SetPoint(point.x, point.y);
    }
    Commit();
}

// What was the first control of a curve is its second one now, and stands on the other side of its end.
void GOSubPathEditable::Reverse() {
    std::vector<GOPathNode> reversed;
    int32_t kind = GOPathNode::kMoveTo;
    bool isClosed = false;
    for (size_t i = nodes_.size(); i-- > 0;) {
        GOPathNode node = nodes_[i];
        if (!node.IsOnCurve()) continue;
        node.SetKind(kind == GOPathNode::kCurveToEnd       ? int32_t{GOPathNode::kCurveFromStart}
                     : kind == GOPathNode::kCurveFromStart ? int32_t{GOPathNode::kCurveToEnd}
                                                           : kind);
        kind = nodes_[i].GetKind();
        isClosed = isClosed || node.IsClosed();
        node.SetClosed(isClosed && kind == GOPathNode::kMoveTo);
        if (node.IsClosed()) isClosed = false;
        reversed.push_back(node);
        size_t end = i + 1;
        while (end < nodes_.size() && !nodes_[end].IsOnCurve()) ++end;
        while (end > i + 1) reversed.push_back(nodes_[--end]);
    }
    nodes_ = std::move(reversed);
    Commit();
}

void GOSubPathEditable::GetOnCurvePoints(GArray<GPoint>& points) const {
    for (const GOPathNode& node : nodes_) {
        if (node.IsOnCurve()) points.Append(node.GetPoint());
    }
}

void GOSubPathEditable::SelectNodes(const Indices& indices) {
    const std::set<int32_t> selected(indices.begin(), indices.end());
    for (int32_t i = 0; i < GetNodeCount(); ++i) GetNode(i).Push(selected.contains(i));
}

void GOSubPathEditable::GetSelectedNodes(Indices& indices) const {
    indices.RemoveAll();
    for (int32_t i = 0; i < GetNodeCount(); ++i) {
        if (GetNode(i).IsSelected()) indices.Append(i);
    }
}

void GOSubPathEditable::PopSelectedNodes(Indices& indices) {
    GetSelectedNodes(indices);
    for (GOPathNode& node : nodes_) node.Pop();
}

void GOSubPathEditable::SetNodeUserFlags(const Indices& indices, int32_t flags) {
    for (int32_t index : indices) GetNode(index).SetFlags(flags);
}

void GOSubPathEditable::ClearNodeUserFlags(const Indices& indices, int32_t flags) {
    for (int32_t index : indices) GetNode(index).ClearFlags(flags);
}

void GOSubPathEditable::FindNodesInQuadrilateral(const GOQuadrilateral& area, Indices& indices) const {
    indices.RemoveAll();
    for (int32_t i = 0; i < GetNodeCount(); ++i) {
        if (area.ContainsPoint(GetNode(i).GetPoint())) indices.Append(i);
    }
}

void GOSubPathEditable::Commit() {
    RebuildPathData();
    Changed();
}

// Nodes that don't stand as they must are left out.
void GOSubPathEditable::RebuildPathData() {
    GPathData& data = EditPathData();
    data.Clear();
    const GOPathNode *end = nullptr, *control = nullptr;
    const auto close = [&](const GOPathNode& node) {
        if (node.IsClosed()) data.ClosePath();
    };
    for (const GOPathNode& node : nodes_) {
        if (node.IsOnCurve()) end = nullptr;
        switch (node.GetKind()) {
            case GOPathNode::kMoveTo:
                data.MoveTo(node.GetPoint());
                close(node);
                break;
            case GOPathNode::kLineTo:
                data.LineTo(node.GetPoint());
                close(node);
                break;
            case GOPathNode::kCurve:
            case GOPathNode::kCurveFromStart:
                end = &node;
                break;
            case GOPathNode::kCurveToEnd:
                if (!control) break;
                data.CurveTo6(control->GetPoint(), node.GetPoint());
                close(node);
                control = nullptr;
                break;
            default:
                if (!end) {
                    control = &node;
                    break;
                }
                if (end->GetKind() == GOPathNode::kCurveFromStart) {
                    data.CurveTo5(node.GetPoint(), end->GetPoint());
                    close(*end);
                } else if (control) {
                    data.CurveTo(control->GetPoint(), node.GetPoint(), end->GetPoint());
                    close(*end);
                }
                end = control = nullptr;
        }
    }
}

void GOSubPathEditable::RebuildNodes() {
    nodes_.clear();
    using Node = GOPathNode;
    const auto add = [this](std::initializer_list<Node> nodes) { nodes_.insert(nodes_.end(), nodes); };
    size_t firstOfLastRecord = 0;
    for (GPathDataIterator record(GetPathData()); record.Next();) {
        const GPoint a = record.GetPoint(), b = record.GetPoint2(), c = record.GetPoint3();
        if (record.GetOpcode() != GPathOpcode::ClosePath) firstOfLastRecord = nodes_.size();
        switch (record.GetOpcode()) {
            case GPathOpcode::MoveTo:
                add({MakeNode(Node::kMoveTo, a)});
                break;
            case GPathOpcode::Rect:
                AppendRect(record.GetRect());
                break;
            case GPathOpcode::LineTo:
                add({MakeNode(Node::kLineTo, a)});
                break;
            case GPathOpcode::CurveTo:
                add({MakeNode(Node::kControl, a), MakeNode(Node::kCurve, c), MakeNode(Node::kControl, b)});
                break;
            case GPathOpcode::CurveTo5:
                add({MakeNode(Node::kCurveFromStart, b), MakeNode(Node::kControl, a)});
                break;
            case GPathOpcode::CurveTo6:
                add({MakeNode(Node::kControl, a), MakeNode(Node::kCurveToEnd, b)});
                break;
            case GPathOpcode::ClosePath:
                if (const size_t last = FindPrevious(nodes_.size()); last != kNone) nodes_[last].SetClosed(true);
                break;
            case GPathOpcode::None:
                break;
        }
    }
    for (size_t i = 0; i < firstOfLastRecord; ++i) nodes_[i].ClearFlags(Node::kTouched);
}
