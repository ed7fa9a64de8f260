#include "report/records/GrRecordConfiguration.h"

#include <algorithm>

#include "foundation/text/GUniqueID.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrRecordContext.h"
#include "report/values/GrSimpleValues.h"

GrRecordConstants::GrRecordConstants(const GADict& stored, GrConfigurationPool& pool) : pool_(pool) {
    const GrReadStep step(stored);
    GADictIterator entries(stored);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        SetValue(key, GrReadValue(value));
        step.Require();
    }
    stored_ = pool_.GetDatabase().GetCopies().Keep(stored);
}

const GrValue* GrRecordConstants::GetValue(GNameKey key) const {
    const auto* value = values_.Find(key);
    return value ? value->get() : nullptr;
}

void GrRecordConstants::SetValue(GNameKey key, std::unique_ptr<GrValue> value) {
    GrReportDatabase& database = pool_.GetDatabase();
    value->KeepIn(database);
    if (stored_.IsSet()) {
        stored_.Put(key, value->WriteToPDF(stored_.GetDoc()));
        database.GetCopies().ForgetClones();
    }
    if (!values_.Contains(key)) keys_.Append(key);
    values_.Put(key, std::move(value));
}

bool GrRecordConstants::Equals(const GrRecordConstants& other) const {
    return keys_.GetCount() == other.keys_.GetCount() && std::ranges::all_of(keys_, [&](GNameKey key) {
               const GrValue* value = other.GetValue(key);
               return value && GetValue(key)->Matches(*value);
           });
}

GADict GrRecordConstants::WriteToPDF(const GADoc& target) {
    GrReportDatabase& database = pool_.GetDatabase();
    if (!stored_.IsSet()) {
        const GADict dict(database.GetDocument(), GAStorage::Indirect);
        for (GNameKey key : keys_) dict.Put(key, GetValue(key)->WriteToPDF(dict.GetDoc()));
        stored_ = dict;
    }
    const GADict written = database.GetCopies().CopyInto(target, stored_).ToDict();
    pool_.RememberConstants(written, *this);
    return written;
}

GrRecordConfiguration::GrRecordConfiguration(GrRecordContext& context, GrRecordConstants& constants,
                                             const GrWarningLevel& level, GrRecordConfiguration* update,
                                             const GrAllowSignOff& signOff, GrConfigurationPool& pool)
    : context_(context), constants_(constants), level_(level), update_(update), signOff_(signOff), pool_(pool) {
    GUniqueID id;
    GNewUniqueID(id);
    id_ = id.GetValue();
}

GrRecordType::Code GrRecordConfiguration::GetRecordType() const {
    if (type_ != GrRecordType::kNone) return type_;
    const GrValueBuffer* category = GrValueBuffer::From(constants_.GetValue(GNameKey("Category")));
    if (category) type_ = GrRecordType::FromName(category->GetBuffer());
    return type_;
}

const GArray<GNameKey>& GrRecordConfiguration::GetRequiredVariables() const {
    if (requiredVariables_) return *requiredVariables_;
    GArray<GNameKey> names;
    for (GNameKey name : context_.GetVariableNames()) {
        if (!constants_.GetValue(name)) names.Append(name);
    }
    return requiredVariables_.emplace(std::move(names));
}

bool GrRecordConfiguration::GetBaseEquivalents(GArray<GrRecordConfiguration*>& list) const {
    list.AppendRange(baseEquivalents_);
    return !baseEquivalents_.IsEmpty();
}

bool GrRecordConfiguration::Equals(const GrRecordConfiguration& other) const {
    if (level_.GetCode() != other.level_.GetCode() || signOff_.GetFlag() != other.signOff_.GetFlag()) return false;
    if (!context_.Equals(other.context_) || !constants_.Equals(other.constants_)) return false;
    return update_ && other.update_ ? update_->Equals(*other.update_) : update_ == other.update_;
}

GADict GrRecordConfiguration::CreateDict(const GADoc& doc) {
    const GADict dict = GrCreateTypedDict(doc, "Configuration", GAStorage::Indirect);
    dict.Put(GNameKey("Context"), context_.WriteToPDF(doc));
    dict.Put(GNameKey("Constants"), constants_.WriteToPDF(doc));
    dict.Put(GNameKey("WarningLevel"), level_.WriteToPDF(doc));
    GrPutNumber(dict, "ConfigID", id_);
    dict.Put(GNameKey("AllowSignOff"), signOff_.WriteToPDF(doc));
    if (update_) dict.Put(GNameKey("UpdateConfig"), update_->WriteToPDF(doc));
    return dict;
}

GADict GrRecordConfiguration::WriteToPDF(const GADoc& target) {
    GrReportDatabase& database = pool_.GetDatabase();
    if (!stored_.IsSet()) stored_ = CreateDict(database.GetDocument());
    const GADict written = database.GetCopies().CopyInto(target, stored_).ToDict();
    pool_.RememberConfiguration(written, *this);
    return written;
}
