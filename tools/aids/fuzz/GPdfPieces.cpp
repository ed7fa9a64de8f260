#include "tools/aids/fuzz/GPdfPieces.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

namespace {

constexpr size_t kNone = std::string_view::npos;
constexpr std::string_view kDigits = "0123456789";

struct Entry {
    char type;  // 1: at a place in the file; 2: in an object stream
    size_t place;
    size_t index;
};
using Entries = std::map<unsigned, Entry>;

// Where the value behind the key stands, if it is a number or a reference.
std::pair<size_t, size_t> FindNumber(std::string_view text, std::string_view key) {
    const size_t start = text.find(key);
    if (start == kNone) return {kNone, 0};
    const size_t value = start + key.size();
    return {value, std::min(text.find_first_not_of("0123456789 R", value), text.size()) - value};
}

std::string WithLength(std::string text, size_t length) {
    const auto [start, size] = FindNumber(text, "/Length ");
    if (start != kNone) text.replace(start, size, std::to_string(length) + " ");
    return text;
}

void EraseNumber(std::string& text, std::string_view key) {
    const auto [start, size] = FindNumber(text, key);
    if (start != kNone) text.erase(start - key.size(), key.size() + size);
}

// The list at the head of an object stream that isn't compressed.
void AddMembers(const GPdfPieces::Object& container, Entries& entries) {
    const auto [start, size] = FindNumber(container.text, "/N ");
    if (start == kNone) return;
    const size_t count = std::strtoul(container.text.c_str() + start, nullptr, 10);
    const char* next = container.data.c_str();
    for (size_t index = 0; index < count; ++index) {
        char* end = nullptr;
        const auto number = static_cast<unsigned>(std::strtoul(next, &end, 10));
        std::strtoul(end, &end, 10);
        if (end == next) return;
        entries[number] = {2, container.number, index};
        next = end;
    }
}

std::string MakeTable(const Entries& entries, const std::string& trailer) {
    std::string table = "xref\n0 1\n0000000000 65535 f \n";
    unsigned following = 1;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry, ++following) {
        if (entry == entries.begin() || entry->first != following) {
            following = entry->first;
            unsigned count = 1;
            while (entries.contains(following + count)) ++count;
            table += std::to_string(following) + " " + std::to_string(count) + "\n";
        }
        char line[48];
        std::snprintf(line, sizeof line, "%010zu 00000 n \n", entry->second.place);
        table += line;
    }
    return table + "trailer\n<</Size " + std::to_string(following) + trailer + "\n";
}

std::string MakeStream(const Entries& entries, const std::string& trailer) {
    std::string index, data;
    for (const auto& [number, entry] : entries) {
        index += std::to_string(number) + " 1 ";
        data += entry.type;
        for (const size_t field : {entry.place >> 16, entry.place >> 8, entry.place, entry.index}) {
            data += static_cast<char>(field);
        }
    }
    const unsigned self = entries.rbegin()->first + 1;
    return std::to_string(self) + " 0 obj\n<</Type/XRef/W[1 3 1]/Index[" + index + "]/Length " +
           std::to_string(data.size()) + "/Size " + std::to_string(self + 1) + trailer + "\nstream\n" + data +
           "\nendstream\nendobj\n";
}

// What a cross-reference stream says about the document: all from the first of these keys on.
std::string GetTrailerOfStream(const std::string& text) {
    const size_t start = std::min({text.find("/Root"), text.find("/Encrypt"), text.find("/ID")});
    return start == kNone ? "" : text.substr(start);
}

}  // namespace

GPdfPieces::GPdfPieces(std::string_view bytes) {
    for (size_t keyword; (keyword = bytes.find(" 0 obj")) != kNone;) {
        const size_t start = bytes.substr(0, keyword).find_last_not_of(kDigits) + 1;
        Object object{std::string(bytes.substr(0, start)), 0, "", false, ""};
        object.number = static_cast<unsigned>(std::strtoul(&bytes[start], nullptr, 10));
        bytes.remove_prefix(keyword + 6);
        size_t end = std::min(bytes.find("endobj"), bytes.size());
        const size_t stream = bytes.substr(0, end).find("stream");
        object.text = bytes.substr(0, std::min(stream, end));
        if (stream != kNone) {
            object.isStream = true;
            bytes.remove_prefix(stream + 6);
            if (bytes.starts_with('\r')) bytes.remove_prefix(1);
            if (bytes.starts_with('\n')) bytes.remove_prefix(1);
            object.data = bytes.substr(0, bytes.find("endstream"));
            end = std::min(bytes.find("endobj", object.data.size()), bytes.size());
            if (object.data.ends_with('\n')) object.data.pop_back();
        }
        bytes.remove_prefix(std::min(end + 7, bytes.size()));
        if (object.isStream && object.text.find("/XRef") != kNone) {
            trailer = GetTrailerOfStream(object.text);
        } else {
            objects.push_back(std::move(object));
        }
    }
    if (const size_t start = bytes.find("<<", bytes.rfind("trailer")); start != kNone) {
        trailer = bytes.substr(start + 2, bytes.find("startxref", start) - start - 2);
    }
    trailer.erase(trailer.find_last_not_of(" \r\n") + 1);
    EraseNumber(trailer, "/Size ");
    EraseNumber(trailer, "/Prev ");
}

std::string GPdfPieces::Join() const {
    std::string bytes;
    Entries entries;
    for (const Object& object : objects) {
        bytes += object.before;
        entries[object.number] = {1, bytes.size(), 0};
        bytes += std::to_string(object.number) + " 0 obj";
        if (object.isStream) {
            bytes += WithLength(object.text, object.data.size()) + "stream\n" + object.data + "\nendstream\n";
            if (object.text.find("/ObjStm") != kNone) AddMembers(object, entries);
        } else {
            bytes += object.text;
        }
        bytes += "endobj\n";
    }
    const bool isPacked = std::ranges::any_of(entries, [](const auto& entry) { return entry.second.type == 2; });
    return bytes + (isPacked ? MakeStream(entries, trailer) : MakeTable(entries, trailer)) + "startxref\n" +
           std::to_string(bytes.size()) + "\n%%EOF\n";
}
