#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GNonCopyable.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObject.h"

class GBuffer;
class GrReportDatabase;
class GrValueVisitor;

enum GrValueType : int32_t {
    kGrValueEmpty,
    kGrValueNumber,
    kGrValueString,
    kGrValueStringID,
    kGrValueBool,
    kGrValueBuffer,
    kGrValueRect,
    kGrValueComparator,
    kGrValueTable,
    kGrValueSize,
    kGrValueColorSpace,
    kGrValueObjectInfo,
    kGrValueFileInfo,
    kGrValueWithUnit,
    kGrValueReportItemString,
    kGrValueViewingMode,
    kGrValueInkCoverage,
};

// The names under "Type" in stored dictionaries. Any other name stands for the empty value.
const char* GrValueTypeName(GrValueType type);
GrValueType GrValueTypeFromName(const GBuffer& name);

// A fact that a check records. Numbers, strings, flags and buffers are stored as plain PDF objects, the empty value as
// null, and all others as dictionaries; GrReadValue reads them all.
class GrValue : public GFastAllocatable {
  public:
    virtual ~GrValue() = default;
    virtual std::unique_ptr<GrValue> Clone() const = 0;
    virtual GrValueType GetType() const = 0;
    virtual void Accept(GrValueVisitor& visitor) const = 0;

    // Throws GAExWrongObjectType for another kind's stored form, and leaves the value partly filled then.
    virtual void ReadFromPDF(const GAObject& stored) = 0;
    virtual GAObject WriteToPDF(const GADoc& target) const = 0;

    virtual uint32_t Hash() const = 0;
    // What holds a NaN equals nothing, not even itself.
    virtual bool Equals(const GrValue& other) const = 0;
    // Values of different kinds are in the order of their types. A NaN comes after all numbers.
    virtual bool Less(const GrValue& other) const = 0;
    // Equal but for the documents that resources come from.
    virtual bool Matches(const GrValue& other) const { return Equals(other); }

    // Exchanges the resources in the value for the database's copies, which no save and no close takes away. The hash
    // may be another afterwards.
    virtual void KeepIn(GrReportDatabase&) {}

  protected:
    GrValue() = default;
    GrValue(const GrValue&) = default;
    GrValue& operator=(const GrValue&) = default;
};

// The base of every kind. The kind brings IsEqual, and IsLess where it has an order, for two of its own.
template <class Kind, GrValueType type>
class GrValueOf : public GrValue {
  public:
    std::unique_ptr<GrValue> Clone() const final { return std::make_unique<Kind>(Cast(*this)); }
    GrValueType GetType() const final { return type; }
    bool Equals(const GrValue& other) const final {
        return other.GetType() == type && Cast(*this).IsEqual(Cast(other));
    }
    bool Less(const GrValue& other) const final {
        return other.GetType() == type ? Cast(*this).IsLess(Cast(other)) : type < other.GetType();
    }
    bool IsLess(const Kind&) const { return false; }

    // The value as this kind; null when it is of another.
    static const Kind* From(const GrValue* value) {
        return value && value->GetType() == type ? &Cast(*value) : nullptr;
    }

  private:
    static const Kind& Cast(const GrValue& value) { return static_cast<const Kind&>(value); }
};

class GrValueBool;
class GrValueBuffer;
class GrValueColorSpace;
class GrValueComparator;
class GrValueEmpty;
class GrValueFileInfo;
class GrValueInkCoverage;
class GrValueNumber;
class GrValueObjectInfo;
class GrValueRect;
class GrValueReportItemString;
class GrValueSize;
class GrValueString;
class GrValueStringID;
class GrValueTable;
class GrValueViewingMode;
class GrValueWithUnit;

// Values inside another are visited between its Begin and its End.
class GrValueVisitor : GNonCopyable {
  public:
    virtual ~GrValueVisitor() = default;
    virtual void VisitEmpty(const GrValueEmpty& value) = 0;
    virtual void VisitNumber(const GrValueNumber& value) = 0;
    virtual void VisitString(const GrValueString& value) = 0;
    virtual void VisitStringID(const GrValueStringID& value) = 0;
    virtual void VisitBool(const GrValueBool& value) = 0;
    virtual void VisitBuffer(const GrValueBuffer& value) = 0;
    virtual void VisitRect(const GrValueRect& value) = 0;
    virtual void VisitComparator(const GrValueComparator& value) = 0;
    virtual void BeginTable(const GrValueTable& value) = 0;
    virtual void EndTable(const GrValueTable& value) = 0;
    virtual void VisitSize(const GrValueSize& value) = 0;
    virtual void VisitColorSpace(const GrValueColorSpace& value) = 0;
    virtual void VisitFileInfo(const GrValueFileInfo& value) = 0;
    virtual void VisitInkCoverage(const GrValueInkCoverage& value) = 0;
    virtual void VisitObjectInfo(const GrValueObjectInfo& value) = 0;
    virtual void BeginWithUnit(const GrValueWithUnit& value) = 0;
    virtual void EndWithUnit(const GrValueWithUnit& value) = 0;
    virtual void VisitReportItemString(const GrValueReportItemString& value) = 0;
    virtual void VisitViewingMode(const GrValueViewingMode& value) = 0;
};

// Hash and equality for tables whose keys point to values.
struct GrValueKey {
    size_t operator()(const GrValue* value) const { return value->Hash(); }
    bool operator()(const GrValue* a, const GrValue* b) const;
};
