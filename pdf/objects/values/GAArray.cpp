#include "pdf/objects/values/GAArray.h"

#include <cmath>
#include <utility>

#include "foundation/geometry/GMatrix.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/document/GAUndoRecords.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAHashingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

GAArray::GAArray(GAArrayImp* imp) : GAObject(imp->AsObject()) {}
GAArray::GAArray(const GADoc& doc, GAStorage storage) : GAArray(doc.RequireObjectFactory().NewArray(storage)) {}

int32_t GAArray::GetCount() const {
    return RequireImp().AsArray()->GetCount();
}
GAObject GAArray::Get(int32_t index) const {
    return RequireImp().AsArray()->Get(index);
}
GAArray GAArray::GetArray(int32_t index) const {
    return Get(index).ToArray();
}
GABool GAArray::GetBool(int32_t index) const {
    return Get(index).ToBool();
}
GADict GAArray::GetDict(int32_t index) const {
    return Get(index).ToDict();
}
GAName GAArray::GetName(int32_t index) const {
    return Get(index).ToName();
}
GANumber GAArray::GetNumber(int32_t index) const {
    return Get(index).ToNumber();
}
GAStream GAArray::GetStream(int32_t index) const {
    return Get(index).ToStream();
}
GAString GAArray::GetString(int32_t index) const {
    return Get(index).ToString();
}

void GAArray::Put(int32_t index, const GAObject& value) const {
    if (index >= GetCount()) return Insert(index, value);
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    GAObject old = undo ? Get(index) : GAObject();
    RequireImp().AsArray()->Put(index, value);
    if (undo) undo->AddRecord(std::make_unique<GAUndoArrayPut>(*this, index, Get(index), old));
}

void GAArray::Insert(int32_t index, const GAObject& value) const {
    if (index < 0) return;
    if (index >= GetCount()) {
        // The value first, since it may be refused.
        Append(value);
        while (GetCount() <= index) Insert(GetCount() - 1, GANull());
        return;
    }
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    RequireImp().AsArray()->Insert(index, value);
    if (undo) undo->AddRecord(std::make_unique<GAUndoArrayInsert>(*this, index, Get(index)));
}

void GAArray::Append(const GAObject& value) const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    RequireImp().AsArray()->Append(value);
    if (undo) undo->AddRecord(std::make_unique<GAUndoArrayInsert>(*this, GetCount() - 1, Get(GetCount() - 1)));
}

void GAArray::Remove(int32_t index) const {
    if (index < 0 || index >= GetCount()) return;
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    GAObject old = undo ? Get(index) : GAObject();
    RequireImp().AsArray()->Remove(index);
    if (undo) undo->AddRecord(std::make_unique<GAUndoArrayRemove>(*this, index, old));
}

void GAArray::RemoveObject(const GAObject& value) const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    if (!undo) return RequireImp().AsArray()->RemoveObject(value);
    for (int32_t i = 0, count = GetCount(); i < count; ++i) {
        if (Get(i) == value) return Remove(i);
    }
}

void GAArray::Clear() const {
    GAUndoManager* undo = GAGetRecordingUndoManager(*this);
    std::vector<GAObject> old;
    if (undo) {
        for (int32_t i = 0, count = GetCount(); i < count; ++i) old.push_back(Get(i));
    }
    RequireImp().AsArray()->Clear();
    for (auto i = static_cast<int32_t>(old.size()); i-- > 0;) {
        undo->AddRecord(std::make_unique<GAUndoArrayRemove>(*this, i, old[i]));
    }
}

namespace {

constexpr double kInfinity = 1e9;

}  // namespace

double GAArray::GetRealAt(int32_t index) const {
    double value = GetNumber(index).GetReal();
    return std::fabs(value) == kInfinity ? std::copysign(HUGE_VAL, value) : value;
}

void GAArray::SetRealAt(int32_t index, double value) const {
    if (std::isinf(value)) value = std::copysign(kInfinity, value);
    Put(index, GANumber(GetDoc(), value, GAStorage::Direct));
}

void GAArray::GetRect(GRect& rect) const {
    rect = {GetRealAt(0), GetRealAt(1), GetRealAt(2), GetRealAt(3)};
    if (rect.x0 > rect.x1) std::swap(rect.x0, rect.x1);
    if (rect.y0 > rect.y1) std::swap(rect.y0, rect.y1);
}

void GAArray::SetRect(const GRect& rect) const {
    while (GetCount() > 4) Remove(GetCount() - 1);
    SetRealAt(0, rect.x0);
    SetRealAt(1, rect.y0);
    SetRealAt(2, rect.x1);
    SetRealAt(3, rect.y1);
}

void GAArray::GetMatrix(GMatrix& matrix) const {
    matrix = {GetNumber(0).GetReal(), GetNumber(1).GetReal(), GetNumber(2).GetReal(),
              GetNumber(3).GetReal(), GetNumber(4).GetReal(), GetNumber(5).GetReal()};
}

void GAArray::SetMatrix(const GMatrix& matrix) const {
    Clear();
    GADoc doc = GetDoc();
    for (double value : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) {
        Append(GANumber(doc, value, GAStorage::Direct));
    }
}

int32_t GAArray::Hash(GAHashingStrategy& strategy) const {
    int32_t count = GetCount();
    uint32_t hash = static_cast<uint32_t>(count) * 1234598863;
    GAHashingStrategy::Level level(strategy);
    if (!level.MayLookInside()) return static_cast<int32_t>(hash);
    for (int32_t i = 0; i < count; ++i) {
        hash += static_cast<uint32_t>(strategy.Hash(Get(i))) ^ static_cast<uint32_t>(i) * 1500450271;
    }
    return static_cast<int32_t>(hash);
}

void GAArray::Flatten(GATokenStack& tokens) const {
    int32_t count = GetCount();
    tokens.push_back({GAToken::Kind::ArrayEnd, *this});
    for (int32_t i = count; i-- > 0;) tokens.push_back({GAToken::Kind::Element, Get(i), i});
    tokens.push_back({GAToken::Kind::ArrayBegin, *this});
}

GAArrayIterator::GAArrayIterator(const GAArray& array, bool reverse)
    : array_(array), imp_(GAObjectFactory::NewArrayIterator(array, reverse)) {}
GAArrayIterator::~GAArrayIterator() = default;
bool GAArrayIterator::Next(GAObject& out) {
    return imp_->Next(out);
}
int32_t GAArrayIterator::GetIndex() const {
    return imp_->GetIndex();
}
