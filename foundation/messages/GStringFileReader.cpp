#include "foundation/messages/GStringFileReader.h"

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GBufferedInStreamDecorator.h"
#include "platform/GPlatform.h"
#include "platform/files/GFileInStream.h"

namespace {

GString GetPlatformSymbol() {
    switch (GGetPlatformID()) {
        case kPlatformMac:
            return "TQ_OS_MACOSX";
        case kPlatformLinux:
            return "TQ_OS_LINUX";
        default:
            return "WIN";
    }
}

void SkipLine(GBin2TextStream& stream) {
    GString rest;
    stream.ReadLine(rest);
}

// Up to "*/", or false when the file ends first.
bool SkipComment(GBin2TextStream& stream) {
    GString character;
    bool isStar = false;
    while (stream.ReadChars(1, character)) {
        if (isStar && character == "/") return true;
        isStar = character == "*";
    }
    return false;
}

// Up to the directive that ends the block, or the end of the file. Only the first word of a line counts.
void SkipBlock(GBin2TextStream& stream) {
    GString word;
    for (int32_t depth = 1; depth > 0 && stream.ReadWord(word);) {
        if (word == "#ifdef" || word == "#ifndef") ++depth;
        if (word == "#endif") --depth;
        SkipLine(stream);
    }
}

}  // namespace

void GStringFileReaderBase::Read() {
    GBufferedInStreamDecorator buffered(std::make_unique<GFileInStream>(file_), 524288);
    GBin2TextStream stream(buffered);
    ReadStream(stream);
}

void GStringFileReaderBase::ReadStream(GBin2TextStream& stream) {
    BeginRead();
    DefinePlatformSymbols();
    GString word;
    while (stream.ReadWord(word)) {
        if (word != "StringTable") continue;
        ReadHeader(stream);
        BeginTable();
        ReadTable(stream);
    }
    EndRead();
}

void GStringFileReaderBase::DefinePlatformSymbols() {
    symbols_.AppendIfAbsent(GetPlatformSymbol());
}

// Older files name the languages in English.
void GStringFileReaderBase::NormalizeLanguage() {
    const char* const names[][2] = {
        {"English", "enUS"}, {"French", "frFR"}, {"German", "deDE"}, {"Spanish", "esES"}, {"\"Neutral\"", "Neutral"}};
    for (auto [name, id] : names) {
        if (language_ == name) language_ = id;
    }
}

void GStringFileReaderBase::ReadHeader(GBin2TextStream& stream) {
    stream.ReadWord(language_);
    NormalizeLanguage();
    GString word;
    stream.ReadWord(word);
    stream.SetEncoding(GGetEncodingByName(word.EncodeToBuffer(GASCIIEncoding::GetGlobal())));
    SkipLine(stream);
    id_ = 0;
}

void GStringFileReaderBase::ReadTable(GBin2TextStream& stream) {
    GString word;
    while (stream.ReadWord(word)) {
        if (word == "String") {
            ReadEntry(stream);
        } else if (!HandleLine(word, stream)) {
            return;
        }
    }
}

void GStringFileReaderBase::ReadEntry(GBin2TextStream& stream) {
    GString word;
    stream.ReadWord(word);
    id_ = word == "Next," ? id_ + 1 : static_cast<uint32_t>(word.ToLong());
    GString text;
    GString part;
    stream.SkipBlanks(false);
    while (stream.ReadQuoted(part)) {
        text += part;
        SkipLine(stream);
        stream.SkipBlanks(false);
    }
    AddString(id_, text);
}

bool GStringFileReaderBase::HandleLine(const GString& word, GBin2TextStream& stream) {
    GString start = word.Substring(0, 2);
    if (start == "//") {
        SkipLine(stream);
        return true;
    }
    if (start == "/*") return SkipComment(stream);
    return word.FindChar('#') == 0 && (HandleDirective(word, stream) || HandleUnknownDirective(word, stream));
}

bool GStringFileReaderBase::HandleDirective(const GString& word, GBin2TextStream& stream) {
    bool isIfdef = word == "#ifdef";
    if (isIfdef || word == "#ifndef") {
        GString symbol;
        stream.ReadWord(symbol);
        SkipLine(stream);
        if (symbols_.Contains(symbol) != isIfdef) SkipBlock(stream);
        return true;
    }
    if (word != "#endif") return false;
    SkipLine(stream);
    return true;
}

void GStringFileReader::AddString(uint32_t id, const GString& text) {
    GSetString(language_, id, text);
}
