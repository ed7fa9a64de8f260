#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "fonts/access/GFModule.h"
#include "fonts/access/GFTestOutlines.h"
#include "fonts/formats/cff/GFCFFCharset.h"
#include "fonts/formats/cff/GFCFFPredefined.h"
#include "fonts/formats/cff/GFCFFToCFF.h"
#include "fonts/formats/cff/GFTestCFF.h"
#include "platform/files/TestFolder.h"

namespace {

std::optional<double> Decode(const GBuffer& bytes) {
    const GFCFFData data(bytes);
    double value = 0;
    return GFCFFGetReal(&data, value) ? std::optional(value) : std::nullopt;
}

// Empty when it fails.
std::string WriteFont(const GFCFFFont& font, GFReport* report = nullptr) {
    std::unique_ptr<GBuffer> bytes;
    return GFCFFToCFF(font).Write(bytes, report) ? std::string(bytes->GetView()) : "";
}

GArray<int32_t> Count(int32_t count) {
    GArray<int32_t> numbers;
    numbers.SetCount(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

struct ReadCase {
    const char* name;
    GFCFFType type;
    const char* bytes;
    int32_t result;
    Codes codes;
};
void PrintTo(const ReadCase& test, std::ostream* out) {
    *out << test.name;
}
class CFFRead : public testing::TestWithParam<ReadCase> {};

struct CharsetCase {
    const char* name;
    const char* bytes;  // null: no operator
    int32_t glyphs;
    GArray<int32_t> sids;
    Codes codes;
};
void PrintTo(const CharsetCase& test, std::ostream* out) {
    *out << test.name;
}
class CFFCharset : public testing::TestWithParam<CharsetCase> {};

using CFFMessages = TestFolder;

}  // namespace

TEST(CFFNumbers, AreWrittenInTheirShortestFormAndReadBack) {
    const std::pair<double, const char*> cases[] = {{3, "8E"},
                                                    {107, "F6"},
                                                    {108, "F7 00"},
                                                    {1131, "FA FF"},
                                                    {-108, "FB 00"},
                                                    {-1131, "FE FF"},
                                                    {1132, "1C 04 6C"},
                                                    {-32768, "1C 80 00"},
                                                    {32768, "1D 00 00 80 00"},
                                                    {INT32_MIN, "1D 80 00 00 00"},
                                                    {0.5, "1E 0A 5F"},
                                                    {-2.25, "1E E2 A2 5F"},
                                                    {1.25, "1E 1A 25 FF"},
                                                    {1.0 / 2048, "1E 0A 00 04 88 28 12 5F"},
                                                    {2.5e-12, "1E 2A 5C 12 FF"},
                                                    {1e20, "1E 1B 20 FF"}};
    for (const auto& [value, hex] : cases) {
        GBuffer bytes;
        EXPECT_TRUE(GFCFFAppendReal(bytes, value));
        EXPECT_EQ(bytes, Hex(hex)) << value;
        EXPECT_DOUBLE_EQ(Decode(Hex(hex)).value_or(0), value);
    }
}

TEST(CFFNumbers, RefuseWhatTheyCannotHold) {
    for (const char* hex : {"", "F7", "1C 00", "FF 00 00 00 00", "8B 8B", "1E A5", "1E 1A A5 FF", "1E 1E FF",
                            "1E 1B 99 99 99 99 99 99 FF"}) {
        EXPECT_FALSE(Decode(Hex(hex))) << hex;
    }
    EXPECT_DOUBLE_EQ(*Decode(Hex("1E 12 34 56 78 90 99 A9 FF")), 123456789000) << "digits beyond 32 bits";
    GBuffer bytes;
    EXPECT_FALSE(GFCFFAppendReal(bytes, NAN) || GFCFFAppendReal(bytes, INFINITY) || GFCFFAppendUnsigned(bytes, 256, 1));
    EXPECT_TRUE(bytes.IsEmpty());
    uint8_t place[5];
    EXPECT_FALSE(GFCFFEncodeFixedInteger(place, 100, 2) || GFCFFEncodeFixedInteger(place, 40000, 3) ||
                 GFCFFEncodeFixedInteger(place, 1, 4));
}

TEST_P(CFFRead, TakesItsBytesOrSaysWhyNot) {
    const GBuffer hex = Hex(GetParam().bytes);
    const std::vector<uint8_t> bytes(hex.GetBytes(), hex.GetBytes() + hex.GetLength());  // without room behind them
    GFCFFIndex index;
    GFCFFDict dict;
    GFCFFDictIndex dicts;
    GFCFFObject* const objects[] = {&index, &dict, &dicts};
    GFCFFObject& object = **std::ranges::find(objects, GetParam().type, &GFCFFObject::GetType);
    GFReport report;
    GFReportCFF located(&report);
    EXPECT_EQ(object.Read(bytes.data(), hex.GetLength(), false, located), GetParam().result);
    EXPECT_EQ(GetCodes(report), GetParam().codes);
    if (GetParam().result < 0 || !GetParam().codes.empty()) return;
    GBuffer again;
    GArray<GFCFFOffsetFixup> fixups;
    object.Write(1, again, fixups);
    EXPECT_EQ(again, hex.Substring(0, GetParam().result));
    EXPECT_EQ(object.GetSize(1), GetParam().result);
}
// clang-format off
const ReadCase kReadCases[] = {
    {"Index", GFCFFType::Index, "00 02 01 01 02 04 41 42 43 99", 9, {}},
    {"EmptyIndex", GFCFFType::Index, "00 00", 2, {}},
    {"IndexOfOneByte", GFCFFType::Index, "00", -1, {700306}},
    {"CountAlone", GFCFFType::Index, "00 01", -1, {}},
    {"OffsetsOfNoBytes", GFCFFType::Index, "00 01 00 01 01", -1, {700305}},
    {"OffsetsOfFiveBytes", GFCFFType::Index, "00 01 05 01 01", -1, {700305}},
    {"OffsetsCutOff", GFCFFType::Index, "00 02 01 01 01", -1, {700306}},
    {"LastOffsetZero", GFCFFType::Index, "00 01 01 00 00", -1, {700306}},
    {"LastOffsetHuge", GFCFFType::Index, "00 01 04 00 00 00 01 FF FF FF FF", -1, {700306}},
    {"OffsetBeyondTheLast", GFCFFType::Index, "00 02 01 01 09 02 41", -1, {700304}},
    {"Dict", GFCFFType::Dict, "8B 1C 00 0C 1E 1A 5F 0C 07 11", 10, {}},
    {"ReservedOperator", GFCFFType::Dict, "8B 8B 8B 17", 4, {700354}},
    {"NoLastOperator", GFCFFType::Dict, "8B 11 1D 00", 4, {700353}},
    {"HalfAnOperator", GFCFFType::Dict, "8B 0C", 2, {700353}},
    {"Byte255", GFCFFType::Dict, "8B 11 8B FF 11", -1, {700301}},
    {"Dicts", GFCFFType::DictIndex, "00 02 01 01 03 04 8B 11 0A 99", 9, {}},
    {"NoDicts", GFCFFType::DictIndex, "00 00", 2, {}},
    {"DictOffsetsCutOff", GFCFFType::DictIndex, "FF FF 04 00", -1, {700306}},
    {"EmptyDictItem", GFCFFType::DictIndex, "00 01 01 01 01", -1, {700304}},
    {"CorruptDictItem", GFCFFType::DictIndex, "00 01 01 01 02 FF", -1, {700301, 700303}},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(Objects, CFFRead, testing::ValuesIn(kReadCases), testing::PrintToStringParamName());

TEST(GFCFFDictIndex, ParsesOneItem) {
    const GBuffer bytes = Hex("00 02 01 01 03 05 8B 11 8C 0A");
    GFReport report;
    GFReportCFF located(&report);
    GFCFFDictIndex dicts;
    EXPECT_EQ(dicts.Parse(bytes.GetBytes(), 10, true, located, 1), 10);
    ASSERT_EQ(dicts.GetCount(), 1);
    EXPECT_EQ(GFCFFGetNumbers(dicts.GetDict(0).FindOperand(GFCFFKey::kStdHW)), GArray<double>{1});
    EXPECT_EQ(dicts.Parse(bytes.GetBytes(), 10, true, located, 2), -1);
    EXPECT_EQ(GetCodes(report), Codes{700302});
}

TEST(GFCFFIndex, GrowsItsOffsetsButNeverWraps) {
    for (const auto& [length, offsetSize] : {std::pair(254, 1), {255, 2}, {65534, 2}, {65535, 3}}) {
        const GBuffer item(std::string_view(Repeat("x", length)));
        const GFCFFIndex index({GBuffer(), item});
        GBuffer again;
        index.GetItem(1, again);
        EXPECT_EQ(again, item);
        EXPECT_EQ(index.GetItemStart(1), 3 + 3 * offsetSize);
        EXPECT_EQ(CodeThrownBy([&] { index.GetItem(2, again); }), 700302);
    }
    GArray<GBuffer> items;
    items.SetCount(65536);
    EXPECT_EQ(CodeThrownBy([&] { GFCFFIndex{items}; }), 700319);
}

TEST_P(CFFCharset, HoldsWhatCanBeRead) {
    GFTestCFF font(std::vector<std::string>(static_cast<size_t>(GetParam().glyphs)));
    if (GetParam().bytes) font.AddData(GFCFFKey::kCharset, GetParam().bytes);
    GFReport report;
    EXPECT_EQ(GFCFFCharset(font, 0, report).GetSIDs(), GetParam().sids);
    EXPECT_EQ(GetCodes(report), GetParam().codes);
}
INSTANTIATE_TEST_SUITE_P(Formats, CFFCharset,
                         testing::Values(CharsetCase{"ISOAdobe", nullptr, 200, Count(200), {}},
                                         CharsetCase{"ISOAdobeTooShort", nullptr, 300, {}, {700350}},
                                         CharsetCase{"ExpertSubset", "8D", 4, {0, 1, 231, 232}, {}},
                                         CharsetCase{"NotPredefined", "8E", 4, {}, {700340}},
                                         CharsetCase{"List", "00 00 05 01 02", 3, {0, 5, 258}, {}},
                                         CharsetCase{"ShortList", "00 00 01 00 02", 4, {0, 1, 2}, {700329, 700344}},
                                         CharsetCase{"LongRange", "01 00 05 02", 2, {0, 5, 6, 7}, {700344}},
                                         CharsetCase{"DataAtTheEnd", "02 00 05 00 01 99", 3, {0, 5, 6}, {700341}},
                                         CharsetCase{"UnknownFormat", "03 00", 2, {0}, {700343, 700344}}),
                         testing::PrintToStringParamName());

TEST(GFCFFCharset, IsWrittenInItsShortestFormat) {
    const std::pair<GArray<int32_t>, const char*> cases[] = {
        {{0}, "8B"}, {{0, 5, 3}, "00 00 05 00 03"}, {Count(10), "01 00 01 08"}, {Count(301), "02 00 01 01 2B"}};
    GBuffer bytes;
    for (const auto& [sids, hex] : cases) {
        GFCFFWriteCharset(sids, bytes);
        EXPECT_EQ(bytes, Hex(hex)) << hex;
    }
}

TEST(GFCFFWriteEncoding, ListsEarlyGlyphsAndSupplementsLateOnes) {
    GHashMap<int32_t, GFCFFEncodedGlyph> glyphs;
    GBuffer bytes;
    GFCFFWriteEncoding(glyphs, bytes);
    EXPECT_EQ(bytes, Hex("8B"));
    glyphs.Put(1, {65, 1});
    glyphs.Put(3, {67, 2});
    GFCFFWriteEncoding(glyphs, bytes);
    EXPECT_EQ(bytes, Hex("00 03 41 00 43"));
    glyphs.Put(300, {70, 400});
    glyphs.Put(301, {66, 401});
    EXPECT_TRUE(GFCFFWriteEncoding(glyphs, bytes));
    EXPECT_EQ(bytes, Hex("80 FF 41 00 43" + Repeat(" 00", 252) + " 02 42 01 91 46 01 90"));
    for (int32_t code = 0; code < 254; ++code) glyphs.Put(400 + code, {code, 1});
    EXPECT_FALSE(GFCFFWriteEncoding(glyphs, bytes));
    EXPECT_EQ(bytes.GetLength(), 2 + 255 + 1 + 3 * 255);
}

// FreeType has the same tables of its own.
TEST(GFCFFPredefined, AgreesWithFreeType) {
    for (int32_t id = 0; id < kGFCFFPredefinedCharsets; ++id) {
        const uint32_t charset = kGFCFFISOAdobeCharset + static_cast<uint32_t>(id);
        const uint16_t* sids = GFCFFGetPredefinedTable(charset);
        GFTestCFF font(
            std::vector<std::string>(static_cast<size_t>(GFCFFGetPredefinedTableLength(charset)), "endchar"));
        AddNumber(*font.top, GFCFFKey::kCharset, id);
        AddNumber(*font.top, GFCFFKey::kEncoding, id > 0);
        const GFTestFace face(WriteFont(font));
        for (FT_UInt gid = 0; gid < face->num_glyphs; ++gid)
            EXPECT_EQ(face.GetName(gid), GFCFFStandardStrings[sids[gid]]);
        if (charset == kGFCFFExpertSubsetCharset) continue;
        ASSERT_EQ(FT_Select_Charmap(face.Get(), id ? FT_ENCODING_ADOBE_EXPERT : FT_ENCODING_ADOBE_STANDARD), 0);
        const uint16_t* encoding = GFCFFGetPredefinedTable(static_cast<uint32_t>(id));
        for (FT_ULong code = 0; code < 256; ++code) {
            if (id == 1 && code == 175) continue;  // Macronsmall, for which FreeType 2.12 repeats Dotaccentsmall
            EXPECT_EQ(sids[FT_Get_Char_Index(face.Get(), code)], encoding[code]) << code;
        }
    }
    EXPECT_EQ(GFCFFGetPredefinedTable(5), nullptr);
    EXPECT_EQ(GFCFFGetPredefinedTableLength(5), 0);
}

TEST(GFCFFToCFF, ChoosesOneWidthThatReachesEverything) {
    for (const auto& [padding, offsetSize] : {std::pair(0, 1), {100, 2}, {32000, 2}, {32720, 4}}) {
        const GFTestCFF font({"endchar" + Repeat(" 0", padding), "10 20 hmoveto -107 callsubr endchar"}, 2,
                             {"30 40 hlineto return"});
        const std::string bytes = WriteFont(font);
        EXPECT_EQ(bytes[3], offsetSize);
        EXPECT_EQ(GFTestFace(bytes).GetGlyph(1), (std::vector<long>{10, 20, 0, 50, 0, 50, 40})) << padding;
    }
}

TEST(GFCFFToCFF, WritesASharedObjectOnce) {
    GFTestCFF font({"endchar"});
    const GSharedObject<GFCFFIndex> subrs = MakeCharStrings({"#AA"});
    const GSharedObject<GFCFFDictIndex> fdArray = GMakeShared<GFCFFDictIndex>();
    font.top->AddOperator(GFCFFKey::kFDArray, fdArray, GFCFFOperandKind::Offset);
    for (int32_t i = 0; i < 2; ++i) {
        const GSharedObject<GFCFFDict> values = GMakeShared<GFCFFDict>();
        values->AddOperator(GFCFFKey::kSubrs, subrs, GFCFFOperandKind::LocalOffset);
        fdArray->AddDict(GMakeShared<GFCFFDict>());
        fdArray->GetDict(i).AddOperator(GFCFFKey::kPrivate, values, GFCFFOperandKind::SizeAndOffset);
    }
    font.SetTrailingData(GMakeShared<GFCFFData>(Hex("77")));
    // 4 Subrs, 2 Subrs, the INDEX, the trailing data.
    EXPECT_TRUE(WriteFont(font).ends_with(Hex("8F 13 8D 13 00 01 01 01 02 AA 77").GetView()));
}

TEST_F(CFFMessages, KeepTheirCodeAndSayWhere) {
    GFInitialize();
    GFTestCFF font({"endchar"});
    AddNumber(*font.values, GFCFFKey::kSubrs, 2);  // as in a DICT that was read from bytes
    GFReportException throwing;
    try {
        WriteFont(font, &throwing);
        ADD_FAILURE();
    } catch (const GException& exception) {
        EXPECT_EQ(exception.GetCode(), 700315);
        EXPECT_EQ(Text(exception.GetMessageText()), "TopDicts/0/Private/Subrs: object not found after write");
    }
    GFTerminate();

    font.values->Clear();
    font.AddData(GFCFFKey::kNotice, "00");
    GFReport report;
    GFReportAdapter adapter(&report);
    EXPECT_EQ(WriteFont(font, &adapter), "") << "an offset of an operator that has none";
    EXPECT_EQ(GetCodes(report), Codes{700315});
    EXPECT_TRUE(adapter.HasErrors());
}
