#pragma once

#include "model/document/errors/GOException.h"

// The codes of GOSimpleException that colour spaces, patterns, conversions and functions throw.
enum GOColorErrorCode : int32_t {
    kGOFamilyNameNotRead = 1112000,
    kGOGammaNotRead = 1112001,
    kGOGammaNotSet = 1112002,
    kGOWhitePointNotRead = 1112003,
    kGOWhitePointNotSet = 1112004,
    kGOBlackPointNotRead = 1112005,
    kGOBlackPointNotSet = 1112006,
    kGOMatrixNotRead = 1112007,
    kGOMatrixNotSet = 1112008,
    kGOComponentCountNotRead = 1112009,
    kGOComponentCountNotSet = 1112010,
    kGOColorantNamesNotRead = 1112011,
    kGOColorantNamesNotSet = 1112012,
    kGOTintFunctionNotRead = 1112013,
    kGOTintFunctionNotSet = 1112014,
    kGORangeNotRead = 1112015,
    kGORangeNotSet = 1112016,
    kGOProfileNotRead = 1112017,
    kGOProfileNotSet = 1112018,
    kGOHighestIndexNotRead = 1112019,
    kGOHighestIndexNotSet = 1112020,
    kGOSpaceOperationNotSupported = 1112021,
    kGOAlternateSpaceMissing = 1112022,
    kGOWrongSpaceArgument = 1112023,
    kGOAlternateSpaceNotRead = 1112024,
    kGOAlternateSpaceNotSet = 1112025,
    kGOColorTableNotRead = 1112026,
    kGOColorTableNotSet = 1112027,
    kGOColorantsNotSet = 1112028,
    kGONChannelNotSet = 1112029,

    kGOShadingMatrixNotRead = 1117000,
    kGOShadingSpaceNotRead = 1117001,
    kGOShadingSpaceNotSet = 1117003,

    kGOTilingWithoutBaseSpace = 1118000,
    kGOTilingResourcesNotRead = 1118001,
    kGOTilingBoxMissing = 1118002,

    kGONoGrayProfile = 1121011,
    kGONoRGBProfile = 1121012,
    kGONoCMYKProfile = 1121013,
    kGONoLabProfile = 1121014,

    kGOInvalidCalculator = 1122000,
};
