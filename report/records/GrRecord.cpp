#include "report/records/GrRecord.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/logging/GrCurrentScope.h"
#include "report/records/GrRecordCollection.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrTextHelpers.h"

GrRecord::GrRecord(GrRecordConfiguration& configuration, GrRecordCollection& collection)
    : configuration_(configuration), collection_(collection) {}

void GrRecord::MarkChanged() {
    collection_.GetParent().MarkChanged();
}

GrRecord::LoggedValue& GrRecord::GetLoggedValue(GNameKey name, std::unique_ptr<GrValue> value) {
    value->KeepIn(collection_.GetParent().GetReportDatabase());
    if (!variablePlaces_.Contains(name)) {
        variables_.push_back({name, {}, {}});
        variablePlaces_.Put(name, variables_.size() - 1);
    }
    Variable& variable = variables_[*variablePlaces_.Find(name)];
    if (const auto place = variable.places.find(value.get()); place != variable.places.end()) {
        return variable.values[place->second];
    }
    LoggedValue& logged = variable.values.emplace_back(LoggedValue{std::move(value), {}});
    // What equals nothing is never found again, and would only lengthen the search for the next of its kind.
    if (logged.value->Equals(*logged.value)) variable.places.emplace(logged.value.get(), variable.values.size() - 1);
    return logged;
}

void GrRecord::LogValue(GNameKey name, std::unique_ptr<GrValue> value, std::unique_ptr<GrObjectID> id) {
    GetLoggedValue(name, std::move(value)).ids.push_back(std::move(id));
    isSettled_ = false;
    MarkChanged();
}

void GrRecord::LogValue(GNameKey name, std::unique_ptr<GrValue> value, std::unique_ptr<GrObjectID> id,
                        const GRect& box) {
    if (!boxed_.contains(id.get())) boxed_.insert(boxes_.emplace_back(Box{id->Clone(), box}).id.get());
    LogValue(name, std::move(value), std::move(id));
}

void GrRecord::AddMark(std::unique_ptr<GrObjectID> id, bool relogged) {
    const auto place = markPlaces_.find(id.get());
    if (place == markPlaces_.end()) {
        const GrObjectID* key = marks_.emplace_back(Mark{std::move(id), relogged}).id.get();
        markPlaces_.emplace(key, marks_.size() - 1);
    } else if (Mark& mark = marks_[place->second]; mark.relogged != relogged) {
        markPlaces_.erase(place);
        mark.id.reset();
    }
}

void GrRecord::MarkID(std::unique_ptr<GrObjectID> id, bool relogged) {
    const size_t before = markPlaces_.size();
    isSettled_ = false;
    AddMark(std::move(id), relogged);
    if (markPlaces_.size() != before) MarkChanged();
}

GArray<GNameKey> GrRecord::GetVariableNames() const {
    GArray<GNameKey> names;
    for (const Variable& variable : variables_) names.Append(variable.name);
    return names;
}

const std::vector<GrRecord::LoggedValue>& GrRecord::GetValues(GNameKey name) const {
    static constinit const std::vector<LoggedValue> none;
    const size_t* place = variablePlaces_.Find(name);
    return place ? variables_[*place].values : none;
}

const GRect& GrRecord::GetFirstObjectBBox() {
    if (!firstBox_) firstBox_ = boxes_.empty() ? GRect() : boxes_.front().rect;
    return *firstBox_;
}

void GrRecord::RemoveDuplicateIDs() {
    for (Variable& variable : variables_) {
        for (LoggedValue& logged : variable.values) {
            if (logged.ids.size() < 2) continue;
            IDSet later;
            std::vector<bool> repeats(logged.ids.size());
            for (size_t i = logged.ids.size(); i-- > 0;) repeats[i] = !later.insert(logged.ids[i].get()).second;
            for (size_t i = 0; i < repeats.size(); ++i) {
                if (repeats[i]) logged.ids[i].reset();
            }
            std::erase(logged.ids, nullptr);
        }
    }
}

void GrRecord::RemoveIncompleteIDs() {
    const GArray<GNameKey>& required = configuration_.GetRequiredVariables();
    if (required.GetCount() < 2) return;

    // For each object, how many of the required variables it has in a row.
    ByID<int32_t> counts;
    int32_t turn = 0;
    for (; turn < required.GetCount() && variablePlaces_.Contains(required[turn]); ++turn) {
        for (const LoggedValue& logged : GetValues(required[turn])) {
            for (const auto& id : logged.ids) {
                if (int32_t& count = counts[id.get()]; count == turn) ++count;
            }
        }
    }
    // Only IDs that stay may be keys while others are deleted.
    std::erase_if(counts, [&](const auto& entry) { return entry.second < required.GetCount(); });
    RemoveIDs([&](const GrObjectID& id) { return !counts.contains(&id); });
}

