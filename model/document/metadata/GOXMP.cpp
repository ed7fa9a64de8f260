#include "model/document/metadata/GOXMP.h"

#include <exempi/xmp.h>

#include "model/document/GOModel.h"
#include "model/document/errors/GOException.h"

static bool isStarted = false;

// A prefix belongs to whoever registers it first, and every packet that is parsed registers its own.
void GOXMPInitialize() {
    if (isStarted) return;
    if (!xmp_init()) throw GOSimpleException(kGOXMPNotStarted);
    for (const GOXMPNamespace& space : {kGOXMPPDFVTID, kGOXMPXML}) {
        // The answer only says whether the prefix was free, so the error tells a failure.
        xmp_register_namespace(space.uri, space.prefix, nullptr);
        if (xmp_get_error() == 0) continue;
        xmp_terminate();
        throw GOSimpleException(kGOXMPNotStarted);
    }
    isStarted = true;
    GOSetXMPStop(GOXMPTerminate);
}

void GOXMPTerminate() {
    if (!isStarted) return;
    isStarted = false;
    xmp_terminate();
    if (xmp_get_error() != 0) throw GOSimpleException(kGOXMPNotStopped);
}
