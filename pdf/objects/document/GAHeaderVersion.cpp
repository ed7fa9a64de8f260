#include "pdf/objects/document/GAHeaderVersion.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/document/GADocImp.h"

namespace {

// How far readers look for a header.
constexpr int32_t kHeaderRange = 1056;

// One or two digits; -1 when there is none.
int32_t ReadDigits(const char*& text) {
    auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    if (!isDigit(*text)) return -1;
    int32_t value = *text++ - '0';
    if (isDigit(*text)) value = 10 * value + *text++ - '0';
    return value;
}

}  // namespace

bool GAParseVersion(const char* text, int32_t& major, int32_t& minor, int32_t& length) {
    const char* at = text;
    int32_t first = ReadDigits(at);
    if (first < 0 || *at++ != '.') return false;
    int32_t second = ReadDigits(at);
    if (second < 0) return false;
    major = first;
    minor = second;
    length = static_cast<int32_t>(at - text);
    return true;
}

bool GAHeaderVersion::Find(GInStream& input) {
    GBuffer header;
    if (input.Read(header, kHeaderRange) <= 0) return false;
    const char* text = header.GetCString();
    auto readAt = [&](int32_t position) {
        offset = position;
        return GAParseVersion(text + position, major, minor, length);
    };
    for (int32_t at = 0; (at = header.Find("%PDF-", at)) >= 0; ++at) {
        if (readAt(at + 5)) return true;
    }
    for (int32_t at = 0; (at = header.Find("%!PS-Adobe-", at)) >= 0; ++at) {
        if (!readAt(at + 11)) continue;
        int32_t mark = header.Find(" PDF-", at + 14);
        if (mark >= 0 && readAt(mark + 5)) return true;
    }
    return false;
}

void GAFormatVersion(int32_t major, int32_t minor, int32_t width, GBuffer& out) {
    out = GBuffer(major);
    out.AppendByte('.');
    out += GBuffer(minor);
    while (out.GetLength() < width) out.AppendByte(' ');
    out.SetLength(width);
}

int32_t GAPermissionBits(int32_t revision, const GARights& rights) {
    auto add = [](bool right, int32_t bits) { return right ? bits : 0; };
    int32_t bits = add(rights.owner, GAPermissionOwner);
    if (revision < 0 || revision == 1) return bits;
    if (revision == 0) return bits | ~add(!rights.modify, GAPermissionChange | GAPermissionAssemble);
    bits |= add(rights.modify, GAPermissionChange | GAPermissionAssemble);
    bits |= add(rights.annotate, GAPermissionAnnotate | GAPermissionFillForms);
    if (revision == 2) {
        return bits | add(rights.print, GAPermissionPrint | GAPermissionPrintHighQuality) |
               add(rights.copy, GAPermissionAccessibility | GAPermissionCopy);
    }
    return bits | add(rights.print, GAPermissionPrint) | add(rights.printHighQuality, GAPermissionPrintHighQuality) |
           add(rights.copy, GAPermissionCopy) | add(rights.accessibility, GAPermissionAccessibility) |
           add(rights.fillForms, GAPermissionFillForms) | add(rights.assemble, GAPermissionAssemble);
}
