#include "model/document/metadata/GOXMPMetadata.h"

#include <gmock/gmock.h>

#include "foundation/GLimits.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/document/metadata/GTestXMP.h"
#include "platform/files/TestFolder.h"

namespace {

using enum GOXMPStatus;
const char* const kDC = kGOXMPDublinCore.uri;
const char* const kXMP = kGOXMPBasic.uri;

GString Bytes(const std::string& bytes) {
    return GString(GBuffer(bytes), GASCIIEncoding::GetGlobal(), true);
}

std::string Repeat(int32_t count, const std::function<std::string(const std::string& number)>& piece) {
    std::string text;
    for (int32_t i = 0; i < count; ++i) text += piece(std::to_string(i));
    return text;
}

class XMPMetadata : public testing::Test {
  protected:
    GTestModel model_;
    GOXMPMetadata xmp_;
};

TEST_F(XMPMetadata, TellsTheFormsOfPropertiesApart) {
    GArray<GString> items;
    GString text;
    EXPECT_EQ(xmp_.SetOrderedArray(kDC, "creator", {"b", "a"}), 2);
    xmp_.SetUnorderedArray(kDC, "subject", {"c"});
    xmp_.SetProperty(kXMP, "Label", "d");
    EXPECT_EQ(xmp_.GetOrderedArray(kDC, "creator", items), Found);
    EXPECT_EQ(items, (GArray<GString>{"b", "a"}));
    EXPECT_EQ(xmp_.GetUnorderedArray(kDC, "creator", items), WrongForm);
    EXPECT_EQ(xmp_.GetOrderedArray(kDC, "subject", items), WrongForm);
    EXPECT_EQ(xmp_.GetOrderedArray(kXMP, "Label", items), WrongForm);
    EXPECT_EQ(xmp_.GetLocalizedText(kXMP, "Label", text), WrongForm);
    EXPECT_EQ(xmp_.GetProperty("http://unknown/", "Label", text), Missing);

    xmp_.SetProperty(kDC, "subject", "over an array");
    EXPECT_EQ(xmp_.GetProperty(kDC, "subject", text), Found);
    xmp_.SetOrderedArray(kDC, "creator", {});
    EXPECT_EQ(xmp_.GetOrderedArray(kDC, "creator", items), Missing);
}

TEST_F(XMPMetadata, KeepsTheOldValueWhenTheNewOneIsRefused) {
    xmp_.SetProperty(kXMP, "Label", "old");
    EXPECT_EQ(CodeThrownBy([&] { xmp_.SetProperty("http://unknown/", "Label", "a"); }), kGOXMPUnknownSchema);
    EXPECT_EQ(CodeThrownBy([&] { xmp_.SetPropertyUTF8(kXMP, "Label", "\xC3("); }), kGOXMPFailed);
    EXPECT_EQ(CodeThrownBy([&] { xmp_.SetPropertyUTF8(kXMP, "Label", "\xEF\xBF\xBF"); }), kGOXMPBadValue);
    for (const char* date : {"D:20", "3/4/2003", "2003-03-04", "D:20030304120000+77'00'"}) {
        EXPECT_EQ(CodeThrownBy([&] { xmp_.SetDate(kXMP, "Label", date); }), kGOInvalidInfoString) << date;
    }
    GString text;
    xmp_.GetProperty(kXMP, "Label", text);
    EXPECT_EQ(Text(text), "old");
}

TEST_F(XMPMetadata, KeepsTheMomentAndZoneOfDates) {
    const struct {
        const char* pdf;
        const char* xmp;
    } dates[] = {{"D:20200102030405+05'30'", "2020-01-02T03:04:05+05:30"},
                 {"D:20191231230000-08'00'", "2019-12-31T23:00:00-08:00"},
                 {"D:20200102000000Z", "2020-01-02T00:00:00Z"}};
    GString text;
    for (const auto& date : dates) {
        xmp_.SetDate(kXMP, "CreateDate", date.pdf);
        xmp_.GetProperty(kXMP, "CreateDate", text);
        EXPECT_EQ(Text(text), date.xmp);
        EXPECT_EQ(xmp_.GetDate(kXMP, "CreateDate", text), Found);
        EXPECT_EQ(Text(text), date.pdf);
    }
    xmp_.SetProperty(kXMP, "CreateDate", "2020");
    xmp_.GetDate(kXMP, "CreateDate", text);
    EXPECT_EQ(Text(text), "D:20200101000000Z");
    xmp_.SetProperty(kXMP, "CreateDate", "yesterday");
    EXPECT_EQ(xmp_.GetDate(kXMP, "CreateDate", text), Missing);
}

TEST_F(XMPMetadata, KeepsBothOfTwoLanguagesInEveryEncoding) {
    const std::string narrow = GMakeTestXMP(
        "<dc:rights><rdf:Alt><rdf:li xml:lang='de'>frei</rdf:li><rdf:li "
        "xml:lang='x-default'>free</rdf:li></rdf:Alt></dc:rights>");
    std::string big = "\xFE\xFF", little;
    for (const char c : narrow) {
        big += {'\0', c};
        little += {c, '\0'};
    }
    for (const std::string& packet : {"\xEF\xBB\xBF" + narrow, big, little}) {
        xmp_.SetPacket(Bytes(packet));
        GArray<GString> texts;
        xmp_.GetOrderedArray(kDC, "rights", texts);
        EXPECT_EQ(texts, (GArray<GString>{"free", "frei"}));
        GBuffer written;
        xmp_.Serialize(written);
        EXPECT_THAT(std::string(written.GetView()), testing::ContainsRegex("\"de\">frei</rdf:li>\\s*</rdf:Alt>"));
    }
}

struct PacketCase {
    const char* name;
    std::string (*make)();
    bool isParsed;

