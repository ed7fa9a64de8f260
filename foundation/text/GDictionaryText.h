#pragma once

#include <functional>

#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

class GBin2TextStream;
class GInStream;
class GPathName;
class GText2BinStream;

// Small settings and cache files are blocks of quoted pairs:
//
//     #BEGINDICT
//     "key" "value"
//     #ENDDICT
//
// Lines end with CR; CR LF and LF are read too, but a line end inside a value always comes back as CR.
using GDictionary = GHashMap<GString, GString>;

void GWriteDictionaryBlock(const GDictionary& dictionary, GText2BinStream& out);
// False on a damaged block; what was read before the damage stays in the dictionary. Any word that begins with "#" ends
// a block.
bool GReadDictionaryBlock(GDictionary& dictionary, GBin2TextStream& in);
// The same, pair by pair in the order of the text.
bool GReadDictionaryPairs(GBin2TextStream& in,
                          const std::function<void(const GString& key, const GString& value)>& take);

// Reads a list of blocks, each with its quoted name before it, between two keywords. The list ends at the first damaged
// block.
class GDictListReader {
  public:
    using Blocks = GHashMap<GBuffer, GDictionary>;

    // The blocks are filled by name, in ASCII; they are the caller's and must outlive the reader.
    GDictListReader(Blocks& blocks, const GString& header, const GString& trailer)
        : blocks_(blocks), header_(header), trailer_(trailer) {}

    // A missing file is an empty list. False when the text doesn't begin with the header or ends with a wrong word.
    bool ReadFile(const GPathName& path, GEncoding* encoding = nullptr);
    bool ReadStream(GInStream& stream, GEncoding* encoding = nullptr);

    // Null when there is no block of that name.
    const GDictionary* FindBlock(const GBuffer& name) const { return blocks_.Find(name); }
    void RemoveBlock(const GBuffer& name) { blocks_.Remove(name); }
    void ClearBlocks() { blocks_.RemoveAll(); }

  private:
    Blocks& blocks_;
    GString header_;
    GString trailer_;
};

// The reader whose blocks go by the bytes of their names, which is the only kind there is.
using GDictBufferReader = GDictListReader;
