#pragma once

#include <optional>
#include <string>
#include <string_view>

// What must be done to a packet's text before the toolkit gets it, and after the toolkit has written it.
//
// The toolkit has no limits of its own: it recurses for every level, and looks for each property among all that came
// before. And of a text in exactly two languages, x-default and another, it overwrites the other with the default, when
// it parses and again when it serialises. So such a text has an empty third item, the filler, for as long as the
// toolkit holds it.

inline constexpr const char* kGOXMPFillerLanguage = "x-filler-of-pairs";

// The packet with fillers. Nothing unless it is well-formed XML without a DOCTYPE, within the limits for XMP
// (GLimits.h).
std::optional<std::string> GOPrepareXMP(std::string_view packet);
// From what the toolkit has serialised.
std::string GORemoveXMPFillers(std::string_view packet);
