#include "pdf/objects/GAException.h"

#include <cstddef>

#include "foundation/messages/GStringTables.h"

namespace {

// The placeholders are a number, a generation and a file offset.
constexpr GDefaultString kMessages[] = {
    {1000000, "Wrong Object Type"},
    {1000001, "General Exception"},
    {1000002, "Low Level Acrobat Exception"},
    {1000101, "Direct object has no ID"},
    {1000102, "Could not determine the document containing the object"},
    {1000103, "Direct object already has a parent container"},
    {1000104, "Cannot create object in read-only document"},
    {1000105, "Cannot delete object in read-only document"},
    {1000106, "Cannot get byte offset for a direct object"},
    {1000107, "Cannot get byte offset for a new object"},
    {1000108, "Corrupt PDF: Cannot find 'xref' during building Xref table"},
    {1000109, "Corrupt PDF: Nr of refs is 0 or NaN during building Xref table"},
    {1000110, "Corrupt PDF: Parser error"},
    {1000111, "Cannot do an incremental save to a file that has been opened read-only!"},
    {1000112, "Cannot save to a file that is read-only or in use!"},
    {1000113, "Cannot find trailer dictionary"},
    {1000114, "Corrupt cross-reference table"},
    {1000115, "Corrupt PDF: Cannot find version number in PDF header"},
    {1000116, "Unable to open the external file with stream data"},
    {1000117, "File specifications with URLs not supported"},
    {1000118, "Embedded files not supported"},
    {1000119, "Unknown Encryption security handler"},
    {1000120, "Cannot find valid PDF header near start of file"},
    {1000121, "Unknown Encryption version"},
    {1000122, "Unknown Encryption revision"},
    {1000123, "Unknown Encryption password"},
    {1000124, "Encryption trailer error"},
    {1000125, "Encryption parameter changes not supported"},
    {1000126, "Not enough rights to change the password"},
    {1000127, "Cannot open document"},
    {1000300, "Corrupt PDF: Invalid object (%1, %2) was found at file offset %3"},
    {1000301, "Corrupt PDF: Invalid trailer was found at offset %1"},
};

// In the order of GAFilterKind, and one for a filter of no known kind.
constexpr GDefaultString kFilterNames[] = {
    {1000501, "ASCII Hex"}, {1000502, "ASCII 85"},  {1000503, "CCITT Fax"}, {1000504, "JPEG"},     {1000505, "ZIP"},
    {1000506, "LZW"},       {1000507, "RunLength"}, {1000508, "JBIG2"},     {1000509, "JPEG2000"}, {1000510, "Unknown"},
};

// What the parser finds wrong with an object.
constexpr GDefaultString kParserMessages[] = {
    {1001000, "Unexpected end of input"},
    {1001001, "Non EOL whitespace before object number"},
    {1001002, "Did not find object number"},
    {1001003, "Unexpected token after object number"},
    {1001004, "Non space between object number and generation number"},
    {1001005, "Extra whitespace between object number and generation number"},
    {1001006, "Did not find generation number"},
    {1001007, "Unexpected token after generation number"},
    {1001008, "Non space between generation number and 'obj' keyword"},
    {1001009, "Extra whitespace between generation number and 'obj' keyword"},
    {1001010, "Did not find 'obj' keyword"},
    {1001011, "Non EOL after 'obj' keyword"},
    {1001012, "Syntax error in indirect reference"},
    {1001013, "Odd number of characters in hexadecimal string"},
    {1001014, "Illegal character in hexadecimal string"},
    {1001015, "Carriage return without line feed after 'stream' keyword"},
    {1001016, "No EOL after 'stream' keyword"},
    {1001017, "No EOL between stream data end and 'endstream' keyword"},
    {1001018, "Illegal character in EOL marker"},
    {1001019, "No 'endstream' keyword after stream data"},
    {1001020, "Unexpected characters before 'endobj' keyword"},
    {1001021, "No EOL before 'endobj' keyword"},
    {1001022, "No 'endobj' keyword found"},
    {1001023, "No EOL after 'endobj' keyword"},
    {1001024, "Did not find 'stream' keyword"},
    {1001025, "The value of Length does not match the number of bytes"},
    {1001026, "Negative integer value is smaller than -2^31"},
    {1001027, "Integer value is larger than 2^31-1"},
    {1001028, "Array contains more than 8191 elements"},
    {1001029, "Name with more than 127 bytes"},
    {1001030, "Dictionary contains more than 4095 elements"},
    {1001031, "String with more than 65535 bytes"},
};

template <size_t count>
void Register(const GDefaultString (&table)[count]) {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", table, count);
}

}  // namespace

void GARegisterObjectLayerMessages() {
    Register(kMessages);
}

void GAExceptionHandler::RegisterMessages() {
    GARegisterObjectLayerMessages();
    Register(kFilterNames);
    Register(kParserMessages);
}

void GAExceptionHandler::HandleException() {
    try {
        throw;
    } catch (GAExLowLevel& exception) {
        OnLowLevelException(exception);
    } catch (GAExWrongObjectType& exception) {
        OnWrongObjectType(exception);
    } catch (GASimpleException& exception) {
        OnSimpleException(exception);
    } catch (GAException& exception) {
        OnException(exception);
    }
}
