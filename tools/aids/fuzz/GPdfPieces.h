#pragma once

#include <string>
#include <string_view>
#include <vector>

// The bytes of a PDF cut at its keywords, so that one piece can change and the whole still be read: the reader trusts
// Length and the cross-reference, and nearly every blind change would end at them. Any bytes can be cut; nothing here
// shares code with the reader that is being tried.
struct GPdfPieces {
    struct Object {
        std::string before;  // the header of the file, comments, earlier tables
        unsigned number;
        std::string text;  // from behind "obj" up to "stream" or "endobj"
        bool isStream;
        std::string data;
    };
    std::vector<Object> objects;
    std::string trailer;  // the last dictionary behind "trailer", or the one of a cross-reference stream

    explicit GPdfPieces(std::string_view bytes);
    // A file with true lengths and a new cross-reference: a stream where there are object streams, else a table.
    std::string Join() const;
};
