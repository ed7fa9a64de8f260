#pragma once

#include <string_view>

#include "fonts/access/GFKinds.h"

class GFCMapCID;
class GFCMapUnicode;
class GFFont;
class GFParsedStream;
class GString;

// Finds fonts and CMaps by name. This base finds nothing.
class GFParsedStreamManager {
  public:
    virtual ~GFParsedStreamManager() = default;

    virtual GNameKey GetKindId() const { return GFKinds::Get().manager; }
    // Names are compared without case, blanks, hyphens, underscores and commas. Without allowCID, fonts and CMaps for
    // CIDs are passed over. False, and out as it was, when nothing is found.
    virtual bool Find(const GString& name, GNameKey kind, GFParsedStream& out, bool allowCID);
    bool FindMMFont(const GString& name, GFParsedStream& out);

    // A CMap with the CMaps that it builds on. False when one of them is missing; out then keeps what was found.
    bool FindCIDCMap(const GString& name, GFCMapCID& out);
    bool FindUnicodeCMap(const GString& name, GFCMapUnicode& out);
};

// The form in which font names are compared: in lower case, without these.
inline constexpr std::string_view kIgnoredInFontNames = " -_,";
void GFNormalizeFontName(GString& name);
