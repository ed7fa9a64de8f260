#include "colour/management/GCPrintingConditions.h"

#include <array>

#include "foundation/messages/GStringTables.h"

namespace {

struct Condition {
    const char* identifier;
    const char* description;
};

constexpr Condition kConditions[] = {
    {"CGATS TR 001", "CGATS TR 001\nprinting condition characterised by the CGATS technical report 001"},
    {"OF-COM-PO-P1-F60",
     "OF-COM-PO-P1-F60\noffset commercial and specialty printing, positive plates, paper type 1, 60 lines/cm"},
    {"OF-COM-PO-P2-F60",
     "OF-COM-PO-P2-F60\noffset commercial and specialty printing, positive plates, paper type 2, 60 lines/cm"},
    {"OF-COM-PO-P3-F60",
     "OF-COM-PO-P3-F60\noffset commercial and specialty printing, positive plates, paper type 3, 60 lines/cm"},
    {"OF-COM-PO-P4-F60",
     "OF-COM-PO-P4-F60\noffset commercial and specialty printing, positive plates, paper type 4, 60 lines/cm"},
    {"OF-COM-NE-P1-F60",
     "OF-COM-NE-P1-F60\noffset commercial and specialty printing, negative plates, paper type 1, 60 lines/cm"},
    {"OF-COM-NE-P2-F60",
     "OF-COM-NE-P2-F60\noffset commercial and specialty printing, negative plates, paper type 2, 60 lines/cm"},
    {"OF-COM-NE-P3-F60",
     "OF-COM-NE-P3-F60\noffset commercial and specialty printing, negative plates, paper type 3, 60 lines/cm"},
    {"OF-COM-NE-P4-F60",
     "OF-COM-NE-P4-F60\noffset commercial and specialty printing, negative plates, paper type 4, 60 lines/cm"},
    {"SC-GC2-CO-F30", "SC-GC2-CO-F30\nscreen printing, 30 lines/cm"},
    {"NW-NE F40", "NW-NE F40\nnewspaper printing, negative plates, 40 lines/cm"},
    {"FOGRA1", "FOGRA1\nprinting condition characterised by Fogra"},
    {"FOGRA2", "FOGRA2\nprinting condition characterised by Fogra"},
    {"FOGRA3", "FOGRA3\nprinting condition characterised by Fogra"},
    {"FOGRA4", "FOGRA4\nprinting condition characterised by Fogra"},
    {"FOGRA5", "FOGRA5\nprinting condition characterised by Fogra"},
    {"FOGRA6", "FOGRA6\nprinting condition characterised by Fogra"},
    {"FOGRA7", "FOGRA7\nprinting condition characterised by Fogra"},
    {"FOGRA8", "FOGRA8\nprinting condition characterised by Fogra"},
    {"FOGRA9", "FOGRA9\nprinting condition characterised by Fogra"},
    {"FOGRA11", "FOGRA11\nprinting condition characterised by Fogra"},
    {"FOGRA12", "FOGRA12\nprinting condition characterised by Fogra"},
    {"FOGRA13", "FOGRA13\nprinting condition characterised by Fogra"},
    {"FOGRA14", "FOGRA14\nprinting condition characterised by Fogra"},
    {"FOGRA15", "FOGRA15\nprinting condition characterised by Fogra"},
    {"FOGRA16", "FOGRA16\nprinting condition characterised by Fogra"},
    {"FOGRA17", "FOGRA17\nprinting condition characterised by Fogra"},
    {"FOGRA18", "FOGRA18\nprinting condition characterised by Fogra"},
    {"FOGRA19", "FOGRA19\nprinting condition characterised by Fogra"},
    {"FOGRA20", "FOGRA20\nprinting condition characterised by Fogra"},
    {"FOGRA21", "FOGRA21\nprinting condition characterised by Fogra"},
    {"FOGRA22", "FOGRA22\nprinting condition characterised by Fogra"},
    {"FOGRA23", "FOGRA23\nprinting condition characterised by Fogra"},
    {"FOGRA24", "FOGRA24\nprinting condition characterised by Fogra"},
    {"FOGRA25", "FOGRA25\nprinting condition characterised by Fogra"},
    {"FOGRA26", "FOGRA26\nprinting condition characterised by Fogra"},
    {"FOGRA27", "FOGRA27\nprinting condition characterised by Fogra"},
    {"FOGRA28", "FOGRA28\nprinting condition characterised by Fogra"},
    {"FOGRA29", "FOGRA29\nprinting condition characterised by Fogra"},
    {"FOGRA30", "FOGRA30\nprinting condition characterised by Fogra"},
    {"FOGRA31", "FOGRA31\nprinting condition characterised by Fogra"},
    {"FOGRA32", "FOGRA32\nprinting condition characterised by Fogra"},
    {"FOGRA33", "FOGRA33\nprinting condition characterised by Fogra"},
    {"FOGRA34", "FOGRA34\nprinting condition characterised by Fogra"},
    {"FOGRA35", "FOGRA35\nprinting condition characterised by Fogra"},
    {"FOGRA36", "FOGRA36\nprinting condition characterised by Fogra"},
    {"FOGRA37", "FOGRA37\nprinting condition characterised by Fogra"},
    {"FOGRA38", "FOGRA38\nprinting condition characterised by Fogra"},
    {"IFRA22", "IFRA22\nnewspaper printing, characterised by IFRA"},
    {"IFRA28", "IFRA28\nnewspaper printing, characterised by IFRA"},
    {"IFRA26", "IFRA26\nnewspaper printing, characterised by IFRA"},
    {"IFRA30", "IFRA30\nnewspaper printing, characterised by IFRA"},
    {"JC200103", "JC200103\nJapan Color printing condition"},
    {"JC200104", "JC200104\nJapan Color printing condition"},
    {"JCN2002", "JCN2002\nJapan Color printing condition"},
    {"JCW2003", "JCW2003\nJapan Color printing condition"},
    {"FOGRA39", "FOGRA39\nprinting condition characterised by Fogra"},
    {"FOGRA40", "FOGRA40\nprinting condition characterised by Fogra"},
    {"EUROSB104", "EUROSB104\nEuropean standard printing condition"},
    {"EUROSB204", "EUROSB204\nEuropean standard printing condition"},
    {"CGATS TR 006", "CGATS TR 006\nprinting condition characterised by the CGATS technical report 006"},
    {"CGATS TR 003", "CGATS TR 003\nprinting condition characterised by the CGATS technical report 003"},
    {"CGATS TR 005", "CGATS TR 005\nprinting condition characterised by the CGATS technical report 005"},
    {"CGATS TR 002", "CGATS TR 002\nprinting condition characterised by the CGATS technical report 002"},
    {"FOGRA41", "FOGRA41\nprinting condition characterised by Fogra"},
    {"FOGRA42", "FOGRA42\nprinting condition characterised by Fogra"},
    {"FOGRA43", "FOGRA43\nprinting condition characterised by Fogra"},
    {"FOGRA44", "FOGRA44\nprinting condition characterised by Fogra"},
    {"FOGRA45", "FOGRA45\nprinting condition characterised by Fogra"},
    {"FOGRA46", "FOGRA46\nprinting condition characterised by Fogra"},
    {"FOGRA47", "FOGRA47\nprinting condition characterised by Fogra"},
};

constexpr int32_t kCount = std::size(kConditions);
constexpr const char* kRegistry = "http://www.color.org";
constexpr const char* kModel = "CMYK";

using Table = std::array<GDefaultString, 2 * kCount>;

// Identifiers from one number on, other texts from another.
template <class Text>
constexpr Table MakeTable(int32_t identifiers, int32_t others, Text text) {
    Table table{};
    for (int32_t i = 0; i < kCount; ++i) {
        table[i] = {identifiers + i, kConditions[i].identifier};
        table[kCount + i] = {others + i, text(kConditions[i])};
    }
    return table;
}

constexpr Table kNeutral = MakeTable(500000, 500100, [](const Condition&) { return kRegistry; });
constexpr Table kEnglish = MakeTable(500200, 500300, [](const Condition& condition) { return condition.description; });
constexpr auto kModels = [] {
    std::array<GDefaultString, kCount> table{};
    for (int32_t i = 0; i < kCount; ++i) table[i] = {500400 + i, kModel};
    return table;
}();

}  // namespace

void GCRegisterPrintingConditions() {
    constexpr const char* kEncoding = "WinAnsiEncoding";
    GRegisterDefaultStrings("Neutral", kEncoding, kNeutral.data(), 2 * kCount);
    GRegisterDefaultStrings("enUS", kEncoding, kEnglish.data(), 2 * kCount);
    GRegisterDefaultStrings("Neutral", kEncoding, kModels.data(), kCount);
}
