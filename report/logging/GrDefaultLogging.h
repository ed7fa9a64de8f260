#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "foundation/memory/GNonCopyable.h"
#include "foundation/text/GNameKey.h"
#include "report/records/GrRecordType.h"

class GOContentObject;
class GrObjectID;
class GrRecord;
class GrRecordConfiguration;
class GrRecordConstants;
class GrRecordContext;
class GrValue;
struct GRect;

// A check's way into the current database. Document, page and object of a finding come from the processing context, so
// a visitor only says what it has found:
//
//     if (!IsLogging()) return;
//     LogInstance();
//     if (WantsVariable(name)) LogValue(name, std::make_unique<GrValueNumber>(width));
//
// Nothing is logged, and nothing allocated, without a current database, at the level "Ignore", or before BeginCheck.
// A check that has begun begins anew when it finds another database current.
class GrDefaultLogging {
  public:
    virtual ~GrDefaultLogging() = default;

    // Codes of GrWarningLevel. The second level is that of failures.
    virtual int32_t GetWarningLevel() const { return level_; }
    virtual void SetWarningLevel(int32_t level);
    virtual int32_t GetFailureWarningLevel() const { return failureLevel_; }
    virtual void SetFailureWarningLevel(int32_t level) { failureLevel_ = level; }
    virtual bool GetAllowSignOff() const { return allowSignOff_; }
    virtual void SetAllowSignOff(bool allow);
    // Between "Ignore" and, from there, "Caution". Forbids signing off.
    void EnableLogging(bool on);

    // Makes context and constants in the current database, once.
    virtual void BeginCheck();
    // The check's message, which names its variables. It may be set before the check begins.
    virtual void SetContextStringID(int32_t id);

    bool IsLogging();
    bool CanLogWith(const GrRecordConfiguration* configuration) const;
    bool WantsVariable(GNameKey name);
    // Lists the object that is being visited; every object that anything is logged for needs it.
    void LogInstance();
    void LogValue(GNameKey name, std::unique_ptr<GrValue> value);

    // Both may be null. The record is lent until a slice of another page is asked for.
    GrRecordConfiguration* CurrentConfiguration();
    GrRecord* CurrentRecord();
    // Of the object that is being visited.
    virtual std::unique_ptr<GrObjectID> CreateObjectID();
    std::unique_ptr<GrObjectID> CreateRemovedObjectID() const;

    // How IDs are made, for fixes.
    struct IDOptions {
        bool objectsAreRemoved = false;
        bool wrapsInNumber = false;    // every ID inside a GrUniqueObjectID with the number
        bool numbersRemovals = false;  // removed objects get the number, not each one of its own
        int32_t number = 0;
    };
    IDOptions& GetIDOptions() { return idOptions_; }

    // What a check says of itself. The type is a code of GrRecordType.
    virtual int32_t GetActionID() const = 0;
    virtual int32_t GetRecordType() const = 0;
    // Called when the context is new.
    virtual void InitContext() {}
    // Whether to pass over what lies in patterns, glyphs and soft masks of elements that aren't selected.
    virtual bool LogSelectedOnly() const { return false; }
    virtual bool GetOption() const { return false; }
    virtual void OnEvent() {}

  protected:
    GrDefaultLogging() = default;
    GrDefaultLogging(const GrDefaultLogging&) = default;
    GrDefaultLogging& operator=(const GrDefaultLogging&) = default;

  private:
    friend class GrConfigurationOverride;

    bool HasBegunInCurrentDatabase() const;

    int32_t level_ = GrWarningLevel::kIgnore;
    int32_t failureLevel_ = GrWarningLevel::kCaution;
    bool allowSignOff_ = false;
    std::optional<int32_t> stringID_;

    // These three belong to the database, and may be looked at only while that is current.
    int32_t databaseID_ = 0;
    GrRecordContext* context_ = nullptr;
    GrRecordConstants* constants_ = nullptr;
    GrRecordConfiguration* configuration_ = nullptr;
    std::optional<GrRecordConfiguration*> override_;

    IDOptions idOptions_;
};

// Logs with another configuration of the current database until the end of the block.
class GrConfigurationOverride : GNonCopyable {
  public:
    GrConfigurationOverride(GrDefaultLogging& logging, GrRecordConfiguration* configuration)
        : logging_(logging), outer_(logging.override_) {
        logging_.override_ = configuration;
    }
    ~GrConfigurationOverride() { logging_.override_ = outer_; }

  private:
    GrDefaultLogging& logging_;
    const std::optional<GrRecordConfiguration*> outer_;
};

// When the configuration is one of failures, the level of failures holds until the end of the block.
class GrFailureLevelScope : GNonCopyable {
  public:
    GrFailureLevelScope(GrDefaultLogging& logging, const GrRecordConfiguration* configuration);
    ~GrFailureLevelScope();

  private:
    GrDefaultLogging& logging_;
    std::optional<int32_t> savedLevel_;
};

// The bounds on the page of an element, a clip or a sub-path. False, and all zero, for anything else and for what is
// too broken to have any.
bool GrGetObjectBoundingBox(const GOContentObject& object, GRect& box);
