#pragma once

#include <cstdint>

// The four characters of a box type or brand as the number that stands in the file.
constexpr uint32_t GJPXCode(const char (&code)[5]) {
    uint32_t number = 0;
    for (int i = 0; i < 4; i++) number = number << 8 | static_cast<uint8_t>(code[i]);
    return number;
}

inline constexpr uint32_t kJPXSignatureBox = GJPXCode("jP  ");
inline constexpr uint32_t kJPXFileTypeBox = GJPXCode("ftyp");
inline constexpr uint32_t kJPXRequirementsBox = GJPXCode("rreq");
inline constexpr uint32_t kJPXHeaderBox = GJPXCode("jp2h");
inline constexpr uint32_t kJPXCodeStreamBox = GJPXCode("jp2c");
inline constexpr uint32_t kJPXImageHeaderBox = GJPXCode("ihdr");
inline constexpr uint32_t kJPXBitsPerComponentBox = GJPXCode("bpcc");
inline constexpr uint32_t kJPXColorBox = GJPXCode("colr");
inline constexpr uint32_t kJPXPaletteBox = GJPXCode("pclr");
inline constexpr uint32_t kJPXComponentMappingBox = GJPXCode("cmap");
inline constexpr uint32_t kJPXChannelDefinitionBox = GJPXCode("cdef");
inline constexpr uint32_t kJPXResolutionBox = GJPXCode("res ");

inline constexpr uint32_t kJPXSignature = 0x0d0a870a;
inline constexpr uint32_t kJP2Brand = GJPXCode("jp2 ");
inline constexpr uint32_t kJPXBrand = GJPXCode("jpx ");
inline constexpr uint32_t kJPXBaselineBrand = GJPXCode("jpxb");
