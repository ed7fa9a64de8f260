#include "pdf/objects/document/GAObjectFactory.h"

#include "pdf/objects/bodies/GAInlineImps.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GAValues.h"

GAArray GAObjectFactory::NewInlineArray() {
    return GAArray(new GAArrayInlineImp(GADoc(_doc)));
}
GABool GAObjectFactory::NewInlineBool(bool value) {
    return GABool(new GABoolInlineImp(GADoc(_doc), value));
}
GADict GAObjectFactory::NewInlineDict() {
    return GADict(new GADictInlineImp(GADoc(_doc)));
}
GAName GAObjectFactory::NewInlineName(GNameKey name) {
    return GAName(new GANameInlineImp(GADoc(_doc), name));
}
GANumber GAObjectFactory::NewInlineNumber(double value) {
    return GANumber(new GANumberInlineImp(GADoc(_doc), value));
}
GAString GAObjectFactory::NewInlineString(const GBuffer& bytes) {
    return GAString(new GAStringInlineImp(GADoc(_doc), bytes));
}
