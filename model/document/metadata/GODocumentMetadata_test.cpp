#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

#include "foundation/GLimits.h"
#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/document/metadata/GOXMPMetadata.h"
#include "model/document/metadata/GTestXMP.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/TestCommand.h"
#include "platform/files/TestFolder.h"

namespace {

using testing::HasSubstr;

constexpr const char* kOlder = " /ModDate (D:2001) ";
constexpr const char* kNewer = " /ModDate (D:2003) ";

std::string MakePacket(const std::string& properties) {
    return GMakeTestXMP("<xmp:MetadataDate>2002</xmp:MetadataDate>" + properties);
}

std::string MakeText(const std::string& info, const std::string& packet, const std::string& streamEntries = "",
                     const std::string& catalogEntries = "") {
    return "1 0 obj << /Type /Catalog /Pages 2 0 R /Metadata 4 0 R " + catalogEntries +
           " >> endobj\n"
           "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
           "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >> endobj\n"
           "4 0 obj << /Type /Metadata /Subtype /XML /Length @ " +
           streamEntries + " >> stream\n" + packet + "\nendstream endobj\n5 0 obj << " + info +
           " >> endobj\ntrailer << /Root 1 0 R /Info 5 0 R >>";
}

std::string Titles(const std::string& standard, const std::string& german) {
    return "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>" + standard + "</rdf:li><rdf:li xml:lang='de'>" + german +
           "</rdf:li></rdf:Alt></dc:title>";
}

std::string List(const std::string& property, const std::string& form, const std::vector<std::string>& items) {
    std::string text = "<" + property + "><rdf:" + form + ">";
    for (const std::string& item : items) text += "<rdf:li>" + item + "</rdf:li>";
    return text + "</rdf:" + form + "></" + property + ">";
}

std::string GetInfo(GODocument& document, const char* key) {
    const GAObject value = document.GetGADoc().GetInfo().ToDict().Get(GNameKey(key));
    if (value.GetType() == GAType::Name) return "/" + std::string(value.ToName().GetName().GetView());
    return value.IsNull() ? "none" : Text(value.ToString().GetText());
}

std::string Replace(std::string text, std::string_view what, std::string_view with) {
    return text.replace(text.find(what), what.size(), with);
}

// As it is stored, but without indentation and with single quotes.
std::string GetPacket(GODocument& document) {
    GBuffer bytes;
    document.GetGADoc().GetCatalog().GetStream(GNameKey("Metadata")).GetStream(false)->Read(bytes, 100000);
    std::string text;
    for (const char c : bytes.GetView()) {
        const size_t last = c == '<' ? text.find_last_not_of(" \t\r\n") : text.npos;
        if (last != text.npos && text[last] == '>') text.resize(last + 1);
        text += c;
    }
    std::ranges::replace(text, '"', '\'');
    return text;
}

std::string AskPoppler(GODocument& document, const std::string& option) {
    return TestCommand("pdfinfo " + option + " " + Text(document.GetPathName())).output;
}

struct SyncCase {
    const char* name;
    std::string info;
    std::string properties;
    const char* key;
    std::string savedInfo;
    // Empty: the property isn't there.
    std::string savedProperties;

