#include "report/values/GrValueGroup.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/messages/GStringTables.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrTextHelpers.h"
#include "report/texts/GrValueSupport.h"
#include "report/values/GrCompoundValues.h"

namespace {

constexpr const char* kTypeNames[] = {"GroupEmpty", "GroupAll", "GroupInstances", "GroupOne", "GroupRange"};
constexpr const char* kMissingValue = "<MISSING VALUE!!>";
// With more, a text names only the first and the last instance.
constexpr int32_t kMostRangesShown = 10;

GString GetText(const GrValue& value) {
    GString text;
    GrValueSupport::ToText(value, text, GrValueSupport::kAutomaticPrecision);
    return text;
}

GADict CreateDict(const GADoc& target, GrValueGroupType::Code type) {
    return GrCreateTypedDict(target, GrValueGroupType::Name(type));
}

GrHeldValue ReadEntry(const GAObject& stored, const char* key) {
    const GAObject value = stored.ToDict().Get(GNameKey(key));
    return value.IsNull() ? GrHeldValue() : GrHeldValue(GrReadValue(value));
}

void WriteEntry(const GADict& dict, const char* key, const GrHeldValue& value) {
    if (value) dict.Put(GNameKey(key), value->WriteToPDF(dict.GetDoc()));
}

GRangeList GetPositive(const GRangeList& numbers) {
    GRangeList positive;
    for (int32_t i = 0; i < numbers.GetCount(); ++i) {
        int32_t start = 0, count = 0;
        numbers.GetRange(i, start, count);
        const int32_t last = GToInt32(int64_t{start} + count - 1);
        if (last > 0) positive.Add(std::max(start, 1), last);
    }
    return positive;
}

}  // namespace

const char* GrValueGroupType::Name(Code code) {
    return kTypeNames[code];
}

GrValueGroupType::Code GrValueGroupType::FromName(const GBuffer& name) {
    return Code(std::max(GrFindName(kTypeNames, name), 0));
}

bool GrValueGroup::AddTable(const GrValue& value, int32_t instance) {
    const GrValueTable* table = GrValueTable::From(&value);
    if (!table) return false;
    for (const auto& element : table->GetValues()) Add(*element, instance);
    return true;
}

void GrGroupEmpty::ToText(GString& out) const {
    out.Clear();
}

GAObject GrGroupEmpty::WriteToPDF(const GADoc&) const {
    return GANull();
}

std::unique_ptr<GrValueGroup> GrGroupAll::Clone() const {
    auto clone = std::make_unique<GrGroupAll>();
    for (const GrHeldValue& value : values_) clone->values_.push_back(value.Clone());
    return clone;
}

void GrGroupAll::Add(const GrValue& value, int32_t instance) {
    if (AddTable(value, instance)) return;
    for (; indexed_ < values_.size(); ++indexed_) index_.insert(values_[indexed_].Get());
    if (!index_.contains(&value)) values_.emplace_back(value);
}

void GrGroupAll::ToText(GString& out) const {
    std::vector<const GrValue*> sorted;
    for (const GrHeldValue& value : values_) sorted.push_back(value.Get());
    std::ranges::stable_sort(sorted, [](const GrValue* a, const GrValue* b) { return a->Less(*b); });
    out = sorted.empty() ? kMissingValue : GetText(*sorted.front());
    for (size_t i = 1; i < sorted.size(); ++i) {
        if (const GString text = GetText(*sorted[i]); !text.IsEmpty()) GrAppendText(out, ", " + text);
    }
}

void GrGroupAll::ReadFromPDF(const GAObject& stored) {
    const GAArray values = stored.ToDict().GetArray(GNameKey("AllValues"));
    const GrReadStep step(values);
    for (int32_t i = 0; step && i < values.GetCount(); ++i) values_.emplace_back(GrReadValue(values.Get(i)));
}

GAObject GrGroupAll::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, GrValueGroupType::kAll);
    const GAArray values(target, GAStorage::Direct);
    for (const GrHeldValue& value : values_) values.Append(value->WriteToPDF(target));
    dict.Put(GNameKey("AllValues"), values);
    return dict;
}

