#pragma once

#include <stdlib.h>
#include <unistd.h>

#include <cctype>
#include <map>
#include <ostream>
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

inline void PrintTo(GTestXRef form, std::ostream* out) {
    *out << (form == GTestXRef::Table ? "Table" : "Stream");
}

class GTestPdfWriter {
  public:
    GTestPdfWriter(std::string_view text, GTestXRef form) : text_(text), form_(form) {
        SkipSpace();
        if (text_.substr(at_, 5) == "%PDF-") {
            size_t end = text_.find('\n', at_);
            out_.append(text_.substr(at_, end + 1 - at_));
            at_ = end + 1;
        } else {
            out_ = "%PDF-1.7\n";
        }
        for (SkipSpace(); at_ < text_.size(); SkipSpace()) {
            if (text_.substr(at_, 7) == "trailer") {
                WriteRevision(ReadTrailer());
            } else {
                ReadObject();
            }
        }
        if (!objects_.empty()) throw std::invalid_argument("test PDF: objects without a trailer behind them");
    }
    std::string Take() { return std::move(out_); }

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
        while (at_ < text_.size() && isspace(static_cast<unsigned char>(text_[at_]))) ++at_;
    }

    int ReadNumber() {
        SkipSpace();
        size_t start = at_;
        while (at_ < text_.size() && isdigit(static_cast<unsigned char>(text_[at_]))) ++at_;
        if (start == at_) throw std::invalid_argument("test PDF: no number at: " + std::string(text_.substr(at_, 40)));
        return std::stoi(std::string(text_.substr(start, at_ - start)));
    }

    size_t FindAfter(std::string_view what, size_t from) const {
        size_t found = text_.find(what, from);
        if (found == text_.npos) throw std::invalid_argument("test PDF: no " + std::string(what));
        return found;
    }

    void ReadObject() {
        int number = ReadNumber();
        int generation = ReadNumber();
        at_ = FindAfter("obj", at_) + 3;
        size_t end = FindAfter("endobj", at_);
        size_t data = text_.substr(at_, end - at_).find("stream\n");
        bool isStream = data != text_.npos;
        std::string body;
        if (isStream) {
            data += at_ + 7;
            size_t dataEnd = FindAfter("endstream", data);
            end = FindAfter("endobj", dataEnd);
            size_t length = dataEnd == data ? 0 : dataEnd - data - 1;
            body = text_.substr(at_, data - at_);
            if (size_t mark = body.find("/Length @"); mark != body.npos) {
                body.replace(mark + 8, 1, std::to_string(length));
            }
            body.append(text_.substr(data, end - data));
        } else {
            body = text_.substr(at_, end - at_);
        }
        objects_[number] = {generation, body, isStream};
        at_ = end + 6;
    }

    // What stands between the brackets of the trailer dictionary.
    std::string ReadTrailer() {
        size_t begin = FindAfter("<<", at_) + 2;
        size_t at = begin;
        for (int depth = 1; depth > 0; at += 2) {
            size_t open = text_.find("<<", at);
            size_t close = FindAfter(">>", at);
            depth += open < close ? 1 : -1;
            at = open < close ? open : close;
        }
        at_ = at;
        return std::string(text_.substr(begin, at - 2 - begin));
    }

    void WriteRevision(std::string trailer) {
        std::map<int, Entry> entries;
        if (previous_ == 0) entries[0] = {0, 0, 65535};
        if (form_ == GTestXRef::Stream) PackObjects(entries);
        for (auto& [number, object] : objects_) {
            entries[number] = {1, out_.size(), object.generation};
            out_ +=
                std::to_string(number) + " " + std::to_string(object.generation) + " obj" + object.body + "endobj\n";
        }
        objects_.clear();
        if (previous_ != 0) trailer += " /Prev " + std::to_string(previous_);
        previous_ = out_.size();
        if (form_ == GTestXRef::Stream) {
            WriteXRefStream(entries, trailer);
        } else {
            WriteXRefTable(entries, trailer);
        }
        out_ += "startxref\n" + std::to_string(previous_) + "\n%%EOF\n";
    }

    int TakeNewNumber() {
        if (!objects_.empty()) size_ = std::max(size_, objects_.rbegin()->first + 1);
        return size_++;
    }

    void PackObjects(std::map<int, Entry>& entries) {
        std::string header;
        std::string bodies;
        std::vector<int> packed;
        for (auto& [number, object] : objects_) {
            if (object.isStream || object.generation != 0) continue;
            header += std::to_string(number) + " " + std::to_string(bodies.size()) + " ";
            bodies += object.body + " ";
            packed.push_back(number);
        }
        if (packed.empty()) return;
        int container = TakeNewNumber();
        for (size_t i = 0; i < packed.size(); ++i) {
            entries[packed[i]] = {2, static_cast<size_t>(container), static_cast<int>(i)};
            objects_.erase(packed[i]);
        }
        std::string data = header + bodies;
        objects_[container] = {0,
                               " << /Type /ObjStm /N " + std::to_string(packed.size()) + " /First " +
                                   std::to_string(header.size()) + " /Length " + std::to_string(data.size()) +
                                   " >> stream\n" + data + "\nendstream ",
                               true};
    }

    void WriteXRefTable(const std::map<int, Entry>& entries, const std::string& trailer) {
        out_ += "xref\n";
        for (auto& [number, entry] : entries) {
            char line[32];
            snprintf(line, sizeof line, "%010zu %05d %c \n", entry.place, entry.third, entry.type == 0 ? 'f' : 'n');
            out_ += std::to_string(number) + " 1\n" + line;
            size_ = std::max(size_, number + 1);
        }
        out_ += "trailer\n<< /Size " + std::to_string(size_) + trailer + " >>\n";
    }

    void WriteXRefStream(std::map<int, Entry>& entries, const std::string& trailer) {
        for (auto& [number, entry] : entries) size_ = std::max(size_, number + 1);
        int self = size_++;
        entries[self] = {1, out_.size(), 0};
        std::string index;
        std::string data;
        for (auto& [number, entry] : entries) {
            index += std::to_string(number) + " 1 ";
            data += static_cast<char>(entry.type);
            for (int shift = 24; shift >= 0; shift -= 8) data += static_cast<char>(entry.place >> shift);
            data += static_cast<char>(entry.third >> 8);
            data += static_cast<char>(entry.third);
        }
        out_ += std::to_string(self) + " 0 obj << /Type /XRef /W [1 4 2] /Index [" + index + "] /Size " +
                std::to_string(size_) + " /Length " + std::to_string(data.size()) + trailer + " >> stream\n" + data +
                "\nendstream endobj\n";
    }

    std::string_view text_;
    const GTestXRef form_;
    size_t at_ = 0;
    std::string out_;
    std::map<int, Object> objects_;
    size_t previous_ = 0;
    int size_ = 1;
};

inline std::string GMakeTestPdf(std::string_view text, GTestXRef form = GTestXRef::Table) {
    return GTestPdfWriter(text, form).Take();
}

// Bytes as a file that is gone at the end of the scope.
class GTestFile {
  public:
    explicit GTestFile(std::string_view bytes) {
        int file = mkstemp(path_);
        if (file < 0 || write(file, bytes.data(), bytes.size()) != static_cast<ssize_t>(bytes.size())) {
            throw std::runtime_error("test file not written");
        }
        close(file);
    }
    ~GTestFile() { unlink(path_); }
    GTestFile(const GTestFile&) = delete;
    GTestFile& operator=(const GTestFile&) = delete;

    const char* GetSystemPath() const { return path_; }
    GPathName GetPath() const { return GPathName(path_); }

  private:
    char path_[24] = "/tmp/GTestFile_XXXXXX";
};
