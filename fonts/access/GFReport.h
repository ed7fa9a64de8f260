#pragma once

#include <cstdint>
#include <initializer_list>

#include "foundation/containers/GArray.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GLocalizedString.h"

// A text with the code that a program can tell it by. The code stays when the text is wrapped in another.
struct GFMessage {
    // The message of the font library with that code.
    GFMessage(int32_t messageCode, std::initializer_list<GString> arguments = {});
    GFMessage(const GLocalizedString& message, int32_t messageCode = kErrorGeneral)
        : code(messageCode), text(message) {}

    int32_t code;
    GLocalizedString text;
};

// Collects what is wrong with a font: of errors and of warnings the first kMaxFontMessages, and how many more came.
class GFReport {
  public:
    virtual ~GFReport() = default;

    virtual void Clear();
    virtual void AddError(const GFMessage& message) { Keep(errors_, message); }
    virtual void AddWarning(const GFMessage& message) { Keep(warnings_, message); }
    void Error(const GFMessage& message) { AddError(message); }
    void Warning(const GFMessage& message) { AddWarning(message); }

    virtual bool HasErrors() const { return !errors_.IsEmpty(); }
    const GArray<GFMessage>& GetErrors() const { return errors_; }
    const GArray<GFMessage>& GetWarnings() const { return warnings_; }
    int64_t GetDroppedCount() const { return dropped_; }
    // Errors first.
    void ReplayInto(GFReport& other) const;

  private:
    void Keep(GArray<GFMessage>& list, const GFMessage& message);

    GArray<GFMessage> errors_;
    GArray<GFMessage> warnings_;
    int64_t dropped_ = 0;
};

// Passes everything on to another report, or drops it without one.
class GFReportAdapter : public GFReport {
  public:
    explicit GFReportAdapter(GFReport* target = nullptr) : target_(target) {}
    GFReport* GetTarget() const { return target_; }
    void SetTarget(GFReport* target) { target_ = target; }

    void Clear() override;
    void AddError(const GFMessage& message) override;
    void AddWarning(const GFMessage& message) override;
    // Whether one has passed through.
    bool HasErrors() const override { return hasErrors_; }

  private:
    GFReport* target_;
    bool hasErrors_ = false;
};

// Gives an adapter a target for as long as it lives.
class GFReportTargetScope : GNonCopyable {
  public:
    GFReportTargetScope(GFReportAdapter& adapter, GFReport* target) : adapter_(adapter), outer_(adapter.GetTarget()) {
        adapter.SetTarget(target);
    }
    ~GFReportTargetScope() { adapter_.SetTarget(outer_); }

  private:
    GFReportAdapter& adapter_;
    GFReport* outer_;
};

// Throws errors as GFException, with their codes.
class GFReportException : public GFReport {
  public:
    void AddError(const GFMessage& message) override;
};

inline void GFReportErrorWithArgument(GFReport& report, int32_t code, const GString& text) {
    report.Error({code, {text}});
}
inline void GFReportErrorWithArgument(GFReport& report, int32_t code, const GString& first, const GString& second) {
    report.Error({code, {first, second}});
}
