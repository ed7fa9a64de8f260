#pragma once

#include "pdf/objects/values/GAObject.h"

class GADoc;
class GFunction;
class GOColorSpaceResource;
class GOFunction;
class GOFunctionType2;
class GOFunctionType3;
class GOShadingResource;

// Shadings in another colour space: new PDF objects in the shading's document, while the shading and all that it refers
// to stay as they are. Functions stay exact where they are exponential or stitched, others are fitted or sampled;
// meshes with colours of their own are written anew.
//
// The colours are converted as those of the element that is being visited. Failures of the conversion pass through.

// The new shading; the null object when there is nothing to do, which force rules out, or no element.
GAObject GOConvertShadingColors(GOShadingResource& shading, GOColorSpaceResource& target, bool force);
// Whether colours of the shading mean something else in the target.
bool GOShadingNeedsConversion(GOShadingResource& shading, GOColorSpaceResource& target);

// The steps, for a function that converts the components of one colour.
GAObject GOConvertShadingDict(GOShadingResource& shading, GOColorSpaceResource& target, GFunction& colors);
// The null object for a shading without a function.
GAObject GOConvertShadingFunction(GOShadingResource& shading, GFunction& colors);
GAObject GOConvertFunction(GOFunction& function, GFunction& colors, const GADoc& doc);
GAObject GOConvertType2Function(GOFunctionType2& function, GFunction& colors, const GADoc& doc);
GAObject GOConvertType3Function(GOFunctionType3& function, GFunction& colors, const GADoc& doc);
GAObject GOMakeSampledConversion(GFunction& function, GFunction& colors, const GADoc& doc);
