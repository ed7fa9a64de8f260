#include <algorithm>
#include <cmath>
#include <set>

#include "foundation/geometry/GGeometry.h"
#include "model/content/paths/GOSubPathEditable.h"

// The part of GOSubPathEditable that changes single nodes and the segments around them.

using Node = GOPathNode;

static GPoint Mix(GPoint a, GPoint b, double t) {
    return {a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)};
}

static GOPathNode MakeTouched(int32_t kind, const GPoint& point, int32_t flags = 0) {
    GOPathNode node(kind, point, false);
    node.SetFlags(flags | Node::kTouched);
    return node;
}

static double GetDistance(GPoint a, GPoint b) {
    return std::hypot(a.x - b.x, a.y - b.y);
}

void GOSubPathEditable::TransformNodes(const Indices& indices, const GMatrix& matrix) {
    for (int32_t index : indices) {
        const GPoint point = matrix.Transform(GetNode(index).GetPoint());
        GetNode(index).SetPoint(point.x, point.y);
    }
    Commit();
}

// From the last node to the first, so that nodes that come or go don't move those still to be edited.
template <class Edit>
bool GOSubPathEditable::EditFromLast(const Indices& indices, Edit&& edit) {
    bool isChanged = false;
    for (int32_t index : std::set<int32_t, std::greater<>>(indices.begin(), indices.end())) {
        isChanged = edit(size_t(index)) || isChanged;
    }
    Commit();
    return isChanged;
}

bool GOSubPathEditable::ConvertToLines(const Indices& indices) {
    return EditFromLast(indices, [&](size_t index) { return ConvertToLine(index); });
}
bool GOSubPathEditable::ConvertToCurves(const Indices& indices) {
    return EditFromLast(indices, [&](size_t index) { return ConvertToCurve(index); });
}
bool GOSubPathEditable::SmoothNodes(const Indices& indices) {
    return EditFromLast(indices, [&](size_t index) { return Smooth(index); });
}

bool GOSubPathEditable::ConvertToLine(size_t index) {
    const GOPathNode node = nodes_[index];
    if (!node.HasControlBefore() && !node.HasControlAfter()) return false;
    nodes_[index].SetKind(Node::kLineTo);
    if (node.HasControlAfter()) Erase(index + 1);
    if (node.HasControlBefore()) Erase(index - 1);
    return true;
}

bool GOSubPathEditable::ConvertToCurve(size_t index) {
    const size_t start = FindPrevious(index);
    if (nodes_[index].GetKind() != Node::kLineTo || start == kNone) return false;
    ClearTouched();
    const GPoint from = nodes_[start].GetPoint(), to = nodes_[index].GetPoint();
    nodes_[index].SetKind(Node::kCurve);
    Insert(index + 1, MakeTouched(Node::kControl, Mix(from, to, 2.0 / 3), nodes_[index].GetFlags()));
    Insert(index, MakeTouched(Node::kControl, Mix(from, to, 1.0 / 3), nodes_[index - 1].GetFlags()));
    return true;
}

// The node at which the segment into this one ends: for a moveto, the end of the closed sub-path when that lies on it,
// and else itself, for the line that closes it.
size_t GOSubPathEditable::FindIncoming(size_t index) const {
    if (nodes_[index].GetKind() != Node::kMoveTo) return index;
    size_t last = kNone;
    for (size_t i = FindNext(index); i != kNone && nodes_[i].GetKind() != Node::kMoveTo; i = FindNext(i)) last = i;
    if (last == kNone) return kNone;
    const GPoint start = nodes_[index].GetPoint(), end = nodes_[last].GetPoint();
    if (GIsClose(start.x, end.x) && GIsClose(start.y, end.y)) return last;
    return nodes_[last].IsClosed() ? index : kNone;
}

GPoint GOSubPathEditable::GetEndTangent(size_t index) const {
    const GOPathNode& node = nodes_[index];
    const GPoint end = node.GetPoint();
    size_t startIndex = FindPrevious(index);
    if (node.GetKind() == Node::kMoveTo) {
        for (size_t i = FindNext(index); i != kNone && nodes_[i].GetKind() != Node::kMoveTo; i = FindNext(i)) {
            startIndex = i;
        }
    }
    if (startIndex == kNone) return {};
    const GPoint start = nodes_[startIndex].GetPoint();
    if (!node.HasControlBefore() && !node.HasControlAfter()) return {end.x - start.x, end.y - start.y};
    const GPoint control1 = node.HasControlBefore() ? nodes_[index - 1].GetPoint() : start;
    const GPoint control2 = node.HasControlAfter() ? nodes_[index + 1].GetPoint() : end;
    return GBezierDerivative(1, start, control1, control2, end);
}

// A way in without a direction gives none to the way out.
bool GOSubPathEditable::Smooth(size_t index) {
    if (!nodes_[index].IsOnCurve()) return false;
    const size_t incoming = FindIncoming(index), next = FindNext(index);
    if (incoming == kNone || next == kNone) return false;
    const GPoint tangent = GetEndTangent(incoming);
    const double length = std::hypot(tangent.x, tangent.y);
    if (!(length > 0)) return false;
    const GPoint from = nodes_[index].GetPoint();
    const auto place = [&](double distance) {
        return GPoint{from.x + tangent.x * distance / length, from.y + tangent.y * distance / length};
    };
    if (nodes_[next].HasControlBefore()) {
        const GPoint control = place(GetDistance(nodes_[next - 1].GetPoint(), from));
        nodes_[next - 1].SetPoint(control.x, control.y);
        return true;
    }
    if (nodes_[next].GetKind() != Node::kCurveFromStart) return false;
    ClearTouched();
    const double distance = GetDistance(nodes_[next + 1].GetPoint(), nodes_[next].GetPoint());
    nodes_[next].SetKind(Node::kCurve);
    Insert(next, MakeTouched(Node::kControl, place(distance), nodes_[next - 1].GetFlags()));
    return true;
}

