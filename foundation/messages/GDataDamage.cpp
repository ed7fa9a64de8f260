#include "foundation/messages/GDataDamage.h"

#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"

void GPassOnUnlessDamage(const GException& failure) {
    const int32_t code = failure.GetCode();
    if (code == kErrorOutOfMemory || code == kErrorAborted || GWorkBudget::IsSpent()) throw;
    if (code == kErrorUNIXSystem || code == kErrorFileRead) throw;
}
