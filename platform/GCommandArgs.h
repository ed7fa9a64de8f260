#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"

// The arguments of the program, itself first. Empty ones are left out and a pair of double quotes around one is taken
// off; with resolveEscapes, backslash escapes are replaced.
class GCommandArgs {
  public:
    GCommandArgs(int32_t argc, const char* const* argv, bool resolveEscapes);
    GCommandArgs(const GCommandArgs&) = delete;
    GCommandArgs& operator=(const GCommandArgs&) = delete;

    const GArray<GString>& GetArguments() const { return arguments_; }

  private:
    GArray<GString> arguments_;
};
