#include "fonts/access/programs/GFFontCFF.h"

#include <freetype/freetype.h>
#include <freetype/ftcid.h>

#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/access/programs/GFFontType1.h"
#include "foundation/streams/GInStream.h"

const GFCFFStems& GFFontCFFImp::GetStems() {
    if (!stems_)
        stems_ = GFReadCFFStems(FT_IS_SFNT(face_) ? GFReadSfntTable(*this, kGFTableCFF) : GFReadFaceData(*this));
    return *stems_;
}

double GFFontCFFImp::GetStemH() {
    const double stem = GetStems().horizontal;
    return stem != 0 ? stem * scale_ : GFFontImp::GetStemH();
}

double GFFontCFFImp::GetStemV() {
    const double stem = GetStems().vertical;
    return stem != 0 ? stem * scale_ : GFFontImp::GetStemV();
}

bool GFFontCFFImp::IsForceBold() {
    return GetStems().forceBold;
}

bool GFFontOTFCFFImp::GetCIDForGID(int32_t gid, int32_t& cid) {
    FT_UInt found = 0;
    if (gid < 0 || gid >= GetGlyphCount()) return false;
    if (FT_Get_CID_From_Glyph_Index(face_.Get(), static_cast<FT_UInt>(gid), &found)) {
        return GFFontCFFImp::GetCIDForGID(gid, cid);
    }
    cid = static_cast<int32_t>(found);
    return true;
}

bool GFFontOTFCFFImp::GetGIDForCID(int32_t cid, int32_t& gid) {
    if (!gids_) {
        gids_.emplace();
        FT_UInt found = 0;
        for (int32_t i = GetGlyphCount() - 1; i >= 0; --i) {
            if (FT_Get_CID_From_Glyph_Index(face_.Get(), static_cast<FT_UInt>(i), &found)) break;
            gids_->Put(static_cast<int32_t>(found), i);
        }
    }
    if (gids_->IsEmpty()) return GFFontCFFImp::GetGIDForCID(cid, gid);
    const int32_t* known = gids_->Find(cid);
    if (known) gid = *known;
    return known != nullptr;
}

void GFFontOTFCFFImp::GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) {
    stream = GFOpenBytes(GFReadStandaloneSfnt(*this));
    kind = GetKindId();
}

bool GFFontCFF::IsCIDFont() const {
    std::string registry;
    std::string ordering;
    int32_t supplement = 0;
    return GetImp().GetROS(registry, ordering, supplement);
}

void GFFontOTFCFF::GetCFFStream(std::unique_ptr<GInStream>& stream) const {
    stream = GFOpenBytes(GFReadSfntTable(GetImp(), kGFTableCFF));
}

bool GFIsCIDFont(const GFFont& font) {
    if (GFFontCFF::IsCompatible(font)) return GFFontCFF(font).IsCIDFont();
    return GFFontType1::IsCompatible(font) && GFFontType1(font).IsCIDFont();
}
