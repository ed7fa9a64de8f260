#include "model/content/paths/GOPathBase.h"

#include "model/content/elements/GOBounds.h"
#include "model/document/GOCloneStrategy.h"

GOPathBase::GOPathBase(const GOPathBase& other) {
    GOCloneStrategyShallow strategy;
    subPaths_.Reserve(other.GetSubPathCount());
    for (const std::unique_ptr<GOSubPath>& subPath : other.subPaths_) {
        auto copy = GOCloneOf(*subPath, strategy);
        copy->SetOwnerPath(this);
        subPaths_.Append(std::move(copy));
    }
}

GOPathBase::~GOPathBase() = default;

int32_t GOPathBase::IndexOfSubPath(const GOSubPath* subPath) const {
    for (int32_t i = 0; i < subPaths_.GetCount(); ++i) {
        if (subPaths_[i].get() == subPath) return i;
    }
    return -1;
}

int32_t GOPathBase::CountPoints() const {
    int32_t count = 0;
    for (const std::unique_ptr<GOSubPath>& subPath : subPaths_) count += subPath->CountPoints();
    return count;
}

void GOPathBase::AppendSubPath(std::unique_ptr<GOSubPath> subPath) {
    subPath->SetOwnerPath(this);
    subPath->Compact();
    if (subPaths_.IsEmpty()) subPaths_.Reserve(1);
    subPaths_.Append(std::move(subPath));
    Changed();
}

void GOPathBase::ReplaceSubPath(int32_t index, std::unique_ptr<GOSubPath> subPath) {
    if (index < 0 || index >= subPaths_.GetCount()) return AppendSubPath(std::move(subPath));
    subPath->SetOwnerPath(this);
    subPaths_[index] = std::move(subPath);
    Changed();
}

std::unique_ptr<GOSubPath> GOPathBase::RemoveSubPath(GOSubPath* subPath) {
    return RemoveSubPathAt(IndexOfSubPath(subPath));
}

std::unique_ptr<GOSubPath> GOPathBase::RemoveSubPathAt(int32_t index) {
    if (index < 0 || index >= subPaths_.GetCount()) return nullptr;
    std::unique_ptr<GOSubPath> removed = std::move(subPaths_[index]);
    subPaths_.RemoveAt(index);
    removed->SetOwnerPath(nullptr);
    Changed();
    return removed;
}

void GOPathBase::GetBounds(GRect& bounds, int32_t space) const {
    bounds = GRect();
    for (const std::unique_ptr<GOSubPath>& subPath : subPaths_) {
        GRect part;
        subPath->GetBounds(part, space);
        GOAddRect(bounds, part);
    }
}

void GOPathBase::SetSubPathParents(GOContent* content) {
    for (const std::unique_ptr<GOSubPath>& subPath : subPaths_) subPath->SetParent(content);
}

void GOPathBase::ForgetSubPathBounds() {
    for (const std::unique_ptr<GOSubPath>& subPath : subPaths_) subPath->ForgetBounds();
}

void GOPathBase::AcceptSubPaths(GOVisitor& visitor) {
    for (GArray<std::unique_ptr<GOSubPath>>::Iterator subPath(subPaths_); subPath.Next();) (*subPath)->Accept(visitor);
}

// Drawing after a closed sub-path, or after a rectangle, goes on from where that began.
void GOPathBase::AppendPathData(const GPathData& data, const GMatrix& matrix) {
    GPathData transformed = data;
    transformed.Transform(matrix);
    std::unique_ptr<GOSubPath> open;
    GPoint start;
    bool started = false;
    const auto finish = [&] {
        if (open) AppendSubPath(std::move(open));
    };
    const auto begin = [&](const GPoint& point) {
        open = std::make_unique<GOSubPath>();
        open->SetMoveTo(point);
    };
    for (GPathDataIterator record(transformed); record.Next();) {
        const GPathOpcode opcode = record.GetOpcode();
        if (opcode == GPathOpcode::MoveTo || opcode == GPathOpcode::Rect) {
            finish();
            start = record.GetPoint();
            started = true;
            begin(start);
            if (opcode == GPathOpcode::MoveTo) continue;
            open->SetRectOriginSize(start, record.GetRectSize());
            finish();
            continue;
        }
        if (opcode == GPathOpcode::ClosePath) {
            if (open) open->ClosePath();
            finish();
            continue;
        }
        if (!started || opcode == GPathOpcode::None) continue;
        if (!open) begin(start);
        switch (opcode) {
            case GPathOpcode::CurveTo:
                open->CurveTo(record.GetPoint(), record.GetPoint2(), record.GetPoint3());
                break;
            case GPathOpcode::CurveTo5:
                open->CurveToV(record.GetPoint(), record.GetPoint2());
                break;
            case GPathOpcode::CurveTo6:
                open->CurveToY(record.GetPoint(), record.GetPoint2());
                break;
            default:
                open->LineTo(record.GetPoint());
        }
    }
    finish();
}
