#include "fonts/access/programs/GFFont.h"

#include "fonts/access/programs/GFFontImp.h"
#include "foundation/streams/GInStream.h"

GFFont::GFFont(const GFParsedStream& other, bool restricted) : GFFont(other) {
    GetImp().SetGlyphAccessRestricted(restricted);
}

int32_t GFFont::GetGlyphCount() const {
    return GetImp().GetGlyphCount();
}
GFGlyph GFFont::GetGlyph(int32_t gid) const {
    return GetImp().GetGlyph(gid);
}
bool GFFont::IsGlyphAccessRestricted() const {
    return GetImp().IsGlyphAccessRestricted();
}

bool GFFont::GetGIDForUnicode(const GCharCode& code, int32_t charmapKind, int32_t& gid) const {
    gid = GetImp().GetGIDForUnicode(code, charmapKind);
    return gid >= 0;
}
bool GFFont::GetGIDForGlyphName(const std::string& name, int32_t charmapKind, int32_t& gid) const {
    gid = GetImp().GetGIDForGlyphName(name, charmapKind);
    return gid >= 0;
}
bool GFFont::GetUnicode(int32_t gid, int32_t charmapKind, GCharCode& code) const {
    return GetImp().GetUnicode(gid, charmapKind, code);
}
bool GFFont::GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name) const {
    return GetImp().GetGlyphName(gid, charmapKind, name);
}
bool GFFont::HasGlyphName(const std::string& name) const {
    return GetImp().HasGlyphName(name);
}
bool GFFont::GetGIDForCID(int32_t cid, int32_t& gid) const {
    return GetImp().GetGIDForCID(cid, gid);
}
bool GFFont::GetCIDForGID(int32_t gid, int32_t& cid) const {
    return GetImp().GetCIDForGID(gid, cid);
}
bool GFFont::GetBuiltInEncoding(GArray<int32_t>& gids) const {
    return GetImp().GetBuiltInEncoding(gids);
}
int32_t GFFont::GetCharmapKind() const {
    return GetImp().GetCharmapKind();
}

void GFFont::GetNames(GArray<GString>& names) const {
    GetImp().GetNames(names);
}
void GFFont::GetPostScriptName(std::string& name) const {
    GetImp().GetPostScriptName(name);
}
bool GFFont::GetFamilyName(std::string& name) const {
    return GetImp().GetFamilyName(name);
}

double GFFont::GetAscent() const {
    return GetImp().GetAscent();
}
double GFFont::GetDescent() const {
    return GetImp().GetDescent();
}
double GFFont::GetLineHeight() const {
    return GetImp().GetLineHeight();
}
double GFFont::GetMaxWidth() const {
    return GetImp().GetMaxWidth();
}
void GFFont::GetBBox(GRect& box) const {
    GetImp().GetBBox(box);
}
double GFFont::GetItalicAngle() const {
    return GetImp().GetItalicAngle();
}
double GFFont::GetStemH() const {
    return GetImp().GetStemH();
}
double GFFont::GetStemV() const {
    return GetImp().GetStemV();
}
bool GFFont::IsForceBold() const {
    return GetImp().IsForceBold();
}
bool GFFont::IsFixedPitch() const {
    return GetImp().IsFixedPitch();
}
bool GFFont::IsItalic() const {
    return GetImp().IsItalic();
}
bool GFFont::IsSerif() const {
    return GetImp().IsSerif();
}
bool GFFont::IsScript() const {
    return GetImp().IsScript();
}
bool GFFont::IsSmallCap() const {
    return GetImp().IsSmallCap();
}

void GFFont::GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) const {
    GetImp().GetFontProgram(stream, kind);
}
bool GFFont::IsEmbeddingAllowed(int32_t use) const {
    return GetImp().IsEmbeddingAllowed(use);
}

GFGlyphAccessUnlock::GFGlyphAccessUnlock(const GFFont& font) : font_(font) {
    font_.GetImp().AddGlyphAccessUnlock();
}
GFGlyphAccessUnlock::~GFGlyphAccessUnlock() {
    static_cast<GFFontImp*>(font_.GetBody())->RemoveGlyphAccessUnlock();
}
