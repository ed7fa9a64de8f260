#include "EncryptionLayer/GCrypt.h"

#include <iterator>

#include "foundation/GFoundation.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GStringTables.h"

namespace {

constexpr GDefaultString kTexts[] = {
    {10000, "An error occured while encrypting/decrypting"},
    {-1, "Unsupported PKCS#7 object"},
    {-1, "Unsupported private key"},
    {-1, "Unsupported algorithm"},
    {-1, "Decoding error"},
    {-1, "Data contains unknown ASN.1 Object ID"},
    {-1, "Invalid argument"},
    {-1, "Encoding error"},
    {10050, "%1 : %2"},
    {-1, "could not open %1"},
    {-1, "%1 did not contain a valid pkcs12 structure"},
    {-1, "error while parsing %1"},
    {-1, "error while parsing private key from %1"},
    {-1, "%1 did not contain a private key"},
    {-1, "error while parsing public key certificate from %1"},
    {-1, "%1 did not contain a public key certificate"},
};

int32_t starts = 0;

}  // namespace

// OpenSSL sets itself up when it is first used.
bool GCryptInitialize() {
    if (starts > 0) {
        starts++;
        return true;
    }
    if (!GFoundationInit()) return false;
    starts = 1;
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kTexts, static_cast<int32_t>(std::size(kTexts)));
    return true;
}

void GCryptTerminate() {
    if (starts > 0 && --starts == 0) GFoundationTerminate();
}

GLocalizedString GCryptException::GetFullMessage() const {
    GLocalizedString message = GException::GetFullMessage();
    if (detail_.IsEmpty()) return message;
    message.Append(GString(" ("));
    message.Append(GString(detail_, GASCIIEncoding::GetGlobal(), true));
    message.Append(GString(")"));
    return message;
}
