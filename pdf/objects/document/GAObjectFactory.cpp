#include "pdf/objects/document/GAObjectFactory.h"

#include "pdf/objects/bodies/GAInlineImps.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/values/GAValues.h"

GANull GAObjectFactory::NewNull() {
    return GANull();
}
std::unique_ptr<GAArrayIteratorImp> GAObjectFactory::NewArrayIterator(const GAArray& array, bool reverse) {
    return array.RequireImp().AsArray()->NewIterator(reverse);
}
std::unique_ptr<GADictIteratorImp> GAObjectFactory::NewDictIterator(const GADict& dict) {
    return dict.RequireImp().AsDict()->NewIterator();
}

GAArray GAObjectFactory::NewInlineArray() {
    return GAArray(new GAArrayInlineImp(GADoc(doc_)));
}
GABool GAObjectFactory::NewInlineBool(bool value) {
    return GABool(new GABoolInlineImp(GADoc(doc_), value));
}
GADict GAObjectFactory::NewInlineDict() {
    return GADict(new GADictInlineImp(GADoc(doc_)));
}
GAName GAObjectFactory::NewInlineName(GNameKey name) {
    return GAName(new GANameInlineImp(GADoc(doc_), name));
}
GANumber GAObjectFactory::NewInlineNumber(double value) {
    return GANumber(new GANumberInlineImp(GADoc(doc_), value));
}
GAString GAObjectFactory::NewInlineString(const GBuffer& bytes) {
    return GAString(new GAStringInlineImp(GADoc(doc_), bytes));
}
