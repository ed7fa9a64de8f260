#include "fonts/access/GFReport.h"

#include "fonts/access/GFException.h"
#include "foundation/GLimits.h"

GFMessage::GFMessage(int32_t messageCode, std::initializer_list<GString> arguments)
    : code(messageCode), text(messageCode) {
    for (const GString& argument : arguments) text.AddArgument(argument);
}

void GFReport::Clear() {
    errors_.Clear();
    warnings_.Clear();
    dropped_ = 0;
}

void GFReport::ReplayInto(GFReport& other) const {
    for (const GFMessage& message : errors_) other.AddError(message);
    for (const GFMessage& message : warnings_) other.AddWarning(message);
}

void GFReport::Keep(GArray<GFMessage>& list, const GFMessage& message) {
    if (list.GetCount() < kMaxFontMessages) {
        list.Append(message);
    } else {
        ++dropped_;
    }
}

void GFReportAdapter::Clear() {
    hasErrors_ = false;
    if (target_) target_->Clear();
}

void GFReportAdapter::AddError(const GFMessage& message) {
    hasErrors_ = true;
    if (target_) target_->AddError(message);
}

void GFReportAdapter::AddWarning(const GFMessage& message) {
    if (target_) target_->AddWarning(message);
}

void GFReportException::AddError(const GFMessage& message) {
    throw GFException(message.code, message.text);
}
