#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

class GBin2TextStream;

// Reads the texts of a string-table file into the message tables. Such a file holds tables like this one:
//
//     StringTable deDE UTF8Encoding
//     // a comment, to the end of the line
//     String 40012, "Die Datei ist"
//                   " gesperrt"
//     #ifdef TQ_OS_LINUX
//     String Next, "Das Volume ist gesperrt"
//     #endif
//
// "Next," is the id before plus one. Anything else ends a table, and what follows is skipped up to the next header.
class GStringFileReader {
  public:
    explicit GStringFileReader(const GPathName& file);

    // Throws when the file can't be read; damage in it only ends a table.
    void Read();
    void ReadStream(GBin2TextStream& stream);
    // The language of the last table that was read.
    const GString& GetLanguage() const { return language_; }

  private:
    void ReadHeader(GBin2TextStream& stream);
    void ReadTable(GBin2TextStream& stream);
    void ReadEntry(GBin2TextStream& stream);
    bool HandleLine(const GString& word, GBin2TextStream& stream);
    bool HandleDirective(const GString& word, GBin2TextStream& stream);

    GPathName file_;
    GArray<GString> symbols_;
    GString language_;
    uint32_t id_ = 0;
};
