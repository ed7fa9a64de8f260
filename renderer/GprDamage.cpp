#include "renderer/GprDamage.h"

#include "colour/spaces/GOColorConversion.h"
#include "foundation/GGuards.h"
#include "foundation/text/GString.h"
#include "model/document/errors/GOErrorReporter.h"
#include "renderer/GprModule.h"

void GprPassOnUnlessDamage(const GException& failure) {
    const int32_t code = failure.GetCode();
    if (code == kErrorOutOfMemory || code == kErrorAborted || code == kGprMissingGlyphs) throw;
    if (GOIsMissingProfile(failure) || GWorkBudget::IsSpent()) throw;
}

void GprReportDamage(const GException& failure) {
    GprPassOnUnlessDamage(failure);
    GprReport(failure);
}

void GprReport(const GException& failure) {
    if (GOErrorReporter* reporter = GOErrorReporter::Get()) reporter->Report(failure.GetFullMessageText());
}
