#pragma once

#include <stdlib.h>
#include <unistd.h>

#include <cctype>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/GPathName.h"

// Turns PDF text that a person can read into a file for tests. Offsets, stream lengths and /Size are filled in:
//
//     std::string bytes = GMakeTestPdf(R"(
//     1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
//     2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
//     3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R >> endobj
//     4 0 obj << /Length @ >> stream
//     0 0 50 50 re f
//     endstream endobj
//     trailer << /Root 1 0 R >>
//     )");
//
// "@" after /Length stands for the length of the data between the line end after "stream" and the one before
// "endstream". Objects behind a trailer begin a new revision, which needs a trailer of its own; it gets a /Prev. Text
// that begins with "%PDF-" keeps its header.
//
// The same text gives a modern file with GTestXRef::Stream: objects that aren't streams go into an object stream, and a
// cross-reference stream takes the place of the table. Neither is compressed, so that tests can search the bytes.
enum class GTestXRef { Table, Stream };

class GTestPdfWriter {
  public:
    GTestPdfWriter(std::string_view text, GTestXRef form) : _text(text), _form(form) {
        SkipSpace();
        if (_text.substr(_at, 5) == "%PDF-") {
            size_t end = _text.find('\n', _at);
            _out.append(_text.substr(_at, end + 1 - _at));
            _at = end + 1;
        } else {
            _out = "%PDF-1.7\n";
        }
        for (SkipSpace(); _at < _text.size(); SkipSpace()) {
            if (_text.substr(_at, 7) == "trailer") {
                WriteRevision(ReadTrailer());
            } else {
                ReadObject();
            }
        }
        if (!_objects.empty()) throw std::invalid_argument("test PDF: objects without a trailer behind them");
    }
    std::string Take() { return std::move(_out); }

  private:
    struct Object {
        int generation;
        std::string body;
        bool isStream;
    };
    struct Entry {
        int type;
        size_t place;
        int third;
    };

    void SkipSpace() {
        while (_at < _text.size() && isspace(static_cast<unsigned char>(_text[_at]))) ++_at;
    }

    int ReadNumber() {
        SkipSpace();
        size_t start = _at;
        while (_at < _text.size() && isdigit(static_cast<unsigned char>(_text[_at]))) ++_at;
        if (start == _at) throw std::invalid_argument("test PDF: no number at: " + std::string(_text.substr(_at, 40)));
        return std::stoi(std::string(_text.substr(start, _at - start)));
    }

    size_t FindAfter(std::string_view what, size_t from) const {
        size_t found = _text.find(what, from);
        if (found == _text.npos) throw std::invalid_argument("test PDF: no " + std::string(what));
        return found;
    }

    void ReadObject() {
        int number = ReadNumber();
        int generation = ReadNumber();
        _at = FindAfter("obj", _at) + 3;
        size_t end = FindAfter("endobj", _at);
        size_t data = _text.substr(_at, end - _at).find("stream\n");
        bool isStream = data != _text.npos;
        std::string body;
        if (isStream) {
            data += _at + 7;
            size_t dataEnd = FindAfter("endstream", data);
            end = FindAfter("endobj", dataEnd);
            size_t length = dataEnd == data ? 0 : dataEnd - data - 1;
            body = _text.substr(_at, data - _at);
            if (size_t mark = body.find("/Length @"); mark != body.npos) {
                body.replace(mark + 8, 1, std::to_string(length));
            }
            body.append(_text.substr(data, end - data));
        } else {
            body = _text.substr(_at, end - _at);
        }
        _objects[number] = {generation, body, isStream};
        _at = end + 6;
    }

    // What stands between the brackets of the trailer dictionary.
    std::string ReadTrailer() {
        size_t begin = FindAfter("<<", _at) + 2;
        size_t at = begin;
        for (int depth = 1; depth > 0; at += 2) {
            size_t open = _text.find("<<", at);
            size_t close = FindAfter(">>", at);
            depth += open < close ? 1 : -1;
            at = open < close ? open : close;
        }
        _at = at;
        return std::string(_text.substr(begin, at - 2 - begin));
    }

