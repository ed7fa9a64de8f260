#include "model/document/metadata/GOXMPScan.h"

#include <expat.h>

#include <memory>
#include <string>
#include <unordered_set>

#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"

namespace {

// The toolkit forgives what XML doesn't: control characters, also as references, and Latin-1 among UTF-8. None of these
// makes structure, so the scan sees harmless characters in their place.
std::string Forgive(std::string_view packet) {
    const bool isWide = packet.starts_with("\xFE\xFF") || packet.starts_with("\xFF\xFE") ||
                        packet.substr(0, 2).find('\0') != packet.npos;
    if (isWide) return std::string(packet);
    if (packet.starts_with("\xEF\xBB\xBF")) packet.remove_prefix(3);
    std::string plain(packet);
    for (char& c : plain) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte < ' ') c = ' ';
        if (byte >= 0x7F || byte == '&') c = static_cast<char>('a' + byte % 26);
    }
    return plain;
}

class Scan {
  public:
    Scan() : parser_(XML_ParserCreate(nullptr), XML_ParserFree) {
        if (!parser_) throw GMemoryException();
        XML_SetUserData(parser_.get(), this);
        XML_SetElementHandler(
            parser_.get(),
            [](void* scan, const char* name, const char** attributes) { Of(scan).Enter(name, attributes); },
            [](void* scan, const char*) { --Of(scan).depth_; });
        XML_SetStartDoctypeDeclHandler(
            parser_.get(), [](void* scan, const char*, const char*, const char*, int) { Of(scan).Require(false); });
    }

    bool Run(std::string_view text) {
        return XML_Parse(parser_.get(), text.data(), static_cast<int>(text.size()), true) == XML_STATUS_OK;
    }

  private:
    static Scan& Of(void* scan) { return *static_cast<Scan*>(scan); }

    void Enter(std::string_view name, const char** attributes) {
        Require(++depth_ <= kMaxXMPDepth && name.size() <= kMaxXMPNameLength);
        Require(name.ends_with(":li") ? ++items_ <= kMaxXMPItems : ++properties_ <= kMaxXMPProperties);
        for (; *attributes; attributes += 2) CountAttribute(attributes[0], attributes[1]);
    }

    void CountAttribute(std::string_view name, std::string_view value) {
        Require(name.size() <= kMaxXMPNameLength);
        if (name != "xmlns" && !name.starts_with("xmlns:")) return Require(++properties_ <= kMaxXMPProperties);
        if (namespaces_.size() <= kMaxXMPNamespaces) namespaces_.emplace(value);
        Require(value.size() <= kMaxXMPNameLength && namespaces_.size() <= kMaxXMPNamespaces);
    }

    void Require(bool holds) {
        if (!holds) XML_StopParser(parser_.get(), false);
    }

    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser_;
    int32_t depth_ = 0;
    int32_t items_ = 0;
    int32_t properties_ = 0;
    std::unordered_set<std::string> namespaces_;
};

}  // namespace

bool GOIsXMPWithinLimits(std::string_view packet) {
    return packet.size() <= kMaxXMPBytes && Scan().Run(Forgive(packet));
}
