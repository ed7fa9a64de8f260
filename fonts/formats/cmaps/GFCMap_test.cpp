#include <gtest/gtest.h>

#include "fonts/formats/cmaps/GFCMapCIDIterator.h"
#include "fonts/formats/cmaps/GFCMapParser.h"
#include "fonts/formats/cmaps/GFCMapUnicode.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/streams/GMemoryInStream.h"

namespace {

GFParsedStream Read(std::string_view text) {
    GMemoryInStream stream{GBuffer(text)};
    return GFParsedStream(GSharedObject<GFParsedStreamImp>(GFCMapParser().Parse(stream)));
}

GCharCode Code(std::string_view hex) {
    return GCharCode(static_cast<uint32_t>(std::stoul(std::string(hex), nullptr, 16)),
                     static_cast<int32_t>(hex.size() / 2));
}

std::string Hex(const GCharCode& code) {
    std::string hex;
    for (int32_t i = 0; i < code.GetLength(); ++i) {
        for (int32_t digit : {code.GetBytes()[i] >> 4, code.GetBytes()[i] & 15}) hex += "0123456789ABCDEF"[digit];
    }
    return hex;
}

std::string Join(const GArray<GCharCode>& codes) {
    std::string all;
    for (const GCharCode& code : codes) all += (all.empty() ? "" : " ") + Hex(code);
    return all;
}

// -1 for none.
int32_t CIDOf(const GFCMapCID& cmap, std::string_view code) {
    int32_t cid = -1;
    cmap.GetCID(Code(code), cid);
    return cid;
}

std::string TextOf(const GFCMapUnicode& cmap, std::string_view code) {
    GCharCode text;
    return cmap.GetUnicode(Code(code), text) ? Hex(text) : "none";
}

}  // namespace

