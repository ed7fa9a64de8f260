#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GFCFFDict;
class GFCFFObject;
class GFReportCFF;

enum class GFCFFType : int32_t { Data = 1, Index = 2, Dict = 3, DictIndex = 4 };

// A place in the output that a DICT has left open for the offset of an object.
struct GFCFFOffsetFixup {
    int32_t position;
    bool hasLength;  // the object's size stands before its offset
    uint8_t width;   // of each of the two
    const GFCFFObject* target;
    const GFCFFDict* base;  // what the offset counts from; null: the start of the font
};

// In memory a CFF font is a tree of these: where the file has an offset, a DICT holds the object itself. An object may
// have several holders, but must not lead back to itself.
//
// Offsets are known only when all is written, and their size moves what follows them. So all of them get one width in
// bytes, which is chosen beforehand and passed down the tree.
class GFCFFObject : public GRefCount {
  public:
    GFCFFType GetType() const { return type_; }

    // INT32_MAX for all that is larger.
    virtual int32_t GetSize(uint8_t width) const = 0;
    // Appends the object's own bytes, and a fixup for each offset among them.
    virtual void Write(uint8_t width, GBuffer& out, GArray<GFCFFOffsetFixup>& fixups) const = 0;
    // The number of bytes that belong to the object, or -1. Without copy they are borrowed and must outlive it.
    virtual int32_t Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) = 0;

  protected:
    explicit GFCFFObject(GFCFFType type) : type_(type) {}

  private:
    GFCFFType type_;
};

// The object as a T when it is of exactly that type; else, and for null, null.
template <class T>
T* GFCFFCast(GFCFFObject* object) {
    return object && object->GetType() == T::kType ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* GFCFFCast(const GFCFFObject* object) {
    return GFCFFCast<T>(const_cast<GFCFFObject*>(object));
}

// A run of bytes: the numbers before an operator, a charset, an encoding.
class GFCFFData : public GFCFFObject {
  public:
    static constexpr GFCFFType kType = GFCFFType::Data;

    explicit GFCFFData(GBuffer bytes = {}) : GFCFFObject(kType), buffer_(std::move(bytes)) {}

    const GBuffer& GetBuffer() const { return buffer_; }
    void SetBuffer(GBuffer bytes) { buffer_ = std::move(bytes); }

    int32_t GetSize(uint8_t) const override { return buffer_.GetLength(); }
    void Write(uint8_t, GBuffer& out, GArray<GFCFFOffsetFixup>&) const override { out += buffer_; }
    int32_t Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) override;

  protected:
    explicit GFCFFData(GFCFFType type) : GFCFFObject(type) {}

  private:
    GBuffer buffer_;
};

// True when the object is data that consists of exactly one number; it may be null. An integer loses its fraction.
bool GFCFFGetReal(const GFCFFObject* object, double& value);
bool GFCFFGetInteger(const GFCFFObject* object, int32_t& value);
// The numbers with which data begins; none for anything else.
GArray<double> GFCFFGetNumbers(const GFCFFObject* object);
