#pragma once

#include "foundation/text/GNameKey.h"

// The kinds of parsed fonts and CMaps, and of what finds them. A body is of its own kind and of those of its bases.
struct GFKinds {
    GNameKey unknown{"Unknown"};
    GNameKey font{"Font"};
    GNameKey fontCFF{"FontCFF"};
    GNameKey fontOTFCFF{"FontOTFCFF"};
    GNameKey fontTrueType{"FontTrueType"};
    GNameKey fontType1{"FontType1"};
    GNameKey fontMMType1{"FontMMType1"};
    GNameKey fontCollection{"FontCollection"};
    GNameKey cmap{"CMap"};
    GNameKey cmapCID{"CMapCID"};
    GNameKey cmapUnicode{"CMapUnicode"};
    GNameKey manager{"GFParsedStreamManager"};
    GNameKey managerCombined{"GFParsedStreamManagerCombined"};
    GNameKey managerFiles{"GFParsedStreamManagerFiles"};

    static const GFKinds& Get() {
        static const GFKinds kinds;
        return kinds;
    }
};
