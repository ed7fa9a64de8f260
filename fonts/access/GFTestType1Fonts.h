#pragma once

#include <cstdint>
#include <map>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "fonts/access/finding/GFParsedStream.h"
#include "fonts/formats/cff/GFCFFOperators.h"
#include "foundation/streams/GMemoryInStream.h"

inline std::string BigEndian(uint32_t value, int32_t size) {
    std::string bytes;
    while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
    return bytes;
}

// A charstring from its text: integers, names of operators, and "#c0" for a byte as it is. Integers beyond 1131 have
// the form of Type 1.
inline std::string AssembleCharString(const std::string& text) {
    static const std::map<std::string, std::string> operators = [] {
        std::map<std::string, std::string> all;
        for (uint16_t i = 0; i < 128; ++i) {
            const auto code = static_cast<uint16_t>(i < 64 ? i : kGFCFFEscaped + i - 64);
            GBuffer name;
            GFCFFGetOperatorName(code, name);
            all[name.GetCString()] = BigEndian(code, i < 64 ? 1 : 2);
        }
        return all;
    }();
    std::string bytes;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        if (word[0] >= 'a') {
            bytes += operators.at(word);
        } else if (word[0] == '#') {
            bytes += static_cast<char>(std::stoi(word.substr(1), nullptr, 16));
        } else if (const int32_t value = std::stoi(word); std::abs(value) <= 107) {
            bytes += static_cast<char>(value + 139);
        } else if (std::abs(value) <= 1131) {
            bytes += BigEndian((value > 0 ? 0xF700 : 0xFB00) + std::abs(value) - 108, 2);
        } else {
            bytes += '\xFF' + BigEndian(value, 4);
        }
    }
    return bytes;
}

// With four bytes in front. The key is 55665 for the private part of a font, 4330 for a charstring.
inline std::string EncryptType1(const std::string& plain, uint16_t key) {
    std::string cipher;
    for (const uint8_t byte : std::string(4, '\0') + plain) {
        const auto hidden = static_cast<uint8_t>(byte ^ key >> 8);
        key = static_cast<uint16_t>((hidden + key) * 52845u + 22719u);
        cipher += static_cast<char>(hidden);
    }
    return cipher;
}

inline GFParsedStream ParseFontBytes(const std::string& bytes) {
    GMemoryInStream stream(GBuffer{std::string_view(bytes)});
    return GFParsedStream(stream);
}

// A Type 1 font from the texts of its charstrings, with its private part as bytes.
struct GFTestType1Font {
    std::string name = "Probe";
    std::string info;     // more entries of FontInfo,
    std::string entries;  // of the font itself
    std::string hints;    // and of Private
    std::string matrix = "0.001 0 0 0.001 0 0";
    std::string encoding = "StandardEncoding";
    std::vector<std::pair<std::string, std::string>> glyphs = {{".notdef", "0 250 hsbw endchar"}};
    // The usual ones: end, start and point of a flex, and hint replacement.
    std::map<int32_t, std::string> subrs = {{0, "3 0 callothersubr pop pop setcurrentpoint return"},
                                            {1, "0 1 callothersubr return"},
                                            {2, "0 2 callothersubr return"},
                                            {3, "return"},
                                            {4, "1 3 callothersubr pop callsubr return"}};

    // "ProbeMM" with the axis "Weight" from 100 to 900, by default 300. Glyph 1, "I", is a box from the origin, 700
    // high and as wide as the weight; its advance is 100 more.
    static GFTestType1Font MultipleMaster(const std::string& axisTypes = "/BlendAxisTypes [/Weight] def\n") {
        GFTestType1Font font;
        font.name = "ProbeMM";
        font.info = "/BlendDesignPositions [[0][1]] def\n/BlendDesignMap [[[100 0][900 1]]] def\n" + axisTypes;
        font.entries = "/WeightVector [0.75 0.25] def\n/Blend 3 dict dup begin /Private 14 dict def end def\n";
        font.glyphs.emplace_back(
            "I",
            "0 200 0 800 4 15 callothersubr pop pop hsbw 0 100 0 800 4 15 callothersubr pop pop vstem "
            "0 hmoveto 100 800 2 14 callothersubr pop hlineto 700 vlineto "
            "-100 -800 2 14 callothersubr pop hlineto closepath endchar");
        return font;
    }

    std::string Build() const { return GetClearText() + GetEncryptedPart() + GetTrailer(); }
    GFParsedStream Parse() const { return ParseFontBytes(Build()); }

