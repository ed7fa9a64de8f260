#include "fonts/access/GFReport.h"

#include "fonts/access/GFException.h"

void GFReport::Clear() {
    errors_.Clear();
    warnings_.Clear();
}

void GFReport::ReplayInto(GFReport& other) const {
    for (const GLocalizedString& message : errors_) other.AddError(message);
    for (const GLocalizedString& message : warnings_) other.AddWarning(message);
}

void GFReportAdapter::Clear() {
    if (target_) target_->Clear();
}

void GFReportAdapter::AddError(const GLocalizedString& message) {
    if (target_) target_->AddError(message);
}

void GFReportAdapter::AddWarning(const GLocalizedString& message) {
    if (target_) target_->AddWarning(message);
}

void GFReportException::AddError(const GLocalizedString& message) {
    throw GFException(message);
}

void GFReportException::AddErrorCode(int32_t code) {
    throw GFException(code);
}
