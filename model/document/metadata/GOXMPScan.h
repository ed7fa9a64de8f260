#pragma once

#include <string_view>

// Whether the bytes are well-formed XML without a DOCTYPE that stays within the limits for XMP (GLimits.h). The toolkit
// has none of its own: it recurses for every level, and looks for each property among all that came before.
bool GOIsXMPWithinLimits(std::string_view packet);
