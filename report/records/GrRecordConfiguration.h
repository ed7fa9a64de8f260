#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GADict.h"
#include "report/records/GrRecordType.h"
#include "report/values/GrValue.h"

class GrConfigurationPool;
class GrRecordContext;

// Configurations and their parts belong to the pool of a database. Each is stored once, in the database's own
// document; any other document gets one copy of that, which all its records share.

// The values that are the same for all findings of a check, "Category" and "ActionID" among them.
class GrRecordConstants : public GFastAllocatable, GNonCopyable {
  public:
    explicit GrRecordConstants(GrConfigurationPool& pool) : pool_(pool) {}
    GrRecordConstants(const GADict& stored, GrConfigurationPool& pool);

    // Null when there is none.
    const GrValue* GetValue(GNameKey key) const;
    void SetValue(GNameKey key, std::unique_ptr<GrValue> value);
    const GArray<GNameKey>& GetKeys() const { return keys_; }

    bool Equals(const GrRecordConstants& other) const;
    GADict WriteToPDF(const GADoc& target);

  private:
    GrConfigurationPool& pool_;
    GHashMap<GNameKey, std::unique_ptr<GrValue>> values_;
    GArray<GNameKey> keys_;
    GADict stored_;
};

// The kind of result that a record holds. Two results belong to one record when they share this very object.
//
//     << /Type /Configuration /Context 5 0 R /Constants 6 0 R /WarningLevel /Caution /ConfigID 12
//        /AllowSignOff false /UpdateConfig 7 0 R >>
class GrRecordConfiguration : public GFastAllocatable, GNonCopyable {
  public:
    GrRecordConfiguration(GrRecordContext& context, GrRecordConstants& constants, const GrWarningLevel& level,
                          GrRecordConfiguration* update, const GrAllowSignOff& signOff, GrConfigurationPool& pool);

    GrRecordContext& GetContext() const { return context_; }
    GrRecordConstants& GetConstants() const { return constants_; }
    const GrWarningLevel& GetWarningLevel() const { return level_; }
    const GrAllowSignOff& GetAllowSignOff() const { return signOff_; }
    // The configuration that this one updates; may be null.
    GrRecordConfiguration* GetUpdateConfiguration() const { return update_; }
    GrConfigurationPool& GetPool() const { return pool_; }
    // Unique in the process, unless it was read.
    int32_t GetConfigID() const { return id_; }
    void SetConfigID(int32_t id) { id_ = id; }

    // Both are found on first use, and then for good. An object stays in a record only when it is logged under all
    // required variables: those of the context that are no constants.
    GrRecordType::Code GetRecordType() const;
    const GArray<GNameKey>& GetRequiredVariables() const;

    // The equal configurations of the nearest base database that has any. Appends, and answers whether there is one.
    bool GetBaseEquivalents(GArray<GrRecordConfiguration*>& list) const;
    void SetBaseEquivalents(const GArray<GrRecordConfiguration*>& list) { baseEquivalents_ = list; }

    // By what the parts say.
    bool Equals(const GrRecordConfiguration& other) const;
    GADict WriteToPDF(const GADoc& target);

  private:
    GADict CreateDict(const GADoc& doc);

    GrRecordContext& context_;
    GrRecordConstants& constants_;
    const GrWarningLevel& level_;
    GrRecordConfiguration* const update_;
    const GrAllowSignOff& signOff_;
    GrConfigurationPool& pool_;
    int32_t id_;
    GADict stored_;
    GArray<GrRecordConfiguration*> baseEquivalents_;
    mutable std::optional<GArray<GNameKey>> requiredVariables_;
    mutable GrRecordType::Code type_ = GrRecordType::kNone;
};
