#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GNameKey.h"
#include "report/records/GrObjectID.h"
#include "report/values/GrValue.h"

class GADict;
class GrRecordCollection;
class GrRecordConfiguration;

// What one configuration found on one page, in one document, or outside of any: for each variable the distinct values,
// and for each value the objects that it was logged for.
//
//     << /FirstObjectBBox [0 0 10 10] /Configuration 5 0 R /UnLoggedIDs [...] /ReLoggedIDs [...]
//        /LoggedVariables << /Instances [<< /Value 0 /IDs [0 4] >>] /Width [<< /Value 0.1 /IDs [0] >> ...] >> >>
//
// Logging only appends. Objects that were logged twice, or not under all required variables, are taken out when a page
// is finished and before every writing.
class GrRecord : public GFastAllocatable, GNonCopyable {
  public:
    struct LoggedValue {
        std::unique_ptr<GrValue> value;
        std::vector<std::unique_ptr<GrObjectID>> ids;
    };

    GrRecord(GrRecordConfiguration& configuration, GrRecordCollection& collection);
    // Throws GAExWrongObjectType without a "Configuration", for a value without "IDs", and beyond GrReadStep's limits.
    GrRecord(const GADict& stored, GrRecordCollection& collection);
    GrRecordConfiguration& GetConfiguration() const { return configuration_; }

    void LogValue(GNameKey name, std::unique_ptr<GrValue> value, std::unique_ptr<GrObjectID> id);
    // An object keeps the first box that it is logged with.
    void LogValue(GNameKey name, std::unique_ptr<GrValue> value, std::unique_ptr<GrObjectID> id, const GRect& box);
    // Says that the object was unlogged, or logged again. Two opposite marks cancel.
    void MarkID(std::unique_ptr<GrObjectID> id, bool relogged);

    // All in the order of logging; lent until the record changes.
    GArray<GNameKey> GetVariableNames() const;
    const std::vector<LoggedValue>& GetValues(GNameKey name) const;
    // Of the first object that has one, else all zero. Found on first use, and then for good.
    const GRect& GetFirstObjectBBox();
    // The results of the same check in an earlier run, where they still hold. Lent.
    const GArray<GrRecord*>& GetBaseRecords() const { return baseRecords_; }
    void SetBaseRecords(const GArray<GrRecord*>& records) { baseRecords_ = records; }

    // Whether nothing was logged or marked since the last call of SetSettled.
    bool IsSettled() const { return isSettled_; }
    void SetSettled() { isSettled_ = true; }
    // The last occurrence stays.
    void RemoveDuplicateIDs();
    void RemoveIncompleteIDs();
    // Answers whether the object was there.
    bool UnlogID(const GrObjectID& id);
    // Resolves every ID, and unlogs the objects that are marked so.
    void ResolveIDs();
    // For a page that shows something else now, and for one that has another place.
    void RemoveIDsOfSignature();
    void RemoveAllIDs();
    void MovePage(int32_t distance);

    // The null object when the record has nothing to say.
    GAObject WriteToPDF(const GADoc& target);

  private:
    using IDSet = std::unordered_set<const GrObjectID*, GrObjectIDKey, GrObjectIDKey>;
    template <class T>
    using ByID = std::unordered_map<const GrObjectID*, T, GrObjectIDKey, GrObjectIDKey>;

    struct Variable {
        GNameKey name;
        std::vector<LoggedValue> values;
        std::unordered_map<const GrValue*, size_t, GrValueKey, GrValueKey> places;
    };
    struct Box {
        std::unique_ptr<GrObjectID> id;
        GRect rect;
    };
    struct Mark {
        std::unique_ptr<GrObjectID> id;  // null once the mark is cancelled
        bool relogged;
    };

    LoggedValue& GetLoggedValue(GNameKey name, std::unique_ptr<GrValue> value);
    void MarkChanged();
    // Takes the objects out of every list and out of the boxes; answers whether a list had one.
    bool RemoveIDs(const std::function<bool(const GrObjectID&)>& shallGo);
    void RemoveEmptyLists();
    void ChangeIDs(const std::function<void(GrObjectID&)>& change);
    void IndexBoxes();
    void AddMark(std::unique_ptr<GrObjectID> id, bool relogged);
    void UnlogMarkedIDs();

    void ReadVariable(GNameKey name, const GAObject& stored);
    void ReadValue(GNameKey name, const GADict& stored);
    void ReadMarks(const GAObject& stored, bool relogged);
    void WriteMarks(const GADict& dict, const char* key, bool relogged) const;

    GrRecordConfiguration& configuration_;
    GrRecordCollection& collection_;
    std::vector<Variable> variables_;
    GHashMap<GNameKey, size_t> variablePlaces_;
    std::vector<Box> boxes_;
    IDSet boxed_;
    std::vector<Mark> marks_;
    ByID<size_t> markPlaces_;
    std::optional<GRect> firstBox_;
    bool isSettled_ = false;
    GArray<GrRecord*> baseRecords_;
};
