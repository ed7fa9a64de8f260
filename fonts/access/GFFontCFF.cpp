#include "fonts/access/GFFontCFF.h"

#include <freetype/freetype.h>

#include "fonts/access/GFFontPrograms.h"
#include "foundation/GInStream.h"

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

bool GFFontCFF::IsCIDFont() const {
    std::string registry;
    std::string ordering;
    int32_t supplement = 0;
    return GetImp().GetROS(registry, ordering, supplement);
}

void GFFontOTFCFF::GetCFFStream(std::unique_ptr<GInStream>& stream) const {
    stream = GFOpenBytes(GFReadSfntTable(GetImp(), kGFTableCFF));
}
