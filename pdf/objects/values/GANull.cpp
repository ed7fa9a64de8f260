#include "pdf/objects/values/GANull.h"

#include "pdf/objects/bodies/GANullNativeImp.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/walks/GAVisitor.h"

GANull::GANull(GANullImp* imp) : GAObject(imp->AsObject()) {}
GAObjectImp* GANull::GetShared() {
    return GANullNativeImp::GetShared();
}
int32_t GANull::Hash(GAHashingStrategy&) const {
    return 1000001537;
}
void GANull::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Value, *this});
}
