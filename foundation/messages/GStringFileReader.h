#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

class GBin2TextStream;

// Reads the texts of a string-table file. Such a file holds tables like this one:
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
class GStringFileReaderBase {
  public:
    explicit GStringFileReaderBase(const GPathName& file) : file_(file) {}
    virtual ~GStringFileReaderBase() = default;

    // Throws when the file can't be read; damage in it only ends a table.
    void Read();
    void ReadStream(GBin2TextStream& stream);
    // The language of the last table that was read.
    const GString& GetLanguage() const { return language_; }

  protected:
    virtual void BeginRead() {}
    virtual void BeginTable() {}
    virtual void AddString(uint32_t id, const GString& text) = 0;
    virtual void EndRead() {}

    virtual void DefinePlatformSymbols();
    virtual void NormalizeLanguage();
    // For a line that begins with another word than "String". False ends the table.
    virtual bool HandleLine(const GString& word, GBin2TextStream& stream);
    virtual bool HandleDirective(const GString& word, GBin2TextStream& stream);
    virtual bool HandleUnknownDirective(const GString&, GBin2TextStream&) { return false; }

    GArray<GString> symbols_;
    GString language_;

  private:
    void ReadHeader(GBin2TextStream& stream);
    void ReadTable(GBin2TextStream& stream);
    void ReadEntry(GBin2TextStream& stream);

    GPathName file_;
    uint32_t id_ = 0;
};

// Puts the texts into the message tables, where a later one replaces an earlier one.
class GStringFileReader : public GStringFileReaderBase {
  public:
    using GStringFileReaderBase::GStringFileReaderBase;

  protected:
    void AddString(uint32_t id, const GString& text) override;
};