bool GrRecord::UnlogID(const GrObjectID& id) {
    const std::unique_ptr<GrObjectID> wanted = id.Clone();  // it may be one of those that go
    const bool wasThere = RemoveIDs([&](const GrObjectID& other) { return other.Equals(*wanted); });
    MarkChanged();
    return wasThere;
}

bool GrRecord::RemoveIDs(const std::function<bool(const GrObjectID&)>& shallGo) {
    size_t removed = 0;
    for (Variable& variable : variables_) {
        for (LoggedValue& logged : variable.values) {
            removed += std::erase_if(logged.ids, [&](const auto& id) { return shallGo(*id); });
        }
    }
    if (std::erase_if(boxes_, [&](const Box& box) { return shallGo(*box.id); }) > 0) IndexBoxes();
    if (removed > 0) RemoveEmptyLists();
    return removed > 0;
}

void GrRecord::RemoveEmptyLists() {
    std::vector<Variable> before = std::exchange(variables_, {});
    variablePlaces_.RemoveAll();
    for (Variable& variable : before) {
        std::erase_if(variable.values, [](const LoggedValue& logged) { return logged.ids.empty(); });
        if (variable.values.empty()) continue;
        variable.places.clear();
        for (size_t i = 0; i < variable.values.size(); ++i) {
            const GrValue* value = variable.values[i].value.get();
            if (value->Equals(*value)) variable.places.emplace(value, i);
        }
        variablePlaces_.Put(variable.name, variables_.size());
        variables_.push_back(std::move(variable));
    }
}

void GrRecord::IndexBoxes() {
    boxed_.clear();
    for (const Box& box : boxes_) boxed_.insert(box.id.get());
}

// IDs hash otherwise afterwards, and some may have become equal.
void GrRecord::ChangeIDs(const std::function<void(GrObjectID&)>& change) {
    for (Variable& variable : variables_) {
        for (LoggedValue& logged : variable.values) {
            for (const auto& id : logged.ids) change(*id);
        }
    }
    for (const Box& box : boxes_) change(*box.id);
    IndexBoxes();
    markPlaces_.clear();
    for (Mark& mark : std::exchange(marks_, {})) {
        if (!mark.id) continue;
        change(*mark.id);
        AddMark(std::move(mark.id), mark.relogged);
    }
}

void GrRecord::UnlogMarkedIDs() {
    if (markPlaces_.empty()) return;
    std::unordered_set<size_t> used;
    const bool wasThere = RemoveIDs([&](const GrObjectID& id) {
        const auto place = markPlaces_.find(&id);
        const bool isUnlogged = place != markPlaces_.end() && !marks_[place->second].relogged;
        if (isUnlogged) used.insert(place->second);
        return isUnlogged;
    });
    std::erase_if(markPlaces_, [&](const auto& entry) { return used.contains(entry.second); });
    for (size_t place : used) marks_[place].id.reset();
    if (wasThere) MarkChanged();
}

void GrRecord::ResolveIDs() {
    ChangeIDs([](GrObjectID& id) { id.Resolve(); });
    UnlogMarkedIDs();
}

void GrRecord::RemoveIDsOfSignature() {
    if (RemoveIDs([](const GrObjectID& id) { return id.DependsOnSignature(); })) firstBox_.reset();
    std::erase_if(markPlaces_, [](const auto& entry) { return entry.first->DependsOnSignature(); });
    for (Mark& mark : marks_) {
        if (mark.id && mark.id->DependsOnSignature()) mark.id.reset();
    }
    MarkChanged();
}

void GrRecord::RemoveAllIDs() {
    variables_.clear();
    variablePlaces_.RemoveAll();
    boxed_.clear();
    boxes_.clear();
    markPlaces_.clear();
    marks_.clear();
    firstBox_.reset();
    MarkChanged();
}

void GrRecord::MovePage(int32_t distance) {
    ChangeIDs([=](GrObjectID& id) { id.MovePage(distance); });
}

