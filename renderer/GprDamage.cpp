#include "renderer/GprDamage.h"

#include "colour/spaces/GOColorConversion.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GString.h"
#include "model/document/errors/GOErrorReporter.h"
#include "renderer/GprModule.h"

void GprPassOnUnlessDamage(const GException& failure) {
    GPassOnUnlessDamage(failure);
    if (failure.GetCode() == kGprMissingGlyphs || GOIsMissingProfile(failure)) throw;
}

void GprReportDamage(const GException& failure) {
    GprPassOnUnlessDamage(failure);
    GprReport(failure);
}

void GprReport(const GException& failure) {
    if (GOErrorReporter* reporter = GOErrorReporter::Get()) reporter->Report(failure.GetFullMessageText());
}