void GrGroupAll::KeepIn(GrReportDatabase& database) {
    index_.clear();
    indexed_ = 0;
    for (GrHeldValue& value : values_) value.KeepIn(database);
}

std::unique_ptr<GrValueGroup> GrGroupInstances::Clone() const {
    auto clone = std::make_unique<GrGroupInstances>();
    clone->occurrences_ = occurrences_;
    clone->numbers_ = numbers_;
    return clone;
}

void GrGroupInstances::Add(const GrValue& value, int32_t instance) {
    if (AddTable(value, instance)) return;
    occurrences_ = GToInt32(int64_t{occurrences_} + 1);
    numbers_.AddValue(GToInt32(int64_t{instance} + 1));
}

void GrGroupInstances::ToText(GString& out) const {
    out.Clear();
    const GRangeList instances = GetPositive(numbers_);
    if (instances.GetCount() > 0) {
        GString ranges;
        instances.Format(ranges, kMostRangesShown, "...", 0, ",", "-");
        out = GGetString(instances.GetTotalCount() == 1 ? kGrMessageOccurrencesInInstance
                                                        : kGrMessageOccurrencesInInstances);
        out.Substitute2(GString(occurrences_), ranges);
    } else if (numbers_.GetCount() > 0 && occurrences_ >= 2) {
        out = GGetString(kGrMessageOccurrences);
        out.Substitute1(GString(occurrences_));
    }
}

void GrGroupInstances::ReadFromPDF(const GAObject& stored) {
    const GADict dict = stored.ToDict();
    occurrences_ = GrReadInt(dict, "Occurrences");
    numbers_.ParseString(GrReadText(dict.Get(GNameKey("Range"))));
}

GAObject GrGroupInstances::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, GrValueGroupType::kInstances);
    GString ranges;
    GrRangesToText(numbers_, ranges, 0);
    GrPutNumber(dict, "Occurrences", occurrences_);
    GrPutText(dict, "Range", ranges);
    return dict;
}

std::unique_ptr<GrValueGroup> GrGroupOne::Clone() const {
    auto clone = std::make_unique<GrGroupOne>();
    clone->value_ = value_.Clone();
    return clone;
}

void GrGroupOne::Add(const GrValue& value, int32_t) {
    if (value_.Get() != &value) value_ = GrHeldValue(value);
}

void GrGroupOne::ToText(GString& out) const {
    out = value_ ? GetText(*value_.Get()) : kMissingValue;
}

void GrGroupOne::ReadFromPDF(const GAObject& stored) {
    value_ = ReadEntry(stored, "Value");
}

GAObject GrGroupOne::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, GrValueGroupType::kOne);
    WriteEntry(dict, "Value", value_);
    return dict;
}

std::unique_ptr<GrValueGroup> GrGroupRange::Clone() const {
    auto clone = std::make_unique<GrGroupRange>();
    clone->lowest_ = lowest_.Clone();
    clone->highest_ = highest_.Clone();
    return clone;
}

void GrGroupRange::Add(const GrValue& value, int32_t instance) {
    if (AddTable(value, instance)) return;
    if (lowest_ && lowest_->Less(value)) {
        if (!highest_ || highest_->Less(value)) highest_ = GrHeldValue(value);
        return;
    }
    if (!highest_) highest_ = std::move(lowest_);
    lowest_ = GrHeldValue(value);
}

void GrGroupRange::ToText(GString& out) const {
    out = lowest_ ? GetText(*lowest_.Get()) : GString();
    if (!highest_ || (lowest_ && lowest_->Matches(*highest_.Get()))) return;
    GrAppendText(out, "..." + GetText(*highest_.Get()));
}

void GrGroupRange::ReadFromPDF(const GAObject& stored) {
    lowest_ = ReadEntry(stored, "LowestValue");
    highest_ = ReadEntry(stored, "HighestValue");
}

GAObject GrGroupRange::WriteToPDF(const GADoc& target) const {
    const GADict dict = CreateDict(target, GrValueGroupType::kRange);
    WriteEntry(dict, "LowestValue", lowest_);
    WriteEntry(dict, "HighestValue", highest_);
    return dict;
}

void GrGroupRange::KeepIn(GrReportDatabase& database) {
    lowest_.KeepIn(database);
    highest_.KeepIn(database);
}