    std::string GetClearText() const {
        return "%!PS-AdobeFont-1.0: " + name + "\n16 dict begin\n/FontInfo 12 dict dup begin\n" + info +
               "end def\n/FontName /" + name + " def\n/FontType 1 def\n/FontMatrix [" + matrix +
               "] def\n/FontBBox {0 -200 1000 800} def\n/Encoding " + encoding + " def\n" + entries +
               "currentdict end\ncurrentfile eexec\n";
    }
    std::string GetEncryptedPart() const {
        std::string text =
            "dup /Private 20 dict dup begin\n/RD {string currentfile exch readstring pop} executeonly def\n"
            "/ND {noaccess def} executeonly def\n/NP {noaccess put} executeonly def\n/password 5839 def\n" +
            hints + "/Subrs " + std::to_string(subrs.empty() ? 0 : subrs.rbegin()->first + 1) + " array\n";
        for (const auto& [number, program] : subrs) text += "dup " + std::to_string(number) + Quote(program) + "NP\n";
        text += "ND\n2 index /CharStrings " + std::to_string(glyphs.size()) + " dict dup begin\n";
        for (const auto& [glyph, program] : glyphs) text += "/" + glyph + Quote(program) + "ND\n";
        text += "end\nend\nreadonly put\nnoaccess put\ndup /FontName get exch definefont pop\n";
        return EncryptType1(text + "mark currentfile closefile\n", 55665);
    }
    static std::string GetTrailer() {
        std::string text;
        for (int32_t line = 0; line < 8; ++line) text += std::string(64, '0') + "\n";
        return text + "cleartomark\n";
    }

  private:
    static std::string Quote(const std::string& program) {
        const std::string bytes = EncryptType1(AssembleCharString(program), 4330);
        return " " + std::to_string(bytes.size()) + " RD " + bytes + " ";
    }
};

// A Type 1 font for CIDs, "ProbeCID" of the collection Adobe-Identity-0. As it comes it has two dictionaries and three
// glyphs: CID 0 is empty, CID n a square with the side 100 n and the advance 100 n + 10.
struct GFTestCIDFont {
    struct Dict {
        std::string hints;  // more entries of Private
        std::vector<std::string> subrs = {};
        std::string matrix = "0.001 0 0 0.001 0 0";
    };
    struct Glyph {
        int32_t dict;
        std::string program;  // empty: no data
    };

    std::string entries;  // more of the font itself
    std::vector<Dict> dicts = {{"/StdHW [40] def /StdVW [80] def /ForceBold true def\n"},
                               {"/StdVW [60] def\n", {"200 hlineto 200 vlineto -200 hlineto return"}}};
    std::vector<Glyph> glyphs = {{0, "0 1000 hsbw endchar"},
                                 {0, "0 110 hsbw 0 hmoveto 100 hlineto 100 vlineto -100 hlineto closepath endchar"},
                                 {1, "0 210 hsbw 0 hmoveto 0 callsubr closepath endchar"}};
    bool isHex = false;

    // The data begins with the map of CIDs, 5 bytes for each; the glyphs follow, then the subroutines.
    std::string Build() const {
        std::string data = BuildGlyphs();
        std::string text =
            "%!PS-Adobe-3.0 Resource-CIDFont\n/CIDInit /ProcSet findresource begin\n20 dict begin\n"
            "/CIDFontName /ProbeCID def\n/CIDFontType 0 def\n/CIDSystemInfo 3 dict dup begin\n"
            "/Registry (Adobe) def /Ordering (Identity) def /Supplement 0 def end def\n"
            "/FontBBox [0 -200 1000 800] def\n/CIDMapOffset 0 def /FDBytes 1 def /GDBytes 4 def\n/CIDCount " +
            std::to_string(glyphs.size()) + " def\n" + entries + "/FDArray " + std::to_string(dicts.size()) +
            " array\n";
        for (size_t i = 0; i < dicts.size(); ++i) text += "dup " + std::to_string(i) + BuildDict(dicts[i], data);
        text += std::string("def\n") + (isHex ? "(Hex) " : "(Binary) ") + std::to_string(data.size()) + " StartData ";
        if (!isHex) return text + data + "\n%%EndData\n";
        for (const uint8_t byte : data) text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
        return text + ">\n%%EndData\n";
    }
    GFParsedStream Parse() const { return ParseFontBytes(Build()); }

  private:
    static std::string Offset(size_t offset) { return BigEndian(static_cast<uint32_t>(offset), 4); }
    std::string BuildGlyphs() const {
        const size_t start = 5 * (glyphs.size() + 1);
        std::string map;
        std::string programs;
        for (const Glyph& glyph : glyphs) {
            map += static_cast<char>(glyph.dict) + Offset(start + programs.size());
            if (!glyph.program.empty()) programs += EncryptType1(AssembleCharString(glyph.program), 4330);
        }
        return map + '\0' + Offset(start + programs.size()) + programs;
    }
    static std::string BuildDict(const Dict& dict, std::string& data) {
        std::string map = Offset(data.size());
        for (const std::string& program : dict.subrs) {
            data += EncryptType1(AssembleCharString(program), 4330);
            map += Offset(data.size());
        }
        const std::string mapOffset = std::to_string(data.size());
        data += map;
        return "\n%ADOBeginFontDict\n5 dict dup begin /FontType 1 def /FontMatrix [" + dict.matrix +
               "] def\n/Private 12 dict dup begin\n" + dict.hints + "/SubrMapOffset " + mapOffset +
               " def /SDBytes 4 def /SubrCount " + std::to_string(dict.subrs.size()) +
               " def\nend def end put\n%ADOEndFontDict\n";
    }
};
