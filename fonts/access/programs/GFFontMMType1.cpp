#include "fonts/access/programs/GFFontMMType1.h"

#include <freetype/freetype.h>
#include <freetype/ftmm.h>

#include "fonts/access/finding/GFParsedStreamFactory.h"

void GFFontMMType1Imp::GetPostScriptName(std::string& name) const {
    const char* text = FT_Get_Postscript_Name(face_.Get());
    name = text ? text : "";
}

std::vector<std::string> GFFontMMType1Imp::GetAxisNames() const {
    FT_Multi_Master axes = {};
    if (FT_Error error = FT_Get_Multi_Master(face_.Get(), &axes)) throw GFFreeTypeException(error);
    std::vector<std::string> names;
    for (FT_UInt i = 0; i < axes.num_axis; ++i) names.emplace_back(axes.axis[i].name ? axes.axis[i].name : "");
    return names;
}

GSharedObject<GFFontType1Imp> GFFontMMType1Imp::CreateInstance(const GFDesignCoordinates& coordinates) const {
    return GFParsedStreamFactory::Get().CreateMultipleMasterInstance(source_, coordinates);
}

GFFont GFFontMMType1::CreateInstance(const GFDesignCoordinates& coordinates) const {
    return GFFont(GetImp().CreateInstance(coordinates).Get());
}
