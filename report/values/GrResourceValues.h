#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/document/resources/GOResource.h"
#include "report/values/GrSimpleValues.h"

class GADict;

// The resource in a value; there may be none. It lasts as long as its document's objects do, unless a database keeps
// it. Stored, it is a copy of its PDF object with all that this needs.
class GrHeldResource {
  public:
    explicit GrHeldResource(GOResource* resource = nullptr) : resource_(resource) {}
    GOResource* Get() const { return resource_.Get(); }

    uint32_t Hash() const;
    bool operator==(const GrHeldResource&) const = default;
    bool IsEquivalent(const GrHeldResource& other) const;

    // Takes a resource that was read; the current database, if there is one, keeps it.
    void SetRead(GOResource* resource);
    // Without a resource the entry is left out.
    void Write(const GADict& dict, const char* key) const;
    void KeepIn(GrReportDatabase& database);

  private:
    GSharedObject<GOResource> resource_;
};

// A colour space, and the message that names it to users.
class GrValueColorSpace : public GrValueOf<GrValueColorSpace, kGrValueColorSpace> {
  public:
    explicit GrValueColorSpace(GOResource* space = nullptr);
    GrValueColorSpace(GOResource* space, int32_t nameID) : space_(space), name_(nameID) {}
    GOResource* GetResource() const { return space_.Get(); }
    void GetText(GString& out) const { out = name_.GetText(); }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitColorSpace(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return space_.Hash(); }
    bool IsEqual(const GrValueColorSpace& other) const { return space_ == other.space_; }
    bool Matches(const GrValue& other) const override;
    void KeepIn(GrReportDatabase& database) override { space_.KeepIn(database); }

  private:
    GrHeldResource space_;
    GrValueStringID name_;
};

// An external object that shows a finding.
class GrValueViewingMode : public GrValueOf<GrValueViewingMode, kGrValueViewingMode> {
  public:
    explicit GrValueViewingMode(GOResource* object = nullptr) : object_(object) {}
    GOResource* GetResource() const { return object_.Get(); }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitViewingMode(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return object_.Hash(); }
    bool IsEqual(const GrValueViewingMode& other) const { return object_ == other.object_; }
    bool IsLess(const GrValueViewingMode& other) const { return Hash() < other.Hash(); }
    bool Matches(const GrValue& other) const override;
    void KeepIn(GrReportDatabase& database) override { object_.KeepIn(database); }

  private:
    GrHeldResource object_;
};
