#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GFastAllocatable.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObject.h"

class GBuffer;
class GOAnnotation;
class GOContentObject;
class GODocument;
class GOPage;

enum GrObjectIDType : int32_t {
    kGrNoID,
    kGrAnyObjectID,
    kGrContentObjectID,
    kGrAnnotationID,
    kGrPageID,
    kGrDocumentID,
    kGrRemovedContentObjectID,
    kGrUniqueObjectID,
    kGrReportID,
    kGrAreaID,
};

// By the name under "Type" in a stored dictionary; kGrNoID for any other name.
GrObjectIDType GrObjectIDTypeFromName(const GBuffer& name);

// Says which object a finding is about, also when it was stored and the object is long gone. The stored form is a
// dictionary, or a number for a content object; GrReadStoredObjectID reads them all.
class GrObjectID : public GFastAllocatable {
  public:
    virtual ~GrObjectID() = default;
    virtual std::unique_ptr<GrObjectID> Clone() const = 0;
    virtual GrObjectIDType GetType() const = 0;

    // Throws GAExWrongObjectType when an entry is missing.
    virtual void ReadFromPDF(const GAObject& stored) = 0;
    // The null object for an ID that says nothing without its live object.
    virtual GAObject WriteToPDF(const GADoc& target) const = 0;

    virtual bool Equals(const GrObjectID& other) const = 0;
    virtual int32_t GetKey() const = 0;
    // What records hash by: it leaves out rectangles, which are equal within a tolerance, and annotations' addresses.
    virtual int32_t GetTableKey() const { return GetKey(); }

    // Puts the place in the current page slice's signature for a live content object.
    virtual void Resolve() {}
    // Whether the ID means nothing once its page has another signature.
    virtual bool DependsOnSignature() const { return false; }
    // Its page has moved by so many places.
    virtual void MovePage(int32_t) {}

  protected:
    GrObjectID() = default;
    GrObjectID(const GrObjectID&) = default;
    GrObjectID& operator=(const GrObjectID&) = default;
};

// The base of every kind. The kind brings IsEqual for two of its own.
template <class Kind, GrObjectIDType type>
class GrObjectIDOf : public GrObjectID {
  public:
    std::unique_ptr<GrObjectID> Clone() const final { return std::make_unique<Kind>(Cast(*this)); }
    GrObjectIDType GetType() const final { return type; }
    bool Equals(const GrObjectID& other) const final {
        return other.GetType() == type && Cast(*this).IsEqual(Cast(other));
    }

  private:
    static const Kind& Cast(const GrObjectID& id) { return static_cast<const Kind&>(id); }
};

// Hash and equality for tables whose keys point to IDs. Annotations in one rectangle stay apart in them, and one that
// was read is the same as the live one at its place.
struct GrObjectIDKey {
    size_t operator()(const GrObjectID* id) const { return uint32_t(id->GetTableKey()); }
    bool operator()(const GrObjectID* a, const GrObjectID* b) const;
};

// An object of which nothing is known but that it isn't another one.
class GrAnyObjectID : public GrObjectIDOf<GrAnyObjectID, kGrAnyObjectID> {
  public:
    explicit GrAnyObjectID(int32_t index = 0) : index_(index) {}

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrAnyObjectID& other) const { return index_ == other.index_; }
    int32_t GetKey() const override { return index_; }

  private:
    int32_t index_;
};

// An object of a page's content: by its address while the page is walked, then by its place in the page's signature.
// The address is never followed, since a fix may have deleted the object. What a streamed form showed is gone at once,
// and goes by its distance from the form.
class GrContentObjectID : public GrObjectIDOf<GrContentObjectID, kGrContentObjectID> {
  public:
    explicit GrContentObjectID(const GOContentObject& object, int32_t distance = 0)
        : object_(&object), distance_(distance) {}
    explicit GrContentObjectID(int32_t index) : index_(index) {}
    // -1 before it is resolved, and when the signature doesn't have the object.
    int32_t GetIndex() const { return index_; }

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrContentObjectID& other) const {
        return object_ == other.object_ && distance_ == other.distance_ && index_ == other.index_;
    }
    int32_t GetKey() const override;
    // Without a current page slice the ID stays live.
    void Resolve() override;
    bool DependsOnSignature() const override { return !object_; }

  private:
    const GOContentObject* object_ = nullptr;
    int32_t distance_ = 0;
    int32_t index_ = -1;
};

