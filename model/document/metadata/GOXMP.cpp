#include "model/document/metadata/GOXMP.h"

#include <exempi/xmp.h>

#include "model/document/errors/GOException.h"

static const struct {
    const char* uri;
    const char* prefix;
} namespaces[] = {
    {"http://www.npes.org/pdfvt/ns/id/", "pdfvtid:"},
    {"http://www.w3.org/XML/1998/namespace", "xml:"},
};

void GOXMPInitialize() {
    if (!xmp_init()) throw GOSimpleException(kGOXMPNotStarted);
    for (const auto& space : namespaces) {
        // The answer only says whether the prefix was free, so the error tells a failure.
        xmp_register_namespace(space.uri, space.prefix, nullptr);
        if (xmp_get_error() == 0) continue;
        xmp_terminate();
        throw GOSimpleException(kGOXMPNotStarted);
    }
}

void GOXMPTerminate() {
    xmp_terminate();
    if (xmp_get_error() != 0) throw GOSimpleException(kGOXMPNotStopped);
}
