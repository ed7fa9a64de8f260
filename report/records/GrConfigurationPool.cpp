#include "report/records/GrConfigurationPool.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"

GrRecordConstants& GrConfigurationPool::CreateConstants() {
    return *constants_.emplace_back(std::make_unique<GrRecordConstants>(*this));
}

GrRecordContext& GrConfigurationPool::CreateContext() {
    GrRecordContext& context = *contexts_.emplace_back(std::make_unique<GrRecordContext>(this));
    context.SetExtensionIDs(defaultMessageIDs_);
    return context;
}

GrRecordConfiguration& GrConfigurationPool::GetConfiguration(GrRecordContext& context, GrRecordConstants& constants,
                                                             const GrWarningLevel& level, GrRecordConfiguration* update,
                                                             const GrAllowSignOff& signOff) {
    GrRecordConfiguration*& known = byParts_[{&context, &constants, &level, update, &signOff}];
    if (known) return *known;
    auto created = std::make_unique<GrRecordConfiguration>(context, constants, level, update, signOff, *this);
    if (GrReportDatabase* base = database_.GetBaseDatabase()) {
        GArray<GrRecordConfiguration*> equivalents;
        base->GetConfigurationPool().FindEquivalents(*created, equivalents);
        created->SetBaseEquivalents(equivalents);
    }
    known = configurations_.emplace_back(std::move(created)).get();
    return *known;
}

GrRecordConfiguration& GrConfigurationPool::FindConfiguration(GrRecordContext& context, GrRecordConstants& constants,
                                                              int32_t level, bool allowSignOff) {
    return GetConfiguration(context, constants, GetWarningLevel(level), nullptr, GetAllowSignOff(allowSignOff));
}

GrRecordConfiguration& GrConfigurationPool::CreateConfiguration(int32_t level, bool allowSignOff) {
    return FindConfiguration(CreateContext(), CreateConstants(), level, allowSignOff);
}

void GrConfigurationPool::FindEquivalents(const GrRecordConfiguration& configuration,
                                          GArray<GrRecordConfiguration*>& list) const {
    for (const auto& own : configurations_) {
        if (own->Equals(configuration)) list.Append(own.get());
    }
    GrReportDatabase* base = database_.GetBaseDatabase();
    if (list.IsEmpty() && base) base->GetConfigurationPool().FindEquivalents(configuration, list);
}

GrRecordContext& GrConfigurationPool::ReadContext(const GADict& stored) {
    GrRecordContext*& known = GetReadObjects(stored).contexts[stored];
    if (!known) known = contexts_.emplace_back(std::make_unique<GrRecordContext>(stored, this)).get();
    return *known;
}

GrRecordConstants& GrConfigurationPool::ReadConstants(const GADict& stored) {
    GrRecordConstants*& known = GetReadObjects(stored).constants[stored];
    if (!known) known = constants_.emplace_back(std::make_unique<GrRecordConstants>(stored, *this)).get();
    return *known;
}

// Writing and comparing follow the chain too, so it may not grow long by being read link by link.
static void CheckUpdateChain(const GrRecordConfiguration* update) {
    for (int32_t length = 1; update; update = update->GetUpdateConfiguration()) {
        if (++length > kMaxReportNesting) throw GAExWrongObjectType();
    }
}

GrRecordConfiguration& GrConfigurationPool::ReadConfiguration(const GADict& stored) {
    if (GrRecordConfiguration* known = GetReadObjects(stored).configurations[stored]) return *known;
    const GrReadStep step(stored);
    step.Require();
    GrRecordContext& context = ReadContext(stored.GetDict(GNameKey("Context")));
    GrRecordConstants& constants = ReadConstants(stored.GetDict(GNameKey("Constants")));
    const GrWarningLevel level(stored.Get(GNameKey("WarningLevel")));
    const GrAllowSignOff signOff(stored.Get(GNameKey("AllowSignOff")));
    const GADict updated = GAAsDict(stored.Get(GNameKey("UpdateConfig")));
    GrRecordConfiguration* update = updated.IsSet() ? &ReadConfiguration(updated) : nullptr;
    CheckUpdateChain(update);

    GrRecordConfiguration& configuration = GetConfiguration(context, constants, GetWarningLevel(level.GetCode()),
                                                            update, GetAllowSignOff(signOff.GetFlag()));
    configuration.SetConfigID(GrReadInt(stored, "ConfigID"));
    RememberConfiguration(stored, configuration);
    return configuration;
}

void GrConfigurationPool::RememberConfiguration(const GADict& stored, GrRecordConfiguration& configuration) {
    GetReadObjects(stored).configurations[stored] = &configuration;
}

void GrConfigurationPool::RememberContext(const GADict& stored, GrRecordContext& context) {
    GetReadObjects(stored).contexts[stored] = &context;
}

void GrConfigurationPool::RememberConstants(const GADict& stored, GrRecordConstants& constants) {
    GetReadObjects(stored).constants[stored] = &constants;
}
