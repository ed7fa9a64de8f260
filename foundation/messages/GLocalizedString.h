#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/GString.h"

class GPathName;

// A message that becomes text only when it is shown: the number of a text in the message tables, or a literal text, and
// the arguments for its "%1" to "%9".
class GLocalizedString {
  public:
    GLocalizedString() = default;
    explicit GLocalizedString(int32_t stringID) : stringID_(stringID) {}
    GLocalizedString(const GString& text) : text_(text) {}

    bool IsEmpty() const { return stringID_ == 0 && text_.IsEmpty(); }
    void AddArgument(const GString& text) { arguments_.emplace_back(text); }
    void AddArgument(const GPathName& path);
    void AddArgument(const GLocalizedString& message) { arguments_.push_back(GLocalizedString(message)); }
    void Append(const GLocalizedString& other);

    // The text in one language; false, and an empty out, when that language lacks it or an argument's.
    bool Resolve(const GString& language, GString& out) const;
    // In the current language, or else in English; empty when both lack it.
    void ResolveCurrent(GString& out) const;
    GString ToString() const;

  private:
    int32_t stringID_ = 0;  // 0: the literal text
    GString text_;
    std::vector<GLocalizedString> arguments_;
};