    friend void PrintTo(const PacketCase& c, std::ostream* out) { *out << c.name; }
};

std::string MakeItems(int32_t count, const char* item = "<rdf:li/>") {
    return GMakeTestXMP("<dc:subject><rdf:Bag>" + Repeat(count, [&](auto&) { return item; }) +
                        "</rdf:Bag></dc:subject>");
}

const PacketCase kPackets[] = {
    {"Blank", [] { return std::string(" \n"); }, true},
    {"ControlsAndLatin1", [] { return GMakeTestXMP("<xmp:Label>\x01&#x02;\xE9 </xmp:Label>") + '\0'; }, true},
    {"ManyItems", [] { return MakeItems(2 * kMaxXMPProperties); }, true},
    {"Unclosed", [] { return GMakeTestXMP("<xmp:Label>"); }, false},
    {"BadRDF", [] { return GMakeTestXMP("<xmp:Label>a</xmp:Label><xmp:Label>b</xmp:Label>"); }, false},
    {"Doctype", [] { return "<!DOCTYPE a [<!ENTITY b 'c'>]>" + GMakeTestXMP(""); }, false},
    {"Deep",
     [] {
         return GMakeTestXMP(Repeat(10000, [](auto&) { return "<xmp:a rdf:parseType='Resource'>"; }) +
                             Repeat(10000, [](auto&) { return "</xmp:a>"; }));
     },
     false},
    {"TooManyItems", [] { return MakeItems(kMaxXMPItems + 1); }, false},
    {"TooManyProperties", [] { return MakeItems(kMaxXMPProperties, "<rdf:li xmp:a=''/>"); }, false},
    {"ManyPropertiesApart", [] { return MakeItems(kMaxXMPProperties / 2, "<rdf:li xmp:a=''/>"); }, true},
    {"TooManyFields",
     [] {
         return GMakeTestXMP("<xmp:a" + Repeat(kMaxXMPSiblings + 1, [](auto& n) { return " xmp:p" + n + "=''"; }) +
                             "/>");
     },
     false},
    {"TooManySiblingsInSeveralDescriptions",
     [] {
         return GMakeTestXMP(Repeat(kMaxXMPSiblings / 2, [](auto& n) {
             return "</rdf:Description><rdf:Description xmlns:a='u:a'><a:p" + n + "/><a:q" + n + "/>";
         }));
     },
     false},
    {"TooManyLines", [] { return GMakeTestXMP("<xmp:a>" + std::string(kMaxXMPBreaks, '\n') + "</xmp:a>"); }, false},
    {"TooManyNamespaces",
     [] { return GMakeTestXMP(Repeat(kMaxXMPNamespaces, [](auto& n) { return "<a:b xmlns:a='u:" + n + "'/>"; })); },
     false},
};

class XMPPackets : public XMPMetadata, public testing::WithParamInterface<PacketCase> {};

TEST_P(XMPPackets, AreParsedWhenSoundAndWithinTheLimits) {
    xmp_.SetPacket(Bytes(GetParam().make()));
    EXPECT_EQ(xmp_.IsParsed(), GetParam().isParsed);
}

INSTANTIATE_TEST_SUITE_P(, XMPPackets, testing::ValuesIn(kPackets), testing::PrintToStringParamName());

}  // namespace
