#include "pdf/objects/GANull.h"

#include "pdf/objects/GANullNativeImp.h"
#include "pdf/objects/GATypedImps.h"
#include "pdf/objects/GAVisitor.h"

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
