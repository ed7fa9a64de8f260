#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GFastAllocatable.h"

class GLocalizedString;
class GPathName;
class GString;

// What a thread is doing just now, for the message of an exception that it may meet. Each thread has its own stack of
// contexts. Prefer the scope below to Push and Pop.
class GExceptionContext : public GFastAllocatable, GNonCopyable {
  public:
    virtual ~GExceptionContext() = default;
    virtual GLocalizedString GetMessage() const = 0;
    // Whether it tells which paths are worked on, so that a single path inside it has nothing to add.
    virtual bool NamesPaths() const { return false; }

    // What is passed by reference must outlive the context.
    static void Push(std::unique_ptr<GExceptionContext> context);
    static void PushString(const GString& text);
    static void PushPathName(const GPathName& path);
    // A message with two paths as its arguments, such as 40076 "Copying %1 to %2".
    static void PushStringID2PathNames(int32_t id, const GPathName& first, const GPathName& second);
    static void Pop() noexcept;

    // The innermost context of the calling thread, or null.
    static const GExceptionContext* GetInnermost();
    // Empty without a context.
    static GLocalizedString GetInnermostMessage();

  private:
    GExceptionContext* outer_ = nullptr;
};

// A context for as long as this object lives.
class GExceptionContextScope : GNonCopyable {
  public:
    explicit GExceptionContextScope(std::unique_ptr<GExceptionContext> context) {
        GExceptionContext::Push(std::move(context));
    }
    explicit GExceptionContextScope(const GString& text) { GExceptionContext::PushString(text); }
    explicit GExceptionContextScope(const GPathName& path) { GExceptionContext::PushPathName(path); }
    GExceptionContextScope(int32_t id, const GPathName& first, const GPathName& second) {
        GExceptionContext::PushStringID2PathNames(id, first, second);
    }
    ~GExceptionContextScope() { GExceptionContext::Pop(); }
};
