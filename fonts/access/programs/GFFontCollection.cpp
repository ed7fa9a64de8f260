#include "fonts/access/programs/GFFontCollection.h"

#include <freetype/freetype.h>

#include "fonts/access/finding/GFParsedStreamFactory.h"
#include "fonts/access/programs/GFFontImp.h"

GFFontCollectionImp::GFFontCollectionImp(const GFFontSource& source, GFFace first) : source_(source) {
    fonts_.SetCount(static_cast<int32_t>(first->num_faces));
    const auto index = static_cast<int32_t>(first->face_index & 0xFFFF);
    const GSharedObject<GFFontImp> font = GFParsedStreamFactory::Get().CreateFontBody(std::move(first));
    if (!source_.data) font->SetSource(source_.path);
    if (index < fonts_.GetCount()) fonts_[index] = GFFont(font.Get());
}

GFFont GFFontCollectionImp::GetFont(int32_t index) {
    if (index < 0 || index >= fonts_.GetCount()) throw GFException(kGFFontNotFound);
    if (fonts_[index].IsEmpty()) fonts_[index] = GFFont(GFParsedStreamFactory::Get().CreateFont(source_, index).Get());
    return fonts_[index];
}
