#pragma once

#include <cstdint>

#include "foundation/memory/GBigEndian.h"

inline constexpr uint32_t kJPXSignatureBox = GFourCharacters("jP  ");
inline constexpr uint32_t kJPXFileTypeBox = GFourCharacters("ftyp");
inline constexpr uint32_t kJPXRequirementsBox = GFourCharacters("rreq");
inline constexpr uint32_t kJPXHeaderBox = GFourCharacters("jp2h");
inline constexpr uint32_t kJPXCodeStreamBox = GFourCharacters("jp2c");
inline constexpr uint32_t kJPXImageHeaderBox = GFourCharacters("ihdr");
inline constexpr uint32_t kJPXBitsPerComponentBox = GFourCharacters("bpcc");
inline constexpr uint32_t kJPXColorBox = GFourCharacters("colr");
inline constexpr uint32_t kJPXPaletteBox = GFourCharacters("pclr");
inline constexpr uint32_t kJPXComponentMappingBox = GFourCharacters("cmap");
inline constexpr uint32_t kJPXChannelDefinitionBox = GFourCharacters("cdef");
inline constexpr uint32_t kJPXResolutionBox = GFourCharacters("res ");

inline constexpr uint32_t kJPXSignature = 0x0d0a870a;
inline constexpr uint32_t kJP2Brand = GFourCharacters("jp2 ");
inline constexpr uint32_t kJPXBrand = GFourCharacters("jpx ");
inline constexpr uint32_t kJPXBaselineBrand = GFourCharacters("jpxb");
