#include "report/values/GrCompoundValues.h"

#include <algorithm>

#include "foundation/containers/GArray.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrValueSupport.h"
#include "visitors/GHashRect.h"

static void JoinLengths(GArray<double> lengths, const GrValueSupport::GrValueToTextVisitor& visitor, int32_t precision,
                        GString& out) {
    for (double& length : lengths) length = GrValueSupport::ConvertLength(visitor, length);
    GrValueSupport::JoinNumbers(lengths, "(", ", ", ")", precision, out);
}

void GrValueRect::GetText(GString& out, const GrValueSupport::GrValueToTextVisitor& visitor, int32_t precision) const {
    JoinLengths({rect_.x0, rect_.y0, rect_.x1, rect_.y1}, visitor, precision, out);
}

void GrValueRect::ReadFromPDF(const GAObject& stored) {
    rect_ = GrReadRect(stored.ToDict(), "Coordinates");
}

GAObject GrValueRect::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    GrPutRect(dict, "Coordinates", rect_);
    return dict;
}

uint32_t GrValueRect::Hash() const {
    return uint32_t(GHashRect(rect_));
}

void GrValueSize::GetText(GString& out, const GrValueSupport::GrValueToTextVisitor& visitor, int32_t precision) const {
    JoinLengths({width_, height_}, visitor, precision, out);
}

void GrValueSize::ReadFromPDF(const GAObject& stored) {
    const GAArray sides = stored.ToDict().GetArray(GNameKey("Coordinates"));
    width_ = sides.GetNumber(0).GetReal();
    height_ = sides.GetNumber(1).GetReal();
}

GAObject GrValueSize::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    dict.Put(GNameKey("Coordinates"), GAMakeNumbers(target, {width_, height_}));
    return dict;
}

uint32_t GrValueSize::Hash() const {
    return GHashDouble(width_) ^ GHashDouble(height_);
}

void GrValueObjectInfo::ReadFromPDF(const GAObject& stored) {
    const GAObject box = stored.ToDict().Get(GNameKey("BBox"));
    box_ = {};
    if (box.GetType() == GAType::Array) box.ToArray().GetRect(box_);
}

GAObject GrValueObjectInfo::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    if (box_ != GRect()) GrPutRect(dict, "BBox", box_);
    return dict;
}

uint32_t GrValueObjectInfo::Hash() const {
    return uint32_t(GHashRect(box_));
}

GrValueTable::GrValueTable(const GrValueTable& other) : GrValueOf(other) {
    for (const auto& value : other.values_) Add(value->Clone());
}

void GrValueTable::Accept(GrValueVisitor& visitor) const {
    visitor.BeginTable(*this);
    for (const auto& value : values_) value->Accept(visitor);
    visitor.EndTable(*this);
}

void GrValueTable::ReadFromPDF(const GAObject& stored) {
    const GAArray values = stored.ToDict().GetArray(GNameKey("Values"));
    const GrReadStep step(values);
    for (int32_t i = 0; step && i < values.GetCount(); ++i) Add(GrReadValue(values.Get(i)));
}

GAObject GrValueTable::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    const GAArray values(target, GAStorage::Direct);
    for (const auto& value : values_) values.Append(value->WriteToPDF(target));
    dict.Put(GNameKey("Values"), values);
    return dict;
}

uint32_t GrValueTable::Hash() const {
    uint32_t hash = 0;
    for (const auto& value : values_) hash ^= value->Hash();
    return hash;
}

bool GrValueTable::IsEqual(const GrValueTable& other) const {
    return std::ranges::equal(values_, other.values_, [](const auto& a, const auto& b) { return a->Equals(*b); });
}

bool GrValueTable::Matches(const GrValue& other) const {
    const GrValueTable* table = From(&other);
    return table &&
           std::ranges::equal(values_, table->values_, [](const auto& a, const auto& b) { return a->Matches(*b); });
}

void GrValueTable::KeepIn(GrReportDatabase& database) {
    for (const auto& value : values_) value->KeepIn(database);
}

GrValueWithUnit::GrValueWithUnit(const GrValueWithUnit& other)
    : GrValueOf(other), value_(other.value_ ? other.value_->Clone() : nullptr) {}

void GrValueWithUnit::Accept(GrValueVisitor& visitor) const {
    visitor.BeginWithUnit(*this);
    if (value_) value_->Accept(visitor);
    visitor.EndWithUnit(*this);
}

void GrValueWithUnit::ReadFromPDF(const GAObject& stored) {
    const GAObject value = stored.ToDict().Get(GNameKey("Value"));
    value_ = value.IsNull() ? nullptr : GrReadValue(value);
}

GAObject GrValueWithUnit::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    if (value_) dict.Put(GNameKey("Value"), value_->WriteToPDF(target));
    return dict;
}

bool GrValueWithUnit::IsEqual(const GrValueWithUnit& other) const {
    return value_ && other.value_ ? value_->Equals(*other.value_) : !value_ && !other.value_;
}

bool GrValueWithUnit::IsLess(const GrValueWithUnit& other) const {
    return other.value_ && (!value_ || value_->Less(*other.value_));
}

void GrValueWithUnit::KeepIn(GrReportDatabase& database) {
    if (value_) value_->KeepIn(database);
}

void GrValueInkCoverage::ReadFromPDF(const GAObject& stored) {
    entries_.clear();
    area_ = 0;
    const GADict dict = stored.ToDict();
    area_ = dict.GetNumber(GNameKey("Area")).GetReal();
    const GAArray names = dict.GetArray(GNameKey("Names")), levels = dict.GetArray(GNameKey("Levels"));
    const GrReadStep step(names);
    for (int32_t i = 0; step && i < names.GetCount(); ++i) {
        entries_.push_back({GrReadText(names.Get(i)), levels.GetNumber(i).GetReal()});
    }
}

GAObject GrValueInkCoverage::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()), GAStorage::Indirect);
    const GAArray names(target, GAStorage::Direct), levels(target, GAStorage::Direct);
    for (const GrInkCoverageEntry& entry : entries_) {
        names.Append(GAString(target, entry.name, GAStorage::Direct));
        levels.Append(GANumber(target, entry.level, GAStorage::Direct));
    }
    GrPutNumber(dict, "Area", area_);
    dict.Put(GNameKey("Names"), names);
    dict.Put(GNameKey("Levels"), levels);
    return dict;
}

uint32_t GrValueInkCoverage::Hash() const {
    uint32_t hash = GHashDouble(area_);
    for (const GrInkCoverageEntry& entry : entries_) hash += uint32_t(entry.name.Hash()) ^ GHashDouble(entry.level);
    return hash;
}

bool GrValueInkCoverage::IsEqual(const GrValueInkCoverage& other) const {
    return area_ == other.area_ && (this == &other || entries_ == other.entries_);
}