// An annotation: by its dictionary, which is compared but never read, and once it was stored, by its rectangle.
class GrAnnotationID : public GrObjectIDOf<GrAnnotationID, kGrAnnotationID> {
  public:
    explicit GrAnnotationID(const GOAnnotation* annotation = nullptr);
    // All zero when the annotation has none.
    const GRect& GetRect() const { return rect_; }
    // Among those of its page; -1 without one.
    int32_t GetIndex() const { return index_; }
    int32_t GetAnnotationType() const { return kind_; }

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrAnnotationID& other) const;
    int32_t GetKey() const override { return int32_t(GAObjectIdentityHash()(dict_)); }
    int32_t GetTableKey() const override { return index_; }

  private:
    GAObject dict_;
    GRect rect_;
    int32_t index_ = -1;
    int32_t kind_ = 0;
};

// A page, by the index under which its document hands it out.
class GrPageID : public GrObjectIDOf<GrPageID, kGrPageID> {
  public:
    explicit GrPageID(const GOPage* page = nullptr);
    // -1 for none.
    int32_t GetPageIndex() const { return index_; }

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrPageID& other) const { return index_ == other.index_; }
    int32_t GetKey() const override { return index_; }
    void MovePage(int32_t distance) override;

  private:
    int32_t index_ = -1;
};

// The document that the record belongs to.
class GrDocumentID : public GrObjectIDOf<GrDocumentID, kGrDocumentID> {
  public:
    explicit GrDocumentID(const GODocument* = nullptr) {}

    void ReadFromPDF(const GAObject&) override {}
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrDocumentID&) const { return true; }
    int32_t GetKey() const override { return 0; }
};

// Where an object was that a fix took away. Without a number it gets one that nothing else has.
class GrRemovedContentObjectID : public GrObjectIDOf<GrRemovedContentObjectID, kGrRemovedContentObjectID> {
  public:
    explicit GrRemovedContentObjectID(const GRect& box = {});
    GrRemovedContentObjectID(const GRect& box, int32_t number) : box_(box), number_(number) {}
    const GRect& GetBBox() const { return box_; }

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrRemovedContentObjectID& other) const;
    int32_t GetKey() const override;
    int32_t GetTableKey() const override { return number_; }

  private:
    GRect box_;
    int32_t number_;
};

// One of several things inside another object, such as the paths in an annotation's appearance.
class GrUniqueObjectID : public GrObjectIDOf<GrUniqueObjectID, kGrUniqueObjectID> {
  public:
    GrUniqueObjectID() = default;
    GrUniqueObjectID(std::unique_ptr<GrObjectID> inner, int32_t number) : inner_(std::move(inner)), number_(number) {}
    GrUniqueObjectID(const GrUniqueObjectID& other);
    // May be null.
    const GrObjectID* GetInner() const { return inner_.get(); }
    int32_t GetNumber() const { return number_; }

    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrUniqueObjectID& other) const;
    int32_t GetKey() const override { return number_ ^ (inner_ ? inner_->GetKey() : 0); }
    int32_t GetTableKey() const override;
    void Resolve() override;
    bool DependsOnSignature() const override { return inner_ && inner_->DependsOnSignature(); }
    void MovePage(int32_t distance) override;

  private:
    std::unique_ptr<GrObjectID> inner_;
    int32_t number_ = 0;
};

// Parts of a page, under a number that nothing else has.
class GrAreaID : public GrObjectIDOf<GrAreaID, kGrAreaID> {
  public:
    GrAreaID();
    void AddArea(const GRect& area) { areas_.push_back(area); }
    const std::vector<GRect>& GetAreas() const { return areas_; }

    // Appends the areas.
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    bool IsEqual(const GrAreaID& other) const;
    int32_t GetKey() const override;
    int32_t GetTableKey() const override { return number_; }

  private:
    std::vector<GRect> areas_;
    int32_t number_;
};
