#include "visitors/GOVModule.h"

#include <cstdint>
#include <iterator>

#include "colour/management/GCColorManipulation.h"
#include "foundation/messages/GStringTables.h"
#include "model/document/GOModel.h"

// The letters by which boxes of a page are named.
static const GDefaultString boxLetters[] = {
    {45319, "M"}, {45320, "C"}, {45321, "T"}, {45322, "B"}, {45323, "A"},
};

bool GOVInitialize() {
    if (!GOInitialize()) return false;
    if (!GCInitColorManagement()) {
        GOTerminate();
        return false;
    }
    GRegisterDefaultStrings("Neutral", "WinAnsiEncoding", boxLetters, std::size(boxLetters));
    return true;
}

void GOVTerminate() {
    GCTermColorManagement();
    GOTerminate();
}
