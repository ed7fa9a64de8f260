#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/messages/GLocalizedString.h"

// Collects what is wrong with a font.
class GFReport {
  public:
    virtual ~GFReport() = default;

    virtual void Clear();
    virtual void AddError(const GLocalizedString& message) { errors_.Append(message); }
    virtual void AddErrorCode(int32_t code) { AddError(GLocalizedString(code)); }
    virtual void AddWarning(const GLocalizedString& message) { warnings_.Append(message); }

    // By the code of a message of the font library.
    void Error(int32_t code) { AddErrorCode(code); }
    void Error(const GLocalizedString& message) { AddError(message); }
    void Warning(int32_t code) { AddWarning(GLocalizedString(code)); }
    void Warning(const GLocalizedString& message) { AddWarning(message); }

    bool HasErrors() const { return !errors_.IsEmpty(); }
    // Errors first.
    void ReplayInto(GFReport& other) const;

  private:
    GArray<GLocalizedString> errors_;
    GArray<GLocalizedString> warnings_;
};

// Passes everything on to another report, or drops it without one.
class GFReportAdapter : public GFReport {
  public:
    explicit GFReportAdapter(GFReport* target = nullptr) : target_(target) {}
    void SetTarget(GFReport* target) { target_ = target; }

    void Clear() override;
    void AddError(const GLocalizedString& message) override;
    void AddWarning(const GLocalizedString& message) override;

  private:
    GFReport* target_;
};

// Throws errors as GFException.
class GFReportException : public GFReport {
  public:
    void AddError(const GLocalizedString& message) override;
    void AddErrorCode(int32_t code) override;
};
