#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "foundation/containers/GRangeList.h"
#include "report/values/GrValue.h"

class GString;

struct GrValueGroupType {
    enum Code : int32_t { kEmpty, kAll, kInstances, kOne, kRange };

    // The names under "Type" in stored dictionaries. Any other name stands for the empty group.
    static const char* Name(Code code);
    static Code FromName(const GBuffer& name);
};

// Sums up, for a report text, the values that one variable took.
//
// A group borrows the values that are added: they must outlive it. It owns those that it was cloned or read with.
class GrValueGroup : public GFastAllocatable, GNonCopyable {
  public:
    virtual ~GrValueGroup() = default;
    virtual std::unique_ptr<GrValueGroup> CreateEmpty() const = 0;
    virtual std::unique_ptr<GrValueGroup> Clone() const = 0;

    // Whether the value fits to those that are there. Add doesn't ask.
    virtual bool Accepts(const GrValue& value) const = 0;
    // The instance is counted from 0; -1 for a value that belongs to none.
    virtual void Add(const GrValue& value, int32_t instance) = 0;
    // Adds the elements of a table; false for any other value.
    virtual bool AddTable(const GrValue& value, int32_t instance);
    // Replaces out.
    virtual void ToText(GString& out) const = 0;

    virtual void ReadFromPDF(const GAObject& stored) = 0;
    virtual GAObject WriteToPDF(const GADoc& target) const = 0;
    // GrValue::KeepIn for the values that the group owns.
    virtual void KeepIn(GrReportDatabase&) {}
};

// A value of a group, owned or borrowed; there may be none.
class GrHeldValue {
  public:
    GrHeldValue() = default;
    explicit GrHeldValue(const GrValue& borrowed) : borrowed_(&borrowed) {}
    explicit GrHeldValue(std::unique_ptr<GrValue> owned) : owned_(std::move(owned)) {}

    const GrValue* Get() const { return owned_ ? owned_.get() : borrowed_; }
    const GrValue* operator->() const { return Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    GrHeldValue Clone() const { return *this ? GrHeldValue(Get()->Clone()) : GrHeldValue(); }
    void KeepIn(GrReportDatabase& database) {
        if (owned_) owned_->KeepIn(database);
    }

  private:
    const GrValue* borrowed_ = nullptr;
    std::unique_ptr<GrValue> owned_;
};

// Takes nothing, and is stored as null.
class GrGroupEmpty : public GrValueGroup {
  public:
    std::unique_ptr<GrValueGroup> CreateEmpty() const override { return std::make_unique<GrGroupEmpty>(); }
    std::unique_ptr<GrValueGroup> Clone() const override { return CreateEmpty(); }
    bool Accepts(const GrValue&) const override { return false; }
    void Add(const GrValue&, int32_t) override {}
    void ToText(GString& out) const override;
    void ReadFromPDF(const GAObject&) override {}
    GAObject WriteToPDF(const GADoc& target) const override;
};

// Every distinct value: stored in the order of their coming, shown in ascending order.
class GrGroupAll : public GrValueGroup {
  public:
    std::unique_ptr<GrValueGroup> CreateEmpty() const override { return std::make_unique<GrGroupAll>(); }
    std::unique_ptr<GrValueGroup> Clone() const override;
    bool Accepts(const GrValue&) const override { return true; }
    void Add(const GrValue& value, int32_t instance) override;
    void ToText(GString& out) const override;
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    void KeepIn(GrReportDatabase& database) override;

  private:
    std::vector<GrHeldValue> values_;
    // Of the first indexed_ values; Add brings it up to date.
    std::unordered_set<const GrValue*, GrValueKey, GrValueKey> index_;
    size_t indexed_ = 0;
};

// How many values there were, and in which instances; these are shown counted from 1.
class GrGroupInstances : public GrValueGroup {
  public:
    std::unique_ptr<GrValueGroup> CreateEmpty() const override { return std::make_unique<GrGroupInstances>(); }
    std::unique_ptr<GrValueGroup> Clone() const override;
    bool Accepts(const GrValue&) const override { return true; }
    void Add(const GrValue& value, int32_t instance) override;
    void ToText(GString& out) const override;
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;

    int32_t GetOccurrences() const { return occurrences_; }

  private:
    int32_t occurrences_ = 0;
    GRangeList numbers_;
};

// The value that was added last. A table is one value here.
class GrGroupOne : public GrValueGroup {
  public:
    std::unique_ptr<GrValueGroup> CreateEmpty() const override { return std::make_unique<GrGroupOne>(); }
    std::unique_ptr<GrValueGroup> Clone() const override;
    bool Accepts(const GrValue& value) const override { return !value_ || value_->Equals(value); }
    void Add(const GrValue& value, int32_t instance) override;
    void ToText(GString& out) const override;
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    void KeepIn(GrReportDatabase& database) override { value_.KeepIn(database); }

  private:
    GrHeldValue value_;
};

// The lowest value and, from the second one on, the highest.
class GrGroupRange : public GrValueGroup {
  public:
    std::unique_ptr<GrValueGroup> CreateEmpty() const override { return std::make_unique<GrGroupRange>(); }
    std::unique_ptr<GrValueGroup> Clone() const override;
    bool Accepts(const GrValue&) const override { return true; }
    void Add(const GrValue& value, int32_t instance) override;
    void ToText(GString& out) const override;
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    void KeepIn(GrReportDatabase& database) override;

  private:
    GrHeldValue lowest_;
    GrHeldValue highest_;
};
