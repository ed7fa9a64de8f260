#include "foundation/text/GDictionaryText.h"

#include "foundation/GFoundation.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GBufferedInStreamDecorator.h"
#include "foundation/streams/GText2BinStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"

namespace {

GString Quote(const GString& text) {
    GString escaped(text);
    escaped.EscapeText();
    return GString("\"") + escaped + "\"";
}

bool StartsWithHash(const GString& word) {
    return word.FindChar('#') == 0;
}

}  // namespace

void GWriteDictionaryBlock(const GDictionary& dictionary, GText2BinStream& out) {
    GString lineEnd;
    GGetLineEndString(lineEnd);
    out.WriteText(GString("#BEGINDICT") + lineEnd);
    for (const auto& [key, value] : dictionary) out.WriteText(Quote(key) + " " + Quote(value) + lineEnd);
    out.WriteText(GString("#ENDDICT") + lineEnd);
}

bool GReadDictionaryBlock(GDictionary& dictionary, GBin2TextStream& in) {
    dictionary.RemoveAll();
    return GReadDictionaryPairs(in, [&](const GString& key, const GString& value) { dictionary.Put(key, value); });
}

bool GReadDictionaryPairs(GBin2TextStream& in, const std::function<void(const GString&, const GString&)>& take) {
    GString word;
    if (!in.ReadWord(word) || word != "#BEGINDICT") return false;
    in.SkipBlanks(true);
    GString key;
    GString value;
    GString rest;
    while (true) {
        in.SkipBlanks(false);
        if (!in.ReadQuoted(key)) break;
        in.SkipBlanks(false);
        if (!in.ReadQuoted(value)) return false;
        in.ReadLine(rest);
        take(key, value);
    }
    if (!in.ReadWord(word) || !StartsWithHash(word)) return false;
    in.ReadLine(rest);
    return true;
}

bool GDictListReader::ReadFile(const GPathName& path, GEncoding* encoding) {
    ClearBlocks();
    if (!GFileSystem::IsFile(path)) return true;
    GFileInStream stream(path);
    return ReadStream(stream, encoding);
}

bool GDictListReader::ReadStream(GInStream& stream, GEncoding* encoding) {
    ClearBlocks();
    GBufferedInStreamDecorator buffered(stream, 1024);
    GBin2TextStream text(buffered, encoding);
    GString word;
    if (!text.ReadWord(word) || word != header_) return false;
    GString name;
    while (true) {
        text.SkipBlanks(true);
        if (!text.ReadQuoted(name)) return !text.ReadWord(word) || word == trailer_;
        GDictionary block;
        if (!GReadDictionaryBlock(block, text)) return true;
        blocks_.Put(name.EncodeToBuffer(GASCIIEncoding::GetGlobal()), std::move(block));
    }
}
