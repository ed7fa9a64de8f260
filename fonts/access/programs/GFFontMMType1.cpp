#include "fonts/access/programs/GFFontMMType1.h"

#include <freetype/freetype.h>

#include "fonts/access/finding/GFParsedStreamFactory.h"

void GFFontMMType1Imp::GetPostScriptName(std::string& name) const {
    const char* text = FT_Get_Postscript_Name(face_.Get());
    name = text ? text : "";
}

GSharedObject<GFFontType1Imp> GFFontMMType1Imp::CreateInstance(const GFDesignCoordinates& coordinates) const {
    return GFParsedStreamFactory::Get().CreateMultipleMasterInstance(source_, coordinates);
}

GFFont GFFontMMType1::CreateInstance(const GFDesignCoordinates& coordinates) const {
    return GFFont(GetImp().CreateInstance(coordinates).Get());
}