// With a node go the control behind it and the one before the next node: the first control of the segment into it and
// the second one of the segment out of it make the new segment.
std::vector<bool> GOSubPathEditable::MarkForDeletion(const Indices& indices) const {
    std::vector<bool> marked(nodes_.size());
    for (int32_t listed : indices) {
        const auto index = size_t(listed);
        marked[index] = true;
        if (!nodes_[index].IsOnCurve()) continue;
        if (nodes_[index].HasControlAfter()) marked[index + 1] = true;
        const size_t next = FindNext(index);
        if (next != kNone && nodes_[next].HasControlBefore()) marked[next - 1] = true;
    }
    return marked;
}

// Gives the nodes that stay the kinds that fit the controls that stay.
void GOSubPathEditable::JoinAround(std::vector<bool>& marked) {
    size_t orphan = kNone;  // the first control of a segment whose end goes
    for (size_t i = 0; i < nodes_.size(); ++i) {
        GOPathNode& node = nodes_[i];
        if (!node.IsOnCurve()) continue;
        if (marked[i]) {
            size_t heir = i;
            if (node.IsClosed()) {
                while (heir != kNone && marked[heir]) heir = FindPrevious(heir);
                if (heir != kNone) nodes_[heir].SetClosed(true);
            }
            if (node.GetKind() == Node::kMoveTo) {
                heir = i;
                while (heir != kNone && marked[heir]) heir = FindNext(heir);
                if (heir == kNone) continue;
                if (nodes_[heir].HasControlBefore()) marked[heir - 1] = true;
                if (nodes_[heir].HasControlAfter()) marked[heir + 1] = true;
                nodes_[heir].SetKind(Node::kMoveTo);
            } else if (node.HasControlBefore() && !marked[i - 1]) {
                orphan = i - 1;
            }
            continue;
        }
        bool hasBefore = node.HasControlBefore() && !marked[i - 1];
        const bool hasAfter = node.HasControlAfter() && !marked[i + 1];
        if (orphan != kNone) {
            const bool isTaken = node.GetKind() != Node::kMoveTo;
            if (isTaken && hasBefore) marked[i - 1] = true;
            if (!isTaken) marked[orphan] = true;
            hasBefore = isTaken;
            orphan = kNone;
        }
        if (node.GetKind() == Node::kMoveTo) continue;
        node.SetKind(hasBefore ? (hasAfter ? Node::kCurve : Node::kCurveToEnd)
                               : (hasAfter ? Node::kCurveFromStart : Node::kLineTo));
    }
    if (orphan != kNone) marked[orphan] = true;
}

void GOSubPathEditable::DeleteNodes(const Indices& indices) {
    std::vector<bool> marked = MarkForDeletion(indices);
    JoinAround(marked);
    std::vector<GOPathNode> kept;
    for (size_t i = 0; i < nodes_.size(); ++i) {
        if (!marked[i]) kept.push_back(nodes_[i]);
    }
    nodes_ = std::move(kept);
    ClearTouched();
    Commit();
}

int32_t GOSubPathEditable::SplitSegment(int32_t index, double t) {
    const GOPathNode& node = GetNode(index);
    if (node.HasControlBefore() || node.HasControlAfter()) {
        SplitCurve(size_t(index), t);
    } else if (node.IsOnCurve()) {
        SplitLine(size_t(index), t);
    }
    Commit();
    return index;
}

void GOSubPathEditable::SplitLine(size_t index, double t) {
    const bool isClosing = nodes_[index].GetKind() == Node::kMoveTo;
    size_t start = isClosing ? index : FindPrevious(index);
    while (isClosing && start != kNone && !nodes_[start].IsClosed()) start = FindNext(start);
    if (start == kNone) return;
    ClearTouched();
    GOPathNode added = MakeTouched(Node::kLineTo, Mix(nodes_[start].GetPoint(), nodes_[index].GetPoint(), t));
    if (!isClosing) return Insert(index, added);
    added.SetClosed(true);
    nodes_[start].SetClosed(false);
    Insert(start + (nodes_[start].HasControlAfter() ? 2 : 1), added);
}

void GOSubPathEditable::SplitCurve(size_t index, double t) {
    const size_t startIndex = FindPrevious(index);
    if (startIndex == kNone) return;
    ClearTouched();
    GOPathNode& node = nodes_[index];
    const bool hasBefore = node.HasControlBefore(), hasAfter = node.HasControlAfter();
    const GPoint start = nodes_[startIndex].GetPoint(), end = node.GetPoint();
    const GPoint control1 = hasBefore ? nodes_[index - 1].GetPoint() : start;
    const GPoint control2 = hasAfter ? nodes_[index + 1].GetPoint() : end;

    const GPoint first = Mix(start, control1, t), middle = Mix(control1, control2, t), last = Mix(control2, end, t);
    const GPoint before = Mix(first, middle, t), after = Mix(middle, last, t);
    if (hasBefore) nodes_[index - 1].SetPoint(first.x, first.y);
    if (hasAfter) nodes_[index + 1].SetPoint(last.x, last.y);
    if (!hasBefore) node.SetKind(Node::kCurve);
    const GOPathNode added[] = {MakeTouched(hasBefore ? Node::kCurve : Node::kCurveFromStart, Mix(before, after, t)),
                                MakeTouched(Node::kControl, before), MakeTouched(Node::kControl, after)};
    nodes_.insert(nodes_.begin() + ptrdiff_t(index), std::begin(added), std::end(added));
}
