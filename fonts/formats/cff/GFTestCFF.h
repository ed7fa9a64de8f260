#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "fonts/access/GFTestType1Fonts.h"
#include "fonts/formats/cff/GFCFFFont.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFReportCFF.h"

using Codes = std::vector<int32_t>;

// "8B 0E" as two bytes.
inline GBuffer Hex(const std::string& text) {
    GBuffer bytes;
    std::istringstream words(text);
    for (int32_t byte = 0; words >> std::hex >> byte;) bytes.AppendByte(static_cast<uint8_t>(byte));
    return bytes;
}

// Errors first.
inline Codes GetCodes(const GFReport& report) {
    Codes codes;
    for (const GFMessage& message : report.GetErrors()) codes.push_back(message.code);
    for (const GFMessage& message : report.GetWarnings()) codes.push_back(message.code);
    return codes;
}

inline void AddNumber(GFCFFDict& dict, uint16_t code, int32_t value) {
    GBuffer bytes;
    GFCFFAppendInteger(bytes, value);
    dict.AddOperator(code, GMakeShared<GFCFFData>(bytes), GFCFFOperandKind::Inline);
}

inline GSharedObject<GFCFFIndex> MakeCharStrings(const std::vector<std::string>& texts) {
    GArray<GBuffer> items;
    for (const std::string& text : texts) items.Append(GBuffer(std::string_view(AssembleCharString(text))));
    return GMakeShared<GFCFFIndex>(items);
}

// A font in memory from the texts of its charstrings. By its predefined charset, glyph n has the Standard code 31 + n.
struct GFTestCFF : GFCFFFont {
    explicit GFTestCFF(const std::vector<std::string>& programs, int32_t type = 2,
                       const std::vector<std::string>& subrs = {})
        : glyphs(MakeCharStrings(programs)) {
        GetNames().SetItems({"T"});
        GetTopDicts().AddDict(top);
        if (type != 2) AddNumber(*top, GFCFFKey::kCharstringType, type);
        top->AddOperator(GFCFFKey::kCharStrings, glyphs, GFCFFOperandKind::Offset);
        top->AddOperator(GFCFFKey::kPrivate, values, GFCFFOperandKind::SizeAndOffset);
        if (!subrs.empty())
            values->AddOperator(GFCFFKey::kSubrs, MakeCharStrings(subrs), GFCFFOperandKind::LocalOffset);
    }
    void AddData(uint16_t code, const std::string& hex) {
        top->AddOperator(code, GMakeShared<GFCFFData>(Hex(hex)), GFCFFOperandKind::Offset);
    }

    GSharedObject<GFCFFIndex> glyphs;
    GSharedObject<GFCFFDict> top = GMakeShared<GFCFFDict>();
    GSharedObject<GFCFFDict> values = GMakeShared<GFCFFDict>();
};

inline std::string Repeat(const std::string& text, int32_t count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}
