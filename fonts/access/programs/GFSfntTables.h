#pragma once

#include <cstdint>

template <class T>
class GArray;
class GString;
struct FT_FaceRec_;

// What TrueType and OpenType fonts say about themselves in their tables. Each reader answers whether the font says it,
// and writes nothing when it doesn't.

// Full name, PostScript name and the name for CIDs, each once.
void GFAppendSfntNames(FT_FaceRec_* face, GArray<GString>& names);
bool GFGetSfntNotice(FT_FaceRec_* face, GString& notice);
bool GFGetSfntManufacturer(FT_FaceRec_* face, GString& manufacturer);
bool GFGetSfntDesigner(FT_FaceRec_* face, GString& designer);
// The name that belongs to the vendor's four letters.
bool GFGetSfntVendorName(FT_FaceRec_* face, GString& vendor);

bool GFGetSfntSerif(FT_FaceRec_* face, bool& isSerif);
bool GFGetSfntScript(FT_FaceRec_* face, bool& isScript);
bool GFGetSfntSmallCap(FT_FaceRec_* face, bool& isSmallCap);
bool GFGetSfntItalicAngle(FT_FaceRec_* face, double& degrees);
