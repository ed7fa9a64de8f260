#pragma once

#include <cstdint>

class GBuffer;
class GInStream;

// A PDF version, and where its text stands in a file's header.
struct GAHeaderVersion {
    int32_t major = 0;
    int32_t minor = 0;
    int32_t offset = 0;
    int32_t length = 0;

    // Looks behind "%PDF-" and, in files that are PostScript as well, behind " PDF-", near the start of the input.
    bool Find(GInStream& input);
};

// Reads "M.m" with at most two digits each at the start of text.
bool GAParseVersion(const char* text, int32_t& major, int32_t& minor, int32_t& length);
// Replaces out by "M.m", filled up with spaces to a width.
void GAFormatVersion(int32_t major, int32_t minor, int32_t width, GBuffer& out);

// What an encryption dictionary allows.
struct GARights {
    bool print = false;
    bool modify = false;
    bool copy = false;
    bool annotate = false;
    bool fillForms = false;
    bool accessibility = false;
    bool assemble = false;
    bool printHighQuality = false;
    bool owner = false;
};

// See GAPermission. Revision 0 is a file without encryption.
int32_t GAPermissionBits(int32_t revision, const GARights& rights);