    void WriteRevision(std::string trailer) {
        std::map<int, Entry> entries;
        if (_previous == 0) entries[0] = {0, 0, 65535};
        if (_form == GTestXRef::Stream) PackObjects(entries);
        for (auto& [number, object] : _objects) {
            entries[number] = {1, _out.size(), object.generation};
            _out +=
                std::to_string(number) + " " + std::to_string(object.generation) + " obj" + object.body + "endobj\n";
        }
        _objects.clear();
        if (_previous != 0) trailer += " /Prev " + std::to_string(_previous);
        _previous = _out.size();
        if (_form == GTestXRef::Stream) {
            WriteXRefStream(entries, trailer);
        } else {
            WriteXRefTable(entries, trailer);
        }
        _out += "startxref\n" + std::to_string(_previous) + "\n%%EOF\n";
    }

    int TakeNewNumber() {
        if (!_objects.empty()) _size = std::max(_size, _objects.rbegin()->first + 1);
        return _size++;
    }

    void PackObjects(std::map<int, Entry>& entries) {
        std::string header;
        std::string bodies;
        std::vector<int> packed;
        for (auto& [number, object] : _objects) {
            if (object.isStream || object.generation != 0) continue;
            header += std::to_string(number) + " " + std::to_string(bodies.size()) + " ";
            bodies += object.body + " ";
            packed.push_back(number);
        }
        if (packed.empty()) return;
        int container = TakeNewNumber();
        for (size_t i = 0; i < packed.size(); ++i) {
            entries[packed[i]] = {2, static_cast<size_t>(container), static_cast<int>(i)};
            _objects.erase(packed[i]);
        }
        std::string data = header + bodies;
        _objects[container] = {0,
                               " << /Type /ObjStm /N " + std::to_string(packed.size()) + " /First " +
                                   std::to_string(header.size()) + " /Length " + std::to_string(data.size()) +
                                   " >> stream\n" + data + "\nendstream ",
                               true};
    }

    void WriteXRefTable(const std::map<int, Entry>& entries, const std::string& trailer) {
        _out += "xref\n";
        for (auto& [number, entry] : entries) {
            char line[32];
            snprintf(line, sizeof line, "%010zu %05d %c \n", entry.place, entry.third, entry.type == 0 ? 'f' : 'n');
            _out += std::to_string(number) + " 1\n" + line;
            _size = std::max(_size, number + 1);
        }
        _out += "trailer\n<< /Size " + std::to_string(_size) + trailer + " >>\n";
    }

    void WriteXRefStream(std::map<int, Entry>& entries, const std::string& trailer) {
        for (auto& [number, entry] : entries) _size = std::max(_size, number + 1);
        int self = _size++;
        entries[self] = {1, _out.size(), 0};
        std::string index;
        std::string data;
        for (auto& [number, entry] : entries) {
            index += std::to_string(number) + " 1 ";
            data += static_cast<char>(entry.type);
            for (int shift = 24; shift >= 0; shift -= 8) data += static_cast<char>(entry.place >> shift);
            data += static_cast<char>(entry.third >> 8);
            data += static_cast<char>(entry.third);
        }
        _out += std::to_string(self) + " 0 obj << /Type /XRef /W [1 4 2] /Index [" + index + "] /Size " +
                std::to_string(_size) + " /Length " + std::to_string(data.size()) + trailer + " >> stream\n" + data +
                "\nendstream endobj\n";
    }

    std::string_view _text;
    const GTestXRef _form;
    size_t _at = 0;
    std::string _out;
    std::map<int, Object> _objects;
    size_t _previous = 0;
    int _size = 1;
};

inline std::string GMakeTestPdf(std::string_view text, GTestXRef form = GTestXRef::Table) {
    return GTestPdfWriter(text, form).Take();
}

// Bytes as a file that is gone at the end of the scope.
class GTestFile {
  public:
    explicit GTestFile(std::string_view bytes) {
        int file = mkstemp(_path);
        if (file < 0 || write(file, bytes.data(), bytes.size()) != static_cast<ssize_t>(bytes.size())) {
            throw std::runtime_error("test file not written");
        }
        close(file);
    }
    ~GTestFile() { unlink(_path); }
    GTestFile(const GTestFile&) = delete;
    GTestFile& operator=(const GTestFile&) = delete;

    const char* GetSystemPath() const { return _path; }
    GPathName GetPath() const { return GPathName(_path); }

  private:
    char _path[24] = "/tmp/GTestFile_XXXXXX";
};
