#pragma once

#include <array>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GNonCopyable.h"
#include "pdf/objects/values/GADict.h"
#include "report/records/GrRecordConfiguration.h"
#include "report/records/GrRecordType.h"
#include "report/texts/GrRecordContext.h"

class GrReportDatabase;

// Owns the configurations of a database and their parts, and lends them for as long as it lives: one configuration for
// each combination of parts, and one object for each stored dictionary that is read.
class GrConfigurationPool : GNonCopyable {
  public:
    explicit GrConfigurationPool(GrReportDatabase& database) : database_(database) {}
    GrReportDatabase& GetDatabase() const { return database_; }

    const GrWarningLevel& GetWarningLevel(int32_t code) const { return levels_[GrWarningLevel(code).GetCode()]; }
    const GrAllowSignOff& GetAllowSignOff(bool flag) const { return signOffs_[flag]; }
    GrRecordConstants& CreateConstants();
    GrRecordContext& CreateContext();
    // The extensions of every context that is created from now on.
    void SetDefaultMessageIDs(const GArray<int32_t>& ids) { defaultMessageIDs_ = ids; }

    // A new configuration is linked to its base equivalents at once, by its parts as they are then.
    GrRecordConfiguration& GetConfiguration(GrRecordContext& context, GrRecordConstants& constants,
                                            const GrWarningLevel& level, GrRecordConfiguration* update,
                                            const GrAllowSignOff& signOff);
    GrRecordConfiguration& FindConfiguration(GrRecordContext& context, GrRecordConstants& constants, int32_t level,
                                             bool allowSignOff);
    // With a new context and new constants.
    GrRecordConfiguration& CreateConfiguration(int32_t level, bool allowSignOff);
    bool OwnsConfiguration(const GrRecordConfiguration& configuration) const {
        return &configuration.GetPool() == this;
    }
    // Appends the equal configurations of this pool, or else those of the nearest base that has any.
    void FindEquivalents(const GrRecordConfiguration& configuration, GArray<GrRecordConfiguration*>& list) const;

    // Throws GAExWrongObjectType without "Context", "Constants" or "ConfigID", and when the configuration updates
    // itself, directly or through others.
    GrRecordConfiguration& ReadConfiguration(const GADict& stored);
    // What a dictionary reads as from now on.
    void RememberConfiguration(const GADict& stored, GrRecordConfiguration& configuration);
    void RememberContext(const GADict& stored, GrRecordContext& context);
    void RememberConstants(const GADict& stored, GrRecordConstants& constants);
    // Before the document's objects go.
    void ForgetStoredObjects(const GADoc& doc) { read_.erase(doc.GetObject()); }

  private:
    template <class T>
    using ByObject = std::unordered_map<GAObject, T, GAObjectIdentityHash>;
    struct ReadObjects {
        ByObject<GrRecordConfiguration*> configurations;
        ByObject<GrRecordContext*> contexts;
        ByObject<GrRecordConstants*> constants;
    };
    using Parts = std::array<const void*, 5>;

    ReadObjects& GetReadObjects(const GADict& stored) { return read_[stored.GetDoc().GetObject()]; }
    GrRecordContext& ReadContext(const GADict& stored);
    GrRecordConstants& ReadConstants(const GADict& stored);

    GrReportDatabase& database_;
    const std::array<GrWarningLevel, 5> levels_{
        GrWarningLevel(GrWarningLevel::kUnknown), GrWarningLevel(GrWarningLevel::kIgnore),
        GrWarningLevel(GrWarningLevel::kCaution), GrWarningLevel(GrWarningLevel::kEnforce),
        GrWarningLevel(GrWarningLevel::kDefault)};
    const std::array<GrAllowSignOff, 2> signOffs_{GrAllowSignOff(false), GrAllowSignOff(true)};
    GArray<int32_t> defaultMessageIDs_;
    std::vector<std::unique_ptr<GrRecordContext>> contexts_;
    std::vector<std::unique_ptr<GrRecordConstants>> constants_;
    std::vector<std::unique_ptr<GrRecordConfiguration>> configurations_;
    std::map<Parts, GrRecordConfiguration*> byParts_;
    ByObject<ReadObjects> read_;  // by document
};
