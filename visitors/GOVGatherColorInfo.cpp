#include "visitors/GOVGatherColorInfo.h"

#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GOColorSpaceResource.h"

GOVGatherColorInfo::GOVGatherColorInfo(GOColorInfoReport& report) : report_(report) {
    GOTypeMask& wanted = GetProcessingStrategy().EditWantedClasses();
    for (GOType type : {GOType::PageContent, GOType::FormContent, GOType::Type3GlyphContent,
                        GOType::TilingPatternContent, GOType::FontResource, GOType::ColorSpaces}) {
        wanted |= type;
    }
}

void GOVGatherColorInfo::VisitColorSpace(GOColorSpaceResource& space) {
    report_.AddSpace(space);
}
