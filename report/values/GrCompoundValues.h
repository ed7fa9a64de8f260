#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GString.h"
#include "report/values/GrValue.h"

namespace GrValueSupport {
class GrValueToTextVisitor;
}

class GrValueRect : public GrValueOf<GrValueRect, kGrValueRect> {
  public:
    explicit GrValueRect(const GRect& rect = {}) : rect_(rect) {}
    const GRect& GetRect() const { return rect_; }
    // "(72, 144, 540, 720)", in the unit that holds where the visitor stands.
    void GetText(GString& out, const GrValueSupport::GrValueToTextVisitor& visitor, int32_t precision) const;

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitRect(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueRect& other) const { return rect_ == other.rect_; }

  private:
    GRect rect_;
};

class GrValueSize : public GrValueOf<GrValueSize, kGrValueSize> {
  public:
    GrValueSize() = default;
    GrValueSize(double width, double height) : width_(width), height_(height) {}
    double GetWidth() const { return width_; }
    double GetHeight() const { return height_; }
    void GetText(GString& out, const GrValueSupport::GrValueToTextVisitor& visitor, int32_t precision) const;

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitSize(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueSize& other) const { return width_ == other.width_ && height_ == other.height_; }

  private:
    double width_ = 0;
    double height_ = 0;
};

// Where an object lies; all zero when that isn't known.
class GrValueObjectInfo : public GrValueOf<GrValueObjectInfo, kGrValueObjectInfo> {
  public:
    explicit GrValueObjectInfo(const GRect& box = {}) : box_(box) {}
    const GRect& GetBBox() const { return box_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitObjectInfo(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueObjectInfo& other) const { return box_ == other.box_; }

  private:
    GRect box_;
};

class GrValueTable : public GrValueOf<GrValueTable, kGrValueTable> {
  public:
    GrValueTable() = default;
    GrValueTable(const GrValueTable& other);
    void Add(std::unique_ptr<GrValue> value) { values_.push_back(std::move(value)); }
    const std::vector<std::unique_ptr<GrValue>>& GetValues() const { return values_; }

    void Accept(GrValueVisitor& visitor) const override;
    // Appends.
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueTable& other) const;
    bool Matches(const GrValue& other) const override;
    void KeepIn(GrReportDatabase& database) override;

  private:
    std::vector<std::unique_ptr<GrValue>> values_;
};

// A value whose numbers are lengths in points, and are shown in the user's unit.
class GrValueWithUnit : public GrValueOf<GrValueWithUnit, kGrValueWithUnit> {
  public:
    explicit GrValueWithUnit(std::unique_ptr<GrValue> value = nullptr) : value_(std::move(value)) {}
    GrValueWithUnit(const GrValueWithUnit& other);
    // May be null.
    const GrValue* GetValue() const { return value_.get(); }

    void Accept(GrValueVisitor& visitor) const override;
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return ~(value_ ? value_->Hash() : 0); }
    bool IsEqual(const GrValueWithUnit& other) const;
    bool IsLess(const GrValueWithUnit& other) const;
    void KeepIn(GrReportDatabase& database) override;

  private:
    std::unique_ptr<GrValue> value_;
};

struct GrInkCoverageEntry {
    GString name;
    double level = 0;

    bool operator==(const GrInkCoverageEntry&) const = default;
};

// An area and how much of it each ink covers, in square points.
class GrValueInkCoverage : public GrValueOf<GrValueInkCoverage, kGrValueInkCoverage> {
  public:
    GrValueInkCoverage() = default;
    GrValueInkCoverage(double area, std::vector<GrInkCoverageEntry> entries)
        : area_(area), entries_(std::move(entries)) {}
    double GetArea() const { return area_; }
    const std::vector<GrInkCoverageEntry>& GetEntries() const { return entries_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitInkCoverage(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueInkCoverage& other) const;
    bool IsLess(const GrValueInkCoverage& other) const { return Hash() < other.Hash(); }

  private:
    double area_ = 0;
    std::vector<GrInkCoverageEntry> entries_;
};
