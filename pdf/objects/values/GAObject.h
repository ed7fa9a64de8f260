#pragma once

#include <cstddef>
#include <utility>

#include "pdf/objects/bodies/GAObjectImp.h"
#include "pdf/objects/values/GAObjectID.h"

class GAArray;
class GABool;
class GADict;
class GAName;
class GANull;
class GANumber;
class GAProcessingStrategy;
class GAStream;
class GAString;
class GAVisitor;

// A counted handle to a PDF value, or to nothing. Two handles are equal when they hold the same value object.
//
// Handles do what implementations don't: they check types (GAExWrongObjectType), and they record for undo every edit of
// a file's object while the document's recording isn't suspended. Counts aren't atomic: a document and its values are
// used by one thread at a time.
class GAObject {
  public:
    GAObject() = default;
    explicit GAObject(GAObjectImp* imp) : imp_(imp) { AddRef(); }
    GAObject(const GAObject& other) : imp_(other.imp_) { AddRef(); }
    GAObject(GAObject&& other) noexcept : imp_(std::exchange(other.imp_, nullptr)) {}
    GAObject& operator=(GAObject other) noexcept {
        std::swap(imp_, other.imp_);
        return *this;
    }
    ~GAObject() { Reset(); }

    bool IsSet() const { return imp_ != nullptr; }
    void Reset() {
        if (GAObjectImp* old = std::exchange(imp_, nullptr)) old->Release();
    }
    GAObjectImp* GetImp() const { return imp_; }
    bool operator==(const GAObject& other) const { return imp_ == other.imp_; }

    GAType GetType() const { return imp_->GetType(); }
    bool IsNull() const { return GetType() == GAType::Null; }
    GAStorage GetStorage() const { return imp_->GetStorage(); }
    bool IsIndirect() const { return imp_->IsIndirect(); }
    bool IsDirect() const { return imp_->IsDirect(); }
    bool IsInline() const { return imp_->IsInline(); }
    // Direct objects of a file throw GAExLowLevelNative 1000101; inline ones answer 0.
    int32_t GetObjectNumber() const { return imp_->GetObjectNumber(); }
    int32_t GetGeneration() const { return imp_->GetGeneration(); }
    // The empty identifier unless the object is indirect.
    GAObjectID GetID() const;
    int32_t GetUseCount() const { return imp_->GetUseCount(); }
    GADoc GetDoc() const;

    // The same object as a handle of its kind; GAExWrongObjectType when it is of another.
    GAArray ToArray() const;
    GABool ToBool() const;
    GADict ToDict() const;
    GADoc ToDoc() const;
    GAName ToName() const;
    GANull ToNull() const;
    GANumber ToNumber() const;
    GAStream ToStream() const;
    GAString ToString() const;

    // These change what the handle holds, never the object it held.
    void Clone(GACloneStrategy& strategy, const GADoc& target);
    // An equivalent indirect object that target already has is taken in place of a new clone.
    void CloneOrShare(GACloneStrategy& strategy, const GADoc& target);
    void ReplaceByEquivalent();
    // Forgets the document's loaded copy and reads the object again.
    void Reload();
    // Direct and Indirect both ask for a value that belongs to a file.
    void ConvertStorage(GAStorage storage, const GADoc& doc);
    // Makes the object usable in doc, cloning it where needed. Answers whether the handle holds another object now.
    bool CopyToDoc(const GADoc& doc, bool isInline);

    // Compares whole graphs: content counts, storage doesn't.
    bool IsEquivalent(const GAObject& other) const;
    void Accept(GAVisitor& visitor, GAProcessingStrategy& strategy) const;

  private:
    void AddRef() const {
        if (imp_) imp_->AddRef();
    }

    GAObjectImp* imp_ = nullptr;
};

// For tables keyed by the identity of objects.
struct GAObjectIdentityHash {
    size_t operator()(const GAObject& object) const { return reinterpret_cast<size_t>(object.GetImp()) >> 4; }
};