TEST(GFCMap, ReadsWhatACMapSaysAboutItself) {
    GFCMapCID cmap(Read(R"(%!PS-Adobe-3.0 Resource-CMap
        /CIDInit /ProcSet findresource begin 12 dict begin begincmap
        /Base-H usecmap
        /CIDSystemInfo 3 dict dup begin /Registry (Adobe) def /Ordering (Japan1) def /Supplement 6 def end def
        /CMapName /UniJIS-UTF16-V def /CMapVersion 10.003 def /CMapType 1 def /WMode 1 def
        endcmap /CMapName /Other def)"));
    std::string base;
    EXPECT_TRUE(cmap.GetUseCMapName(base));
    EXPECT_EQ(base, "Base-H");
    EXPECT_EQ(cmap.GetName(), "UniJIS-UTF16-V");
    EXPECT_EQ(cmap.GetRegistry() + cmap.GetOrdering(), "AdobeJapan1");
    EXPECT_EQ(cmap.GetSupplement(), 6);
    EXPECT_EQ(cmap.GetWritingMode(), 1);
    EXPECT_TRUE(cmap.IsUnicodeBased());
    EXPECT_EQ(cmap.GetImp().GetHeader().cmapVersion, 10);
}

TEST(GFCMap, RefusesWhatIsNone) {
    EXPECT_TRUE(Read("").IsEmpty());
    EXPECT_TRUE(Read("A letter (with) <brackets> 1 [2]").IsEmpty());
    EXPECT_THROW(GFCMapUnicode(Read("/CMapName /X def")), GFException);
    EXPECT_NO_THROW(GFCMapUnicode(Read("/CMapName /X def /CMapType 2 def")));
    EXPECT_THROW(GFCMapCID(Read("1 beginbfchar <01> <0041> endbfchar")), GFException);
    EXPECT_THROW(GFCMapCID().GetName(), GFException);
}

TEST(GFCMap, MapsCodesToCIDs) {
    struct {
        const char* text;
        const char* code;
        int32_t cid;
    } cases[] = {
        {"2 begincidrange <00> <7F> 1 <8140> <817E> 633 endcidrange", "8141", 634},
        {"1 begincidrange <0000> <00FF> 0 endcidrange 1 begincidchar <0041> 500 endcidchar", "0041", 500},
        {"2 begincidchar <41> 34 <41> 99 endcidchar", "41", 34},
        {"2 begincidrange <0000> <00FF> 0 <0080> <017F> 500 endcidrange", "0100", 628},
        {"2 begincidrange <10> <1F> 100 <05> <15> 50 endcidrange", "1F", 115},
        {"2 begincidrange <10> <1F> 100 <20> <2F> 50 endcidrange", "20", 50},
        {"3 begincidrange <10> <20> 1 <40> <50> 100 <00> <60> 300 endcidrange", "45", 369},
        {"3 begincidrange <00> <60> 300 <10> <20> 1 <18> <18> 100 endcidrange", "18", 100},
        {"3 begincidrange <00> <60> 300 <10> <20> 1 <18> <18> 100 endcidrange", "19", 10},
        {"3 begincidrange <00> <60> 300 <10> <20> 1 <18> <18> 100 endcidrange", "21", 333},
        {"2 begincidrange <10> <10> 1 <10> <11> 5 endcidrange", "10", 5},
        {"1 beginnotdefrange <00> <1F> 231 endnotdefrange", "0A", 231},
        {"1 begincidrange <0000> <FFFF> 0 endcidrange", "41", -1},
        // Compact, as PDF allows it.
        {"1 begincidrange<0003><0020>7 endcidrange", "0004", 8},
        {"1 begincidchar<00 0\n3>7 endcidchar", "0003", 7},
        // Counts that don't count.
        {"9 begincidchar <01> 1 endcidchar 1 begincidchar <02> 2 endcidchar", "02", 2},
        {"1 begincidchar <01> 1 <02> 2 endcidchar", "02", 2},
        {"2147483647 begincidchar <01> 1", "01", 1},
        // Entries that are none.
        {"4 begincidrange <> <> 1 <01> <0002> 1 <20> <10> 5 <0102030405> <0102030406> 5 <15> <16> 9 endcidrange", "16",
         10},
        {"2 begincidchar <01> <02> 5 endcidchar", "02", 5},
        // Numbers that no font has.
        {"1 begincidrange <00000000> <7FFFFFFE> 0 endcidrange", "7FFFFFFE", 65535},
        {"1 begincidchar <01> 99999999999 endcidchar", "01", 65535},
    };
    for (const auto& test : cases) EXPECT_EQ(CIDOf(GFCMapCID(Read(test.text)), test.code), test.cid) << test.text;
}

TEST(GFCMap, MapsCodesToUnicode) {
    struct {
        const char* text;
        const char* code;
        const char* unicode;
    } cases[] = {
        {"1 beginbfchar <01> <41> endbfchar", "01", "0041"},
        {"2 beginbfchar <0003> <0020> <0003> <0041> endbfchar", "0003", "0020"},
        {"1 beginbfrange <0041> <0043> <0061> endbfrange", "0042", "0062"},
        {"1 beginbfrange <0041> <0043> <0061> endbfrange", "0044", "none"},
        {"1 beginbfrange <10> <12> <00FF> endbfrange", "11", "0100"},
        {"1 beginbfrange <0001> <0003> <006600660069> endbfrange", "0002", "006600660069"},
        {"1 beginbfrange <0001> <0003> <D835DC00> endbfrange", "0003", "D835DC02"},
        {"1 beginbfrange <0001> <0010> <0030> endbfrange 1 beginbfchar <0005> <0041> endbfchar", "0005", "0041"},
        {"2 beginbfrange <0005> <0105> <0042> <0007> <0007> <0058> endbfrange", "0006", "0043"},
        {"2 beginbfrange <0005> <0105> <0042> <0007> <0007> <0058> endbfrange", "0007", "0058"},
        {"2 beginbfrange <0005> <0105> <0042> <0007> <0007> <0058> endbfrange", "0008", "0045"},
        {"1 beginbfrange <0000> <0002> [<0041> <0042> <0043>] endbfrange", "0002", "0043"},
        {"1 beginbfrange<00><02>[<0041><0042>]<10><12><0061>endbfrange", "11", "0062"},
        {"1 beginbfchar <01> <0041> endbfchar 1 begincidchar <02> 2 endcidchar", "01", "0041"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(TextOf(GFCMapUnicode(Read(test.text)), test.code), test.unicode) << test.text;
}

TEST(GFCMap, CutsTextIntoCodes) {
    struct {
        const char* codespace;
        const char* text;
        bool isWhole;
        const char* codes;
    } cases[] = {
        {"<00> <80> <8140> <FFFF>", "\x41\x81\x42", true, "41 8142"},
        {"<00> <80> <8140> <FFFF>", "\x41\x81", false, "41"},
        {"<0000> <FFFF>", "abc", false, "6162"},
        {"<00> <FF> <20> <30>", "a", true, "61"},
        {"<8140> <9FFC>", "\x81\xFF", true, "81FF"},
        {"", "a", false, ""},
        {"", "", true, ""},
    };
    for (const auto& test : cases) {
        GFCMapCID cmap(Read("/CMapName /X def 1 begincodespacerange " + std::string(test.codespace)));
        GArray<GCharCode> codes;
        EXPECT_EQ(cmap.SplitCodes(GBuffer(test.text), codes), test.isWhole) << test.codespace;
        EXPECT_EQ(Join(codes), test.codes);
    }
}

TEST(GFCMap, AsksItsParent) {
    GFCMapCID parent(
        Read("1 begincodespacerange <00> <FF> endcodespacerange "
             "4 begincidchar <20> 633 <30> 7 <31> 7 <42> 8 endcidchar"));
    GFCMapCID cmap(Read("1 begincidchar <30> 1 endcidchar 1 beginnotdefchar <20> 2 endnotdefchar"));
    cmap.UseCMap(parent);
    EXPECT_EQ(CIDOf(cmap, "42"), 8);
    EXPECT_EQ(CIDOf(cmap, "20"), 2);
    EXPECT_EQ(cmap.GetMaxCID(), 633);
    GCharCode code;
    EXPECT_TRUE(cmap.GetCode(7, code));
    EXPECT_EQ(Hex(code), "31");
    EXPECT_FALSE(cmap.GetCode(633, code));
    GArray<GCharCode> codes;
    EXPECT_TRUE(cmap.SplitCodes("ab", codes));

    parent.UseCMap(cmap);  // would close a circle
    EXPECT_FALSE(parent.GetUseCMap(cmap));
    EXPECT_THROW(cmap.UseCMap(GFCMap(Read("1 beginbfchar <01> <0041> endbfchar"))), GFException);
}

TEST(GFCMap, FindsTheCodesOfANumber) {
    GFCMapCID cmap(
        Read("3 begincidrange <41> <42> 5 <50> <5F> 20 <52> <52> 8 endcidrange 1 begincidchar <40> 5 endcidchar "
             "1 beginnotdefchar <20> 5 endnotdefchar 1 beginnotdefrange <00> <02> 9 endnotdefrange"));
    GArray<GCharCode> codes;
    cmap.GetCodes(5, codes);
    EXPECT_EQ(Join(codes), "40 41 20");
    cmap.GetCodes(6, codes);
    EXPECT_EQ(Join(codes), "42");
    cmap.GetCodes(9, codes);
    EXPECT_EQ(Join(codes), "00 01 02");
    cmap.GetCodes(23, codes);
    EXPECT_EQ(Join(codes), "53");
    for (int32_t cid : {7, 22}) {
        cmap.GetCodes(cid, codes);
        EXPECT_EQ(Join(codes), "");
    }
}

TEST(GFCMap, FindsTheCodeOfACharacter) {
    GFCMapUnicode cmap(
        Read("2 beginbfrange <0001> <0004> <0041> <0002> <0002> <0058> endbfrange "
             "3 beginbfchar <0010> <0041> <0011> <00660066> <0012> <0020> endbfchar"));
    GArray<GCharCode> codes;
    EXPECT_TRUE(cmap.GetImp().GetCodes(Code("0041"), codes));
    EXPECT_EQ(Join(codes), "0001 0010");
    GBuffer code;
    EXPECT_TRUE(cmap.GetCode('C', code));
    EXPECT_EQ(code, GBuffer("\0\3", 2));
    EXPECT_FALSE(cmap.GetCode('f', code));
    EXPECT_FALSE(GFCMapUnicode(Read("1 beginbfrange <01> <03> <0041> endbfrange 1 beginbfchar <02> <0058> endbfchar"))
                     .GetCode('B', code));    // its code means "X"
    EXPECT_TRUE(cmap.GetCode(0x00A0, code));  // a blank stands in for one that doesn't break
    EXPECT_EQ(code, GBuffer("\0\x12", 2));
}

TEST(GFCMap, WalksCodesInOrder) {
    auto walk = [](const GFCMapCID& cmap) {
        GArray<GCharCode> codes;
        for (GFCMapCIDCodeIterator i(cmap, false); i.Next();) codes.Append(i.GetCode());
        return Join(codes);
    };
    GFCMapCID cmap(Read("1 begincidchar <41> 1 endcidchar 1 begincidrange <40> <42> 2 endcidrange"));
    EXPECT_EQ(walk(cmap), "40 41 41 42");
    GFCMapCID child(Read("1 begincidchar <41> 1 endcidchar"));
    child.UseCMap(cmap);
    EXPECT_EQ(walk(child), "40 41 41 42");
    EXPECT_EQ(walk(GFCMapCID("Empty-H")), "");
}

TEST(GFCMap, KnowsIdentity) {
    GFCMapCID cmap;
    EXPECT_FALSE(GFCMapCID::FindBuiltIn("Identity", cmap));
    EXPECT_TRUE(GFCMapCID::FindBuiltIn("Identity-V", cmap));
    EXPECT_EQ(cmap.GetWritingMode(), 1);
    GArray<int32_t> cids;
    EXPECT_TRUE(cmap.GetCIDs(GBuffer("\x12\x34\xFF\xFF"), cids));
    EXPECT_EQ(cids, (GArray<int32_t>{0x1234, 0xFFFF}));
}

TEST(GFCMap, TakesStringLiteralsAsCodesAndTexts) {
    const GFCMapUnicode texts(Read("3 beginbfchar <01> (A) <02> () (c) <0043> endbfchar"));
    EXPECT_EQ(TextOf(texts, "01"), "0041");
    EXPECT_EQ(TextOf(texts, "02"), "none");
    EXPECT_EQ(TextOf(texts, "63"), "0043");
    EXPECT_EQ(CIDOf(GFCMapCID(Read("1 begincidchar (A) 7 endcidchar")), "41"), 7);
}

TEST(GFCMap, CutsNothingShort) {
    const std::string text(512, '4');
    const GFCMapUnicode cmap(Read("3 beginbfchar <01> <" + text + text + "> <02> <" + text + text + "44> <03> <0043>"));
    GBuffer unicode;
    EXPECT_TRUE(cmap.GetUnicode(Code("01"), unicode));
    EXPECT_EQ(unicode.GetLength(), 512);
    EXPECT_FALSE(cmap.GetUnicode(Code("02"), unicode));
    EXPECT_EQ(TextOf(cmap, "03"), "0043");

    GFCMapCIDImp full;
    for (int32_t i = 0; i < kMaxCMapEntries; ++i) full.AddCIDChar(GCharCode(static_cast<uint32_t>(i), 4), 1);
    EXPECT_THROW(full.AddCIDChar(Code("01"), 1), GFException);
}

TEST(GFCMap, HandsOutItsSourceFromTheStart) {
    GBuffer text;
    GFCMap(Read("/CMapName /Test def")).GetStream()->Read(text, 100);
    EXPECT_EQ(text, "/CMapName /Test def");
}
