#include "foundation/messages/GException.h"

#include "foundation/messages/GExceptionContext.h"
#include "foundation/messages/GExceptionHandler.h"
#include "foundation/messages/GLocalizedString.h"
#include "platform/files/GPathName.h"

GException::GException(int32_t code) : code_(code) {
    // Inside the guard the context of another exception is being made, or there is no memory for one.
    if (code == kErrorOutOfMemory || !GExceptionContext::GetInnermost() || GLowMemoryGuard::IsActive()) return;
    GLowMemoryGuard guard;
    try {
        context_ = std::make_shared<GLocalizedString>(GExceptionContext::GetInnermostMessage());
    } catch (...) {
        // The failure that is being made matters more than its context.
    }
}

GException::~GException() = default;

GLocalizedString GException::GetMessage() const {
    return GLocalizedString(code_);
}

GLocalizedString GException::GetFullMessage() const {
    if (!context_ || context_->IsEmpty()) return GetMessage();
    GLocalizedString message = *context_;
    message.Append(GLocalizedString(GString(": ")));
    message.Append(GetMessage());
    return message;
}

GString GException::GetMessageText() const {
    return GetMessage().ToString();
}

GString GException::GetFullMessageText() const {
    return GetFullMessage().ToString();
}

GCustomException::GCustomException(int32_t code, const GString& text)
    : GException(code), text_(std::make_shared<GString>(text)) {}

GLocalizedString GCustomException::GetMessage() const {
    return text_ ? GLocalizedString(*text_) : GException::GetMessage();
}

void GHandleCurrentException(GExceptionHandler& handler) {
    try {
        throw;
    } catch (GMemoryException& exception) {
        handler.OnMemoryException(exception);
    } catch (GSimpleException& exception) {
        handler.OnSimpleException(exception);
    } catch (GAbortException&) {
        throw;
    } catch (GException& exception) {
        handler.OnException(exception);
    }
}
