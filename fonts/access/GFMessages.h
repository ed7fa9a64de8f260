#pragma once

#include "foundation/messages/GStringTables.h"

// The texts of the font library's failures and reports.
extern const GDefaultString kGFMessages[];
extern const int32_t kGFMessageCount;
extern const GDefaultString kGFCorruptFontMessages[];
extern const int32_t kGFCorruptFontMessageCount;
