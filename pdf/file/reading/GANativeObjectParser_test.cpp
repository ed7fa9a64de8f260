#include "pdf/file/reading/GANativeObjectParser.h"

#include <gtest/gtest.h>

#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using std::string_view_literals::operator""sv;

// The object as it would be written, in which every value begins with a separator of its own.
std::string Parse(std::string_view text) {
    const GBuffer bytes = GBuffer::Borrow(text.data(), static_cast<int32_t>(text.size()));
    GMemoryInStream input(bytes);
    GBuffer written;
    GMemoryOutStream out(written);
    GANativeObjectParser(input).Parse()->WriteObject(out, nullptr, nullptr);
    std::string result(written.GetView());
    std::replace(result.begin(), result.end(), '\r', '|');
    return result;
}

struct Case {
    std::string_view text;
    std::string_view written;
};

// Too long for some readers in hexadecimal form, so it is written in the other.
const std::string kLongHex = "<" + std::string(2 * 65536, '4') + ">";
const std::string kLongString = " (" + std::string(65536, 'D') + ")";

TEST(GANativeObjectParser, ReadsObjects) {
    const Case cases[] = {
        {"+.5", " 0.5"},
        {"-.5 ", " -0.5"},
        {"5.", " 5"},
        {"+5", " 5"},
        {"1.2.3", " 1.2"},
        {"000000000000000000000012.50", " 12.5"},
        {"true", " true"},
        {"null", " null"},
        {" % a comment (\r\n false", " false"},
        {"/A#42#2", " /AB#232"},
        {"/#", " /#23"},
        {"/a{", " /a"},
        {"/ 1", " /"},
        {"(a(b)c)", " (a\\(b\\)c)"},
        {"(a\\)b)", " (a\\)b)"},
        {"(\\101\\1012)", " (AA2)"},
        {"(\\777)", " (\xFF)"},
        {"(a\\\nb)", " (ab)"},
        {"(a\\\r\nb)", " (ab)"},
        {"(a\r\nb\rc)", " (a\nb\nc)"},
        {"(\\q\\n)", " (q\n)"},
        {"<41 42 4>", " <414240>"},
        {"<>", " <>"},
        {kLongHex, kLongString},
        {"[1 2 0 R 3]", "|[ 1 2 0 R 3|]"},
        {"[1 2 3 R 4 5]", "|[ 1 2 3 R 4 5|]"},
        {"[1 2\r\n\t R]", "|[ 1 2 R|]"},
        {"<< /A 1 /A 2 >>", "|<< /A 2|>>"},
        {"<< /A 1 /A null >>", "|<<|>>"},
        {"<</A[[]<</B(x)>>]>>", "|<< /A|[|[|]|<< /B (x)|>>|]|>>"},
        {"<< /A /Arial Unicode MS /B 1 >>", "|<< /A /Arial /B 1|>>"},
        // Streams that a program wrote inside a dictionary.
        {"<< /A << /Length 0 >> stream\nendstream >>", "|<< /A|<< /Length 0|>>|>>"},
        {"7 0 obj << /A 1 >> endobj", "|7 0 obj|<< /A 1|>>|endobj"},
        {"7 65535 obj 5 endobj", "|7 65535 obj|5|endobj"},
        {"7 0 obj null endobj", " null"},
        // Nobody looks at what follows.
        {"5 )", " 5"},
        {"[] \v", "|[|]"},
    };
    for (const Case& c : cases) EXPECT_EQ(Parse(c.text), c.written) << c.text;
}

TEST(GANativeObjectParser, RefusesWhatIsNoObject) {
    const std::string nested(100000, '[');
    for (const std::string_view text : {""sv,
                                        "--3"sv,
                                        "+-3"sv,
                                        "."sv,
                                        "-"sv,
                                        "(abc"sv,
                                        "<4G>"sv,
                                        "<41"sv,
                                        "[5 R]"sv,
                                        "[1 2"sv,
                                        "<< /A >>"sv,
                                        "<< 1 2 >>"sv,
                                        "<< /A 1 endobj /B 2 >>"sv,
                                        "<< /A 1"sv,
                                        "]"sv,
                                        ">"sv,
                                        "1 0 obj endobj"sv,
                                        "[1 0 obj 5]"sv,
                                        "\v5"sv,
                                        "tru"sv,
                                        "%"sv,
                                        std::string_view(nested)}) {
        EXPECT_THROW(Parse(text), GASimpleException) << text.substr(0, 20);
    }
}

// Reads one byte at a time, so that every token goes across a boundary.
class TricklingStream : public GInStream {
  public:
    explicit TricklingStream(std::string_view text) : text_(text) {}
    std::unique_ptr<GInStream> Clone() override { return std::make_unique<TricklingStream>(*this); }
    int32_t Read(GBuffer& out, int32_t) override {
        out = GBuffer(text_.substr(at_, 1));
        if (out.IsEmpty()) return -1;
        ++at_;
        return 1;
    }
    void Reset() override { at_ = 0; }

  private:
    std::string_view text_;
    size_t at_ = 0;
};

TEST(GANativeObjectParser, FindsTheDataOfStreams) {
    for (const char* const keyword : {"stream\r\n", "stream  \n", "stream\r", "stream\t\n", "stream"}) {
        const std::string text = "12 3 obj << /Length 5 /N 12 0 R >>\r\n" + std::string(keyword) + "hello endstream";
        TricklingStream input(text);
        GANativeObjectParser parser(input);
        const GSharedObject<GAObjectNativeImp> object = parser.Parse();
        ASSERT_EQ(object->GetType(), GAType::Stream);
        EXPECT_EQ(object->GetObjectNumber(), 12);
        EXPECT_EQ(parser.GetHeader().generation, 3);
        GBuffer data;
        GAStream(object->AsStream()).GetStream(false)->Read(data, 1);
        EXPECT_EQ(data, "h") << keyword;
    }
}

TEST(GANativeObjectParser, TellsAReferenceFromItsHeader) {
    const GBuffer text("5 0 obj 6 1 R endobj");
    GMemoryInStream input(text);
    GANativeObjectParser parser(input);
    const GSharedObject<GAObjectNativeImp> object = parser.Parse();
    EXPECT_EQ(parser.GetHeader().GetNumber(), 5u);
    EXPECT_EQ(object->GetID(), (GAObjectID{6, 1}));
}

}  // namespace