GrRecord::GrRecord(const GADict& stored, GrRecordCollection& collection)
    : GrRecord(collection.GetParent().GetReportDatabase().GetConfigurationPool().ReadConfiguration(
                   stored.GetDict(GNameKey("Configuration"))),
               collection) {
    const GrReadStep step(stored);
    step.Require();
    if (const GADict variables = GAAsDict(stored.Get(GNameKey("LoggedVariables"))); variables.IsSet()) {
        const GrReadStep variablesStep(variables);
        GADictIterator entries(variables);
        GNameKey name;
        for (GAObject values; entries.Next(name, values);) ReadVariable(name, values);
    }
    ReadMarks(stored.Get(GNameKey("UnLoggedIDs")), false);
    ReadMarks(stored.Get(GNameKey("ReLoggedIDs")), true);
    const GAObject box = stored.Get(GNameKey("FirstObjectBBox"));
    firstBox_.emplace();
    if (box.GetType() == GAType::Array) box.ToArray().GetRect(*firstBox_);
}

// What is no array has no elements.
template <class Read>
static void ReadElements(const GAObject& stored, Read&& read) {
    const GrReadStep step(stored);
    step.Require();
    if (stored.GetType() != GAType::Array) return;
    const GAArray array = stored.ToArray();
    for (int32_t i = 0; i < array.GetCount(); ++i) {
        read(array.Get(i));
        step.Require();
    }
}

void GrRecord::ReadVariable(GNameKey name, const GAObject& stored) {
    ReadElements(stored, [&](const GAObject& element) {
        const GrReadStep step(element);
        if (element.GetType() == GAType::Dict) ReadValue(name, element.ToDict());
    });
}

void GrRecord::ReadValue(GNameKey name, const GADict& stored) {
    const GAArray ids = stored.GetArray(GNameKey("IDs"));
    if (ids.GetCount() == 0) return;
    LoggedValue& logged = GetLoggedValue(name, GrReadValue(stored.Get(GNameKey("Value"))));
    ReadElements(ids, [&](const GAObject& id) { logged.ids.push_back(GrReadStoredObjectID(id)); });
    MarkChanged();
}

void GrRecord::ReadMarks(const GAObject& stored, bool relogged) {
    ReadElements(stored, [&](const GAObject& id) { MarkID(GrReadStoredObjectID(id), relogged); });
}

static void AppendID(const GAArray& array, const GADoc& doc, const GrObjectID& id) {
    if (const GAObject stored = id.WriteToPDF(doc); !stored.IsNull()) array.Append(stored);
}

static GAArray WriteValues(const std::vector<GrRecord::LoggedValue>& values, const GADoc& doc) {
    const GNameKey valueKey("Value"), idsKey("IDs");
    const GAArray array(doc, GAStorage::Indirect);
    for (const GrRecord::LoggedValue& logged : values) {
        const GAArray ids(doc, GAStorage::Direct);
        for (const auto& id : logged.ids) AppendID(ids, doc, *id);
        const GADict entry(doc, GAStorage::Direct);
        entry.Put(valueKey, logged.value->WriteToPDF(doc));
        entry.Put(idsKey, ids);
        array.Append(entry);
    }
    return array;
}

void GrRecord::WriteMarks(const GADict& dict, const char* key, bool relogged) const {
    const GADoc doc = dict.GetDoc();
    const GAArray ids(doc, GAStorage::Direct);
    for (const Mark& mark : marks_) {
        if (mark.id && mark.relogged == relogged) AppendID(ids, doc, *mark.id);
    }
    if (ids.GetCount() > 0) dict.Put(GNameKey(key), ids);
}

GAObject GrRecord::WriteToPDF(const GADoc& target) {
    RemoveIncompleteIDs();
    RemoveDuplicateIDs();
    if (variables_.empty() && markPlaces_.empty()) return GANull();

    const GrCurrentScope scope(collection_.GetParent().GetReportDatabase());
    const GADict dict(target, GAStorage::Indirect);
    if (!GrRectAlmostEqual(GetFirstObjectBBox(), GRect())) GrPutRect(dict, "FirstObjectBBox", GetFirstObjectBBox());
    dict.Put(GNameKey("Configuration"), configuration_.WriteToPDF(target));
    if (!variables_.empty()) {
        const GADict variables(target, GAStorage::Indirect);
        for (const Variable& variable : variables_) variables.Put(variable.name, WriteValues(variable.values, target));
        dict.Put(GNameKey("LoggedVariables"), variables);
    }
    WriteMarks(dict, "UnLoggedIDs", false);
    WriteMarks(dict, "ReLoggedIDs", true);
    return dict;
}
