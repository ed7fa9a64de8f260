#pragma once

#include <cstdint>

#include "fonts/access/GFException.h"
#include "fonts/access/GFKinds.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GNonCopyable.h"
#include "foundation/memory/GRefCount.h"
#include "platform/files/GPathName.h"

class GInStream;

// What was read from a font file or a CMap: the base of all bodies behind the handles below. One of this very class
// stands for a source that is neither.
class GFParsedStreamImp : public GRefCount, GNonCopyable {
  public:
    // Both were read from the same files.
    virtual bool IsSameSource(const GFParsedStreamImp& other) const;
    virtual GNameKey GetKindId() const { return GFKinds::Get().unknown; }
    virtual bool IsKindOf(GNameKey kind) const { return kind == GFKinds::Get().unknown; }

    void SetSource(const GPathName& path) { sources_ = {path}; }
    void SetSources(const GArray<GPathName>& paths) { sources_ = paths; }

  private:
    GArray<GPathName> sources_;
};

// A counted handle of a body; may be empty. Handles of one kind derive from it and refuse all other bodies.
class GFParsedStream {
  public:
    GFParsedStream() = default;
    explicit GFParsedStream(GFParsedStreamImp* imp) : imp_(imp) {}
    explicit GFParsedStream(GSharedObject<GFParsedStreamImp> imp) : imp_(std::move(imp)) {}
    // These read the source. They never throw and never stay empty: look at the kind. Of several paths, the first one
    // is a font and the others its metrics.
    explicit GFParsedStream(const GPathName& path);
    explicit GFParsedStream(const GArray<GPathName>& paths);
    explicit GFParsedStream(GInStream& stream);
    GFParsedStream(const GFParsedStream& other) = default;
    virtual ~GFParsedStream() = default;

    // Shares the other's body. Throws and changes nothing when this handle can't hold it.
    virtual void Assign(const GFParsedStream& other) { imp_ = other.imp_; }
    GFParsedStream& operator=(const GFParsedStream& other) {
        Assign(other);
        return *this;
    }

    bool IsEmpty() const { return !imp_; }
    bool IsSame(const GFParsedStream& other) const { return imp_ == other.imp_; }
    // Throws 700010 when empty.
    GNameKey GetKind() const;
    // An empty handle is of every kind.
    bool CanBe(GNameKey kind) const { return !imp_ || imp_->IsKindOf(kind); }
    int32_t GetUseCount() const { return imp_ ? imp_->GetRefCount() : 0; }

    // Stores the body without looking at its kind.
    void SetImp(GFParsedStreamImp* imp) { imp_ = imp; }
    GFParsedStreamImp* GetBody() const { return imp_.Get(); }

  private:
    GSharedObject<GFParsedStreamImp> imp_;
};

// A handle that holds bodies of one kind only and throws the error for any other. Imp may be incomplete as long as
// nobody calls GetImp.
template <class Imp, GNameKey GFKinds::*kind, int32_t error, class Base = GFParsedStream>
class GFTypedStream : public Base {
  public:
    GFTypedStream() = default;
    explicit GFTypedStream(GFParsedStreamImp* imp) : Base(imp) {}
    explicit GFTypedStream(const GFParsedStream& other) : Base(other) { Check(other); }

    static bool IsCompatible(const GFParsedStream& other) { return other.CanBe(GFKinds::Get().*kind); }
    void Assign(const GFParsedStream& other) override {
        Check(other);
        Base::Assign(other);
    }
    // Throws 700010 when empty.
    Imp& GetImp() const {
        if (this->IsEmpty()) throw GFException(kGFNoData);
        Check(*this);
        return static_cast<Imp&>(*this->GetBody());
    }

  private:
    static void Check(const GFParsedStream& other) {
        if (!IsCompatible(other)) throw GFException(error);
    }
};
