#pragma once

#include <initializer_list>
#include <optional>

#include "foundation/memory/GRefCount.h"
#include "pdf/file/reading/GAObjectScanner.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GAObjectID.h"

class GInStream;

// 1000110, with one of its contexts and that one's arguments.
GASimpleException GAMakeParserError(int32_t context, std::initializer_list<int64_t> arguments);

// Reads one object from the start of a stream and builds it as a value that belongs to no document yet.
//
// What follows the object isn't looked at, except where it may turn a number into a reference or an object header, or a
// dictionary into a stream. The data of a stream isn't read: the value keeps a window of the input that
// begins with the data and reaches to the input's end.
class GANativeObjectParser {
  public:
    // The input must have its start as its first byte: windows of it are cut from clones.
    // fromFile tells the text of the PDF file from that of the temporary store.
    explicit GANativeObjectParser(GInStream& input, bool fromFile = true)
        : input_(input), fromFile_(fromFile), scanner_(input) {}

    // Throws GASimpleException 1000110 for anything that is no object, and for arrays and dictionaries nested too deep.
    GSharedObject<GAObjectNativeImp> Parse();
    // The same for a value without header or stream data, as object streams hold them.
    GSharedObject<GAObjectNativeImp> ParseDirect();
    // Whether nothing but white space and comments follows the value.
    bool IsAtEnd() { return !pending_ && scanner_.Next() == GASyntaxToken::EndOfInput; }
    // The "n g obj" before the object, the empty identifier without one. The object carries it too, but for the null
    // object and references, which name another object.
    const GAObjectID& GetHeader() const { return header_; }
    // After a failure: whether there was nothing at all between the header and "endobj".
    bool WasEmpty() const { return wasEmpty_; }

  private:
    using Value = GSharedObject<GAObjectNativeImp>;
    struct Level;

    GASyntaxToken Next();
    Value ParseValue();
    // Null when the number began an object header.
    Value ParseInteger(bool mayBeHeader);
    Value ParseSimple(GASyntaxToken token);
    Value ParseStream(const Value& dict);

    GInStream& input_;
    const bool fromFile_;
    GAObjectScanner scanner_;
    GAObjectID header_;
    bool wasEmpty_ = false;
    // Read to see what the number before it is, and not taken yet.
    std::optional<GASyntaxToken> pending_;
};
