#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "pdf/file/reading/GAObjectScanner.h"

class GAFileWindow;

// Finds out where an object of a damaged file ends and what a few keys of its dictionary say, without building it. What
// it can read is what GANativeObjectParser can.
class GARawObjectReader {
  public:
    enum Key { kLength, kLinearized, kPrev, kRoot, kType, kXRefStm, kKeyCount };
    struct Value {
        // EndOfInput when the dictionary lacks the key.
        GASyntaxToken kind = GASyntaxToken::EndOfInput;
        int64_t integer = 0;
        std::string name;
    };
    enum class State {
        Complete,
        NoEnd,  // "endstream" or "endobj" isn't where it should be: perhaps the object isn't what it seems
        Cut,    // the file ends before the object does
        Unreadable,
    };
    struct Object {
        State state = State::Unreadable;
        // A dictionary, or the one of a stream.
        bool hasDict = false;
        // Behind the last thing read.
        int64_t end = 0;
        std::array<Value, kKeyCount> values;

        bool HasType(const char* name) const {
            return hasDict && values[kType].kind == GASyntaxToken::Name && values[kType].name == name;
        }
        bool Has(Key key) const { return hasDict && values[key].kind != GASyntaxToken::EndOfInput; }
        bool HasInteger(Key key) const { return hasDict && values[key].kind == GASyntaxToken::Integer; }
    };

    explicit GARawObjectReader(GAFileWindow& window) : window_(window) {}

    // The text behind "n g obj" or "trailer".
    Object ReadObjectAt(int64_t position);

  private:
    State ReadBody(GAObjectScanner& scanner, int64_t start, Object& object) const;
    State ReadStreamEnd(int64_t& position, const Value& length) const;
    bool TakeAfterSpace(int64_t& position, const char* word) const;

    GAFileWindow& window_;
};
