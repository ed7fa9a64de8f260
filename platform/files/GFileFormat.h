#pragma once

#include <cstdint>

class GInStream;

// Kinds of file content. Message 7201 + kind names the kind.
enum class GFileFormat : int32_t {
    NotImplemented = 0,
    Empty = 1,
    PDF = 2,
    PostScript = 3,
    EPS = 4,
    JPEG = 5,
    GIF = 6,
    TIFF = 7,
    Bitmap = 8,
    CMap = 9,
    MultipleMasterType1 = 10,
    WindowsType1 = 11,
    PostScriptType1 = 12,
    OpenTypeCFF = 13,
    TrueType = 14,
    OpenTypeCFFTrueType = 15,
    TrueTypeCollection = 16,
    MacType1 = 17,
    MacTrueType = 18,
    MacResourceFork = 19,
    ICCProfile = 20,
    FontMetrics = 21,
    XML = 22,
};

// Whether the content looks like a file of the kind. Works on a clone, so the stream isn't moved; false for a stream
// that can't be cloned.
bool GDetectFileFormat(GInStream& stream, int32_t kind);
