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
//
// A save or a close kills every handle to a value of the document's file, and nobody tells the handle. What it holds
// itself can still be read; following a reference from it, changing it, cloning it and storing it throw
// GAExLowLevelNative 1000102 before anything changes, and so does storing a reference to an object of another document.
// A handle that isn't set throws GAExWrongObjectType. Whoever keeps handles listens to the document's signals
// (GADocMessages.h) or asks IsDead.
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
    GAObjectImp& RequireImp() const {
        if (!imp_) ThrowNotSet();
        return *imp_;
    }
    // Whether it is a file's value whose document was saved, closed or deleted since.
    bool IsDead() const;
    bool operator==(const GAObject& other) const { return imp_ == other.imp_; }

    GAType GetType() const { return RequireImp().GetType(); }
    bool IsNull() const { return GetType() == GAType::Null; }
    GAStorage GetStorage() const { return RequireImp().GetStorage(); }
    bool IsIndirect() const { return RequireImp().IsIndirect(); }
    bool IsDirect() const { return RequireImp().IsDirect(); }
    bool IsInline() const { return RequireImp().IsInline(); }
    // Direct objects of a file throw GAExLowLevelNative 1000101; inline ones answer 0.
    int32_t GetObjectNumber() const { return RequireImp().GetObjectNumber(); }
    int32_t GetGeneration() const { return RequireImp().GetGeneration(); }
    // The empty identifier unless the object is indirect.
    GAObjectID GetID() const;
    int32_t GetUseCount() const { return RequireImp().GetUseCount(); }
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
    [[noreturn]] static void ThrowNotSet();
    void AddRef() const {
        if (imp_) imp_->AddRef();
    }

    GAObjectImp* imp_ = nullptr;
};

// For tables keyed by the identity of objects.
struct GAObjectIdentityHash {
    size_t operator()(const GAObject& object) const { return reinterpret_cast<size_t>(object.GetImp()) >> 4; }
};
