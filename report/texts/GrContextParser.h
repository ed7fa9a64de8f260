#pragma once

#include <memory>

#include "foundation/text/GNameKey.h"

class GString;
class GrValueGroup;

class GrContextParserClient {
  public:
    virtual ~GrContextParserClient() = default;
    // The group is an empty one of the kind that the text asks for.
    virtual void OnVariable(GNameKey name, std::unique_ptr<GrValueGroup> group) = 0;
    virtual void OnText(const GString& text) = 0;
};

// Reads the template of a report text:
//
//     %Name%       the variable's one value          %[]Name%     all its values
//     %[...]Name%  its lowest and highest value      %%           a percent sign
//
// Names consist of ASCII letters, digits and "_"; the closing sign may be left out. A sign without a name vanishes.
void GrParseContextString(const GString& text, GrContextParserClient& client);
