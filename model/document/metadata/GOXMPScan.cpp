#include "model/document/metadata/GOXMPScan.h"

#include <expat.h>

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <vector>

#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"

namespace {

enum class Units { Bytes, BigEndian, LittleEndian };

Units GetUnits(std::string_view packet) {
    if (packet.size() < 2) return Units::Bytes;
    if (packet.starts_with("\xFE\xFF") || packet[0] == '\0') return Units::BigEndian;
    return packet.starts_with("\xFF\xFE") || packet[1] == '\0' ? Units::LittleEndian : Units::Bytes;
}

// The toolkit forgives what XML doesn't: control characters, also as references, and Latin-1 among UTF-8. None of these
// makes structure, so the scan sees harmless characters in their place.
std::string Forgive(std::string_view packet) {
    std::string plain(packet);
    if (GetUnits(packet) != Units::Bytes) return plain;
    for (size_t i = packet.starts_with("\xEF\xBB\xBF") ? 3 : 0; i < plain.size(); ++i) {
        const auto byte = static_cast<unsigned char>(plain[i]);
        if (byte < ' ') plain[i] = ' ';
        if (byte >= 0x7F || byte == '&') plain[i] = static_cast<char>('a' + byte % 26);
    }
    return plain;
}

// The toolkit makes a node of every run of text. A run ends at a tag, a line end, a reference, and at each character
// that is forgiven; all bytes beyond ASCII count as such.
int64_t CountBreaks(std::string_view packet) {
    const bool isWide = GetUnits(packet) != Units::Bytes;
    return std::ranges::count_if(packet, [&](unsigned char c) {
        return c == '\0' ? !isWide : (c < ' ' && c != '\t') || c >= 0x7F || c == '<' || c == '&';
    });
}

std::string MakeFiller(Units units) {
    const std::string filler =
        std::string("<rdf:li xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#' xml:lang='") +
        kGOXMPFillerLanguage + "'/>";
    std::string encoded;
    for (const char c : filler) {
        if (units == Units::BigEndian) encoded += '\0';
        encoded += c;
        if (units == Units::LittleEndian) encoded += '\0';
    }
    return encoded;
}

std::string_view WithoutPrefix(std::string_view name) {
    return name.substr(name.find(':') + 1);
}

class Scan {
  public:
    Scan() : parser_(XML_ParserCreate(nullptr), XML_ParserFree) {
        if (!parser_) throw GMemoryException();
        XML_SetUserData(parser_.get(), this);
        XML_SetElementHandler(
            parser_.get(),
            [](void* scan, const char* name, const char** attributes) { Of(scan).Enter(name, attributes); },
            [](void* scan, const char* name) { Of(scan).Leave(name); });
        XML_SetStartDoctypeDeclHandler(
            parser_.get(), [](void* scan, const char*, const char*, const char*, int) { Of(scan).Require(false); });
    }

    bool Run(std::string_view text) {
        return XML_Parse(parser_.get(), text.data(), static_cast<int>(text.size()), true) == XML_STATUS_OK;
    }
    // Where the end tags of texts in two languages begin, ascending.
    const std::vector<size_t>& GetEndsOfPairs() const { return endsOfPairs_; }

  private:
    // What an open element holds so far.
    struct Level {
        int32_t languages = 0;
        int32_t properties = 0;
    };

    static Scan& Of(void* scan) { return *static_cast<Scan*>(scan); }

    void Enter(std::string_view name, const char** attributes) {
        WithoutPrefix(name) == "li" ? Require(++items_ <= kMaxXMPItems) : CountProperty();
        levels_.emplace_back();
        for (; *attributes; attributes += 2) CountAttribute(attributes[0], attributes[1]);
        Require(std::ssize(levels_) - 1 <= kMaxXMPDepth && name.size() <= kMaxXMPNameLength);
    }

    void CountProperty() {
        Require(++properties_ <= kMaxXMPProperties && ++levels_.back().properties <= kMaxXMPSiblings);
    }

    void CountAttribute(std::string_view name, std::string_view value) {
        Require(name.size() <= kMaxXMPNameLength);
        if (name == "xml:lang") ++levels_.end()[-2].languages;
        if (name != "xmlns" && !name.starts_with("xmlns:")) return CountProperty();
        if (namespaces_.size() <= kMaxXMPNamespaces) namespaces_.emplace(value);
        Require(value.size() <= kMaxXMPNameLength && namespaces_.size() <= kMaxXMPNamespaces);
    }

    void Leave(std::string_view name) {
        const Level left = levels_.back();
        levels_.pop_back();
        if (left.languages == 2 && WithoutPrefix(name) == "Alt") {
            endsOfPairs_.push_back(static_cast<size_t>(XML_GetCurrentByteIndex(parser_.get())));
        }
        // The properties of all descriptions in one element end up side by side.
        if (WithoutPrefix(name) == "Description")
            Require((levels_.back().properties += left.properties) <= kMaxXMPSiblings);
    }

    void Require(bool holds) {
        if (!holds) XML_StopParser(parser_.get(), false);
    }

    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser_;
    // The first stands for the packet itself.
    std::vector<Level> levels_{1};
    int32_t items_ = 0;
    int32_t properties_ = 0;
    std::unordered_set<std::string> namespaces_;
    std::vector<size_t> endsOfPairs_;
};

}  // namespace

std::optional<std::string> GOPrepareXMP(std::string_view packet) {
    if (packet.size() > kMaxXMPBytes || CountBreaks(packet) > kMaxXMPBreaks) return std::nullopt;
    Scan scan;
    if (!scan.Run(Forgive(packet))) return std::nullopt;
    const std::string filler = MakeFiller(GetUnits(packet));
    std::string prepared;
    size_t done = 0;
    for (const size_t end : scan.GetEndsOfPairs()) {
        prepared.append(packet.substr(done, end - done)).append(filler);
        done = end;
    }
    return prepared.append(packet.substr(done));
}

// The toolkit gives each item a line, and escapes brackets and line ends in values.
std::string GORemoveXMPFillers(std::string_view packet) {
    const std::string start = std::string("<rdf:li xml:lang=\"") + kGOXMPFillerLanguage + "\"";
    std::string plain;
    while (!packet.empty()) {
        const std::string_view line = packet.substr(0, std::min(packet.find('\n'), packet.size() - 1) + 1);
        const bool isFiller =
            line.find(start) != line.npos && (line.ends_with("/>\n") || line.ends_with("</rdf:li>\n"));
        if (!isFiller) plain += line;
        packet.remove_prefix(line.size());
    }
    return plain;
}
