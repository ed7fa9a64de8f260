#pragma once

#include "foundation/geometry/GMatrix.h"
#include "renderer/coverage/GprScanlines.h"

class GOContent;
class GOSharedForms;

// The part of an area that a content paints, and a little more where it is slanted or has thick lines.
//
// Many programs write groups, masks and patterns in boxes as large as the page, however little is in them. A raster for
// such a box takes hundreds of megabytes at the resolution of a printer, and a page on a screen may have thousands, so
// all but small areas are worth a look at the content. Those are answered as they are.
GprPixelRect GprFindPaintedBox(GOContent& content, GOSharedForms& forms, const GMatrix& pageMatrix,
                               const GprPixelRect& area);

// Whether an area is one that is worth the look.
bool GprIsLargeArea(const GprPixelRect& area);
