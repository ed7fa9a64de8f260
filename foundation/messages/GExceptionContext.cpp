#include "foundation/messages/GExceptionContext.h"

#include "foundation/messages/GLocalizedString.h"
#include "platform/files/GPathName.h"

// Trivially destroyed, so that exceptions can still be made while a thread or the process ends.
static constinit thread_local GExceptionContext* innermost = nullptr;

namespace {

class GExceptionContextString : public GExceptionContext {
  public:
    explicit GExceptionContextString(const GString& text) : text_(text) {}
    GLocalizedString GetMessage() const override { return GLocalizedString(text_); }

  private:
    const GString& text_;
};

class GExceptionContextPathName : public GExceptionContext {
  public:
    explicit GExceptionContextPathName(const GPathName& path)
        : path_(path), operation_(innermost && innermost->NamesPaths() ? innermost : nullptr) {}
    GLocalizedString GetMessage() const override {
        return operation_ ? operation_->GetMessage() : GLocalizedString(path_.GetDisplayPath());
    }
    bool NamesPaths() const override { return operation_; }

  private:
    const GPathName& path_;
    const GExceptionContext* operation_;
};

class GExceptionContextStringID2PathNames : public GExceptionContext {
  public:
    GExceptionContextStringID2PathNames(int32_t id, const GPathName& first, const GPathName& second)
        : id_(id), first_(first), second_(second) {}
    GLocalizedString GetMessage() const override {
        GLocalizedString message(id_);
        message.AddArgument(first_.GetDisplayPath());
        message.AddArgument(second_.GetDisplayPath());
        return message;
    }
    bool NamesPaths() const override { return true; }

  private:
    int32_t id_;
    const GPathName& first_;
    const GPathName& second_;
};

}  // namespace

void GExceptionContext::Push(std::unique_ptr<GExceptionContext> context) {
    context->outer_ = innermost;
    innermost = context.release();
}

void GExceptionContext::PushString(const GString& text) {
    Push(std::make_unique<GExceptionContextString>(text));
}

void GExceptionContext::PushPathName(const GPathName& path) {
    Push(std::make_unique<GExceptionContextPathName>(path));
}

void GExceptionContext::PushStringID2PathNames(int32_t id, const GPathName& first, const GPathName& second) {
    Push(std::make_unique<GExceptionContextStringID2PathNames>(id, first, second));
}

void GExceptionContext::Pop() noexcept {
    if (!innermost) return;
    std::unique_ptr<GExceptionContext> popped(innermost);
    innermost = popped->outer_;
}

const GExceptionContext* GExceptionContext::GetInnermost() {
    return innermost;
}

GLocalizedString GExceptionContext::GetInnermostMessage() {
    return innermost ? innermost->GetMessage() : GLocalizedString();
}