    friend void PrintTo(const SyncCase& c, std::ostream* out) { *out << c.name; }
};

const std::string kAuthors = List("dc:creator", "Seq", {"Doe, J", "B"});
const std::string kWords = List("dc:subject", "Bag", {"a, b", "c"});
const std::string kOtherWords = List("dc:subject", "Bag", {"a"}) + "<pdf:Keywords>b c</pdf:Keywords>";

const SyncCase kSyncCases[] = {
    {"NewerPacketSetsInfo", kOlder + std::string("/Title (old)"), Titles("new", "neu"), "Title", "new",
     Titles("new", "neu")},
    {"NewerInfoSetsTheDefaultAlone", kNewer + std::string("/Title (new)"), Titles("old", "old"), "Title", "new",
     Titles("new", "old")},
    {"NewerInfoAddsADefault", kNewer + std::string("/Title (new)"),
     "<dc:title><rdf:Alt><rdf:li xml:lang='de'>alt</rdf:li></rdf:Alt></dc:title>", "Title", "new",
     Titles("new", "alt")},
    {"NewerInfoFillsAnEmptyTitle", kNewer + std::string("/Title (new)"), "<dc:title><rdf:Alt/></dc:title>", "Title",
     "new", ">new</rdf:li></rdf:Alt>"},
    {"OlderInfoFillsAGap", kOlder + std::string("/Creator (c)"), "", "Creator", "c",
     "<xmp:CreatorTool>c</xmp:CreatorTool>"},
    {"OlderPacketFillsAGap", kNewer, "<pdf:Producer>p</pdf:Producer>", "Producer", "p",
     "<pdf:Producer>p</pdf:Producer>"},
    {"ControlCharactersAreSpaces", kOlder + std::string("/Producer (a\\001b)"), "<pdf:Producer>a b</pdf:Producer>",
     "Producer", "a\1b", "<pdf:Producer>a b</pdf:Producer>"},
    {"AccentsMayBeComposedOrNot", kNewer + std::string("/Producer (\\366)"), "<pdf:Producer>o\u0308</pdf:Producer>",
     "Producer", "ö", ">o\u0308<"},
    {"NotationOfATitleLoses", kOlder + std::string("/Title (\\376\\377\\000G\\000o)"),
     Titles("\\376\\377\\000G\\000o", "x"), "Title", "Go", Titles("Go", "x")},
    {"UTF8TakenLetterByLetterLoses", kOlder + std::string("/Title (\\357\\273\\277caf\\303\\251)"),
     Titles("ï»¿caf\uFFFD", "x"), "Title", "café", Titles("café", "x")},
    {"UTF8WithoutItsMarkLosesToo", kOlder + std::string("/Title (\\357\\273\\277caf\\303\\251)"), Titles("cafÃ©", "x"),
     "Title", "café", Titles("café", "x")},
    {"BracketsOfAnEmptyAuthorLose", kOlder + std::string("/Author ()"), List("dc:creator", "Seq", {"()"}), "Author", "",
     "<dc:creator><rdf:Seq><rdf:li/>"},
    {"BracketsFillNoGap", kOlder, "<pdf:Producer>()</pdf:Producer>", "Producer", "none",
     "<pdf:Producer>()</pdf:Producer>"},
    {"BracketsAreNoKeywords", kOlder + std::string("/Keywords (\\(a\\))"), "<pdf:Keywords>\\(a\\)</pdf:Keywords>",
     "Keywords", "(a)", "<pdf:Keywords>(a)</pdf:Keywords>"},
    {"BracketsFillNoKeywords", kOlder, "<pdf:Keywords>()</pdf:Keywords>", "Keywords", "none",
     "<pdf:Keywords>()</pdf:Keywords>"},
    {"JoinedAuthorsAgree", kNewer + std::string("/Author (Doe, J; B)"), kAuthors, "Author", "Doe, J; B", kAuthors},
    {"FirstAuthorAgrees", kNewer + std::string("/Author (Doe, J)"), kAuthors, "Author", "Doe, J", kAuthors},
    {"NewerAuthorReplaces", kNewer + std::string("/Author (C)"), kAuthors, "Author", "C",
     List("dc:creator", "Seq", {"C"})},
    {"BagOfAuthorsStaysOne", kOlder, List("dc:creator", "Bag", {"A", "B"}), "Author", "A",
     List("dc:creator", "Bag", {"A", "B"})},
    {"KeywordsKeepTheirCommas", kOlder, kWords, "Keywords", "\"a, b\",c", kWords},
    {"KeywordsAgreeWithEitherProperty", kOlder + std::string("/Keywords (b c)"), kOtherWords, "Keywords", "b c",
     kOtherWords},
    {"NewerKeywordsReplaceBoth", kNewer + std::string("/Keywords (x; y)"), kOtherWords, "Keywords", "x; y",
     List("dc:subject", "Bag", {"x", "y"})},
    {"SameMomentInAnotherZone", kOlder + std::string("/CreationDate (D:19990101120000Z)"),
     "<xmp:CreateDate>1999-01-01T13:00:00+01:00</xmp:CreateDate>", "CreationDate", "D:19990101120000Z",
     "13:00:00+01:00"},
    {"EmptyDateInventsNone", kNewer + std::string("/CreationDate ()"), "", "CreationDate", "", ""},
    {"UnreadableDateInventsNone", kNewer + std::string("/CreationDate (3/4/2003)"), "", "CreationDate", "3/4/2003", ""},
    {"TrappedIsCopied", "/Trapped /True", "", "Trapped", "/True", "<pdf:Trapped>True</pdf:Trapped>"},
    {"NewerTrappedIsAName", kOlder + std::string("/Trapped /True"), "<pdf:Trapped>False</pdf:Trapped>", "Trapped",
     "/False", ">False<"},
};

class SavedMetadata : public testing::TestWithParam<SyncCase> {};

TEST_P(SavedMetadata, AgreesAndLosesNothing) {
    const SyncCase& test = GetParam();
    GTestDocument document(MakeText(test.info, MakePacket(test.properties)));
    for (int save = 0; save < 2; ++save) {
        document->Save({});
        EXPECT_EQ(GetInfo(*document, test.key), test.savedInfo);
        if (test.savedProperties.empty()) {
            GString unused;
            EXPECT_EQ(document->GetInfoValueFromXMP(GNameKey(test.key), unused), GOXMPStatus::Missing);
        } else {
            EXPECT_THAT(GetPacket(*document), HasSubstr(test.savedProperties));
        }
    }
    EXPECT_FALSE(document->SyncInfoAndXMP());
}

INSTANTIATE_TEST_SUITE_P(, SavedMetadata, testing::ValuesIn(kSyncCases), testing::PrintToStringParamName());

TEST(DocumentMetadata, IsReadByOthersAfterEachKindOfSave) {
    GTestDocument document(GMakePageText(""));
    GADocSaveParams incremental, encrypted;
    incremental.flags = GADocSaveParams::kIncremental;
    encrypted.SetSecuritySettings({.level = 3, .printing = 3, .changes = 6, .copying = 2, .metadata = 1});
    int32_t number = 0;
    for (const GADocSaveParams& params : {GADocSaveParams(), incremental, encrypted, incremental}) {
        const GSharedObject<GOPage> held = document->GetPage(0);
        const std::string title = "世界 " + std::to_string(++number);
        document->SetInfo(GNameKey("Title"), GString(GBuffer(title), GUTF8Encoding::GetGlobal(), true));
        document->Save(params);
        const std::string info = AskPoppler(*document, "-enc UTF-8 -isodates"), packet = AskPoppler(*document, "-meta");
        EXPECT_THAT(info, HasSubstr(title));
        EXPECT_THAT(packet, HasSubstr("\"x-default\">" + title + "<"));
        std::string date;
        std::istringstream(info.substr(info.find("ModDate:") + 8)) >> date;
        ASSERT_THAT(date, HasSubstr("T"));
        EXPECT_THAT(packet, HasSubstr("<xmp:ModifyDate>" + date));
    }
}

TEST(DocumentMetadata, APacketThatWasMarkedAsClearStaysMarked) {
    GTestDocument document(MakeText("", MakePacket(Titles("title", "Titel")), "/Filter [/Crypt]"));
    GADocSaveParams params;
    params.SetSecuritySettings({.level = 3, .printing = 3, .changes = 6, .copying = 2, .metadata = 2});
    document->Save(params);
    EXPECT_THAT(AskPoppler(*document, "-meta"), HasSubstr("Titel"));
}

TEST(DocumentMetadata, WhatTheCallerSetsWinsOverNewerInfo) {
    GTestDocument document(
        MakeText(kNewer + std::string("/Title (t) /Keywords (k) /Author (a) /Trapped /True"), MakePacket("")));
    GODocument second(document->GetGADoc(), false);
    second.GetXMPMetadata(false);
    document->SetXMPValue(GNameKey("Title"), "set");
    document->SetXMPValue(GNameKey("Keywords"), "a, b");
    document->SetXMPValue(GNameKey("Author"), "");
    document->Save({});
    EXPECT_EQ(GetInfo(*document, "Title"), "set");
    EXPECT_EQ(GetInfo(*document, "Keywords"), "a,b");
    EXPECT_EQ(GetInfo(*document, "Author"), "none");
    document->SetInfo(GNameKey("Trapped"), "False");
    EXPECT_EQ(GetInfo(*document, "Trapped"), "/False");
}

TEST(DocumentMetadata, SplitsAuthorsOutsideQuotes) {
    GTestDocument document(GMakePageText(""));
    const GNameKey author("Author");
    document->SetInfo(author, R"("Doe, ""J""" ; Smith,)");
    EXPECT_EQ(GetInfo(*document, "Author"), R"(Doe, "J")");
    GString all;
    EXPECT_EQ(document->GetInfoValueFromXMP(author, all), GOXMPStatus::Found);
    EXPECT_EQ(Text(all), R"("Doe, ""J""",Smith)");

    std::string crowd;
    for (int32_t i = 0; i <= kMaxXMPItems; ++i) crowd += "a,";
    EXPECT_EQ(CodeThrownBy([&] { document->SetInfo(author, crowd.c_str()); }), kGOXMPBadValue);
}

TEST(DocumentMetadata, AnUndoneTitleStaysUndone) {
    GTestDocument document(MakeText("", MakePacket(Titles("old", "alt"))));
    const int32_t step = document->BeginUndoStep();
    document->SetInfo(GNameKey("Title"), "new");
    document->Undo(step);
    document->Save({});
    EXPECT_EQ(GetInfo(*document, "Title"), "old");
    EXPECT_THAT(GetPacket(*document), HasSubstr(Titles("old", "alt")));
}

TEST(DocumentMetadata, APacketThatCannotBeReadKeepsItsBytes) {
    for (const char* filter : {"", "/Filter /FlateDecode", "/Filter /Unheard"}) {
        GTestDocument document(MakeText("", "<x:xmpmeta broken", filter));
        document->SetInfo(GNameKey("Title"), "title");
        document->SetXMPValue(GNameKey("Subject"), "subject");
        EXPECT_THROW(document->GetXMPMetadata(true)->WriteToDocument(document->GetGADoc()), GOSimpleException)
            << filter;
        document->Save({});
        EXPECT_EQ(GetPacket(*document), "<x:xmpmeta broken") << filter;
        EXPECT_EQ(GetInfo(*document, "Title") + GetInfo(*document, "Subject"), "titlesubject") << filter;
    }
}

TEST(DocumentMetadata, AnInfoThatIsNoDictionaryStays) {
    const auto spoil = [](const std::string& text) { return Replace(text, "/Info 5 0 R", "/Info [7]"); };
    GTestDocument document(spoil(MakeText("", MakePacket(""))));
    document->SetInfo(GNameKey("Title"), "title");
    document->Save({});
    EXPECT_EQ(document->GetGADoc().GetInfo().GetType(), GAType::Array);
    EXPECT_THAT(GetPacket(*document), HasSubstr(">title<"));

    GTestDocument hopeless(spoil(MakeText("", "<broken")));
    EXPECT_THROW(hopeless->SetInfo(GNameKey("Title"), "title"), GAExWrongObjectType);
    EXPECT_NO_THROW(hopeless->Save({}));
}

TEST(DocumentMetadata, StaysAsItIsWhereChangesAreForbidden) {
    const GTestModel model;
    const std::string packet = MakePacket(Titles("title", "Titel"));
    const GTestFile file(GMakeTestPdf(MakeText(kOlder, packet)));
    {
        const GADoc readOnly = GADocFactory::Get()->OpenDocument(file.GetPath(), GBuffer(), false);
        GADocSaveParams locked;
        locked.SetSecuritySettings({.level = 3, .printing = 3, .changes = 1, .copying = 2, .metadata = 1});
        locked.SetOwnerPassword("owner");
        GODocument(readOnly, false).Save(locked);
        readOnly.Close();
    }
    GODocument document(file.GetPath());
    EXPECT_EQ(CodeThrownBy([&] { document.SetInfo(GNameKey("Title"), "new"); }), kGOModifyingForbidden);
    GBuffer bytes;
    document.GetXMPMetadata(false)->Serialize(bytes);
    document.Save({});
    EXPECT_EQ(GetInfo(document, "Title"), "none");
    EXPECT_EQ(AskPoppler(document, "-meta"), packet + "\n");
}

TEST(DocumentMetadata, PartsOfVariablePrintBecomeSuspectAndDamageStopsNoSave) {
    const std::string packet = MakePacket("<pdfvtid:GTS_PDFVTVersion>PDF/VT-1</pdfvtid:GTS_PDFVTVersion>");
    GTestDocument document(
        "6 0 obj << /DPartRootNode 7 0 R >> endobj 7 0 obj << /Parent 6 0 R /DPM << /GTS_Managed << /A 1 >> >> >> "
        "endobj " +
        MakeText("", packet, "", "/DPartRoot 6 0 R"));
    document->Save({});
    const GADict part =
        document->GetGADoc().GetCatalog().GetDict(GNameKey("DPartRoot")).GetDict(GNameKey("DPartRootNode"));
    EXPECT_TRUE(part.GetDict(GNameKey("DPM")).Has(GNameKey("GTS_Suspect")));
    EXPECT_THAT(GetPacket(*document), HasSubstr("<pdfvtid:GTS_PDFVTModDate>20"));

    GTestDocument damaged(Replace(MakeText("", packet, "", "/DPartRoot 5"), "/Count 1", ""));
    EXPECT_NO_THROW(damaged->Save({}));
}

TEST(DocumentMetadata, ASaveIsAnnouncedFirstAndMakesNoPacket) {
    struct Receiver : GReceiver<GPair<GODocument*, const GADocSaveParams*>> {
        void OnMessage(int32_t, const GPair<GODocument*, const GADocSaveParams*>& message) override {
            params = message.second;
            hadInfo = message.first->GetGADoc().HasInfo();
        }
        const GADocSaveParams* params = nullptr;
        bool hadInfo = true;
    };
    GTestDocument document(GMakePageText(""));
    Receiver receiver;
    receiver.Subscribe(GOSignalDocumentWillSave);
    const GADocSaveParams params;
    document->Save(params);
    EXPECT_EQ(receiver.params, &params);
    EXPECT_FALSE(receiver.hadInfo);
    EXPECT_EQ(document->GetPrivateXMP(), nullptr);
}

}  // namespace
