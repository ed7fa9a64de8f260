#include "foundation/streams/GInStream.h"

#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>
#include <string>

#include "foundation/streams/GBufferedInStreamDecorator.h"
#include "foundation/streams/GBufferedOutStreamDecorator.h"
#include "foundation/streams/GInStreamConnector.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "foundation/streams/GPaddedInStream.h"
#include "foundation/streams/GPartialInStream.h"

static std::string Read(GInStream& stream, int32_t max) {
    GBuffer out("before");
    int32_t count = stream.Read(out, max);
    EXPECT_EQ(count, out.IsEmpty() ? -1 : out.GetLength());
    return std::string(out.GetView());
}

static std::unique_ptr<GInStream> Make(const char* text) {
    return std::make_unique<GMemoryInStream>(GBuffer(text));
}

static std::unique_ptr<GInStream> Connect(const char* first, const char* second, const char* third) {
    std::vector<GStreamSource> parts;
    for (const char* part : {first, second, third}) parts.emplace_back(Make(part));
    return std::make_unique<GInStreamConnector>(std::move(parts));
}

// Every stream over its data keeps the same contract.
struct StreamCase {
    const char* name;
    std::function<std::unique_ptr<GInStream>()> make;
    std::string expected;
    friend void PrintTo(const StreamCase& c, std::ostream* out) { *out << c.name; }
};
class GInStreamContract : public testing::TestWithParam<StreamCase> {};

TEST_P(GInStreamContract, ReadsSkipsClonesAndResets) {
    const std::string& expected = GetParam().expected;
    auto stream = GetParam().make();
    for (int32_t step : {1, 2, 3, 5, 100}) {
        stream->Reset();
        std::string read;
        for (std::string piece; !(piece = Read(*stream, step)).empty();) {
            EXPECT_TRUE(static_cast<int32_t>(piece.size()) == step || read.size() + piece.size() == expected.size());
            read += piece;
        }
        EXPECT_EQ(read, expected);
        EXPECT_EQ(Read(*stream, 1), "");
    }
    for (size_t start = 0; start <= expected.size(); ++start) {
        stream->Reset();
        EXPECT_EQ(Read(*stream, 0), "");
        EXPECT_EQ(stream->Skip(static_cast<int64_t>(start)), static_cast<int64_t>(start));
        auto clone = stream->Clone();
        EXPECT_EQ(Read(*clone, 100), expected.substr(start));
        EXPECT_EQ(Read(*stream, 100), expected.substr(start));
    }
    stream->Reset();
    EXPECT_EQ(stream->Skip(int64_t{1} << 40), static_cast<int64_t>(expected.size()));
}

INSTANTIATE_TEST_SUITE_P(
    Streams, GInStreamContract,
    testing::Values(
        StreamCase{"Memory", [] { return Make("0123456789"); }, "0123456789"},
        StreamCase{"Window", [] { return std::make_unique<GPartialInStream>(Make("0123456789"), 3, 4); }, "3456"},
        StreamCase{"OpenWindow", [] { return std::make_unique<GPartialInStream>(Make("0123456789"), 3, -1); },
                   "3456789"},
        StreamCase{"WindowOverTheEnd", [] { return std::make_unique<GPartialInStream>(Make("0123456789"), 8, 4); },
                   "89"},
        StreamCase{"Padded", [] { return std::make_unique<GPaddedInStream>(Make("01234"), 4, 'x'); }, "01234xxx"},
        StreamCase{"PaddedFull", [] { return std::make_unique<GPaddedInStream>(Make("01234567"), 4, 'x'); },
                   "01234567"},
        StreamCase{"PaddedEmpty", [] { return std::make_unique<GPaddedInStream>(Make(""), 4, 'x'); }, ""},
        StreamCase{"Connected", [] { return Connect("012", "", "3456"); }, "0123456"},
        StreamCase{"ConnectedEmpty", [] { return std::make_unique<GInStreamConnector>(std::vector<GStreamSource>()); },
                   ""},
        StreamCase{"Buffered", [] { return std::make_unique<GBufferedInStreamDecorator>(Make("0123456789"), 4); },
                   "0123456789"}),
    [](const auto& test) { return test.param.name; });

TEST(GPaddedInStream, PadsNoDamage) {
    struct Damaged : GMemoryInStream {
        using GMemoryInStream::GMemoryInStream;
        int32_t Read(GBuffer& out, int32_t max) override {
            const int32_t count = GMemoryInStream::Read(out, max);
            return count > 0 ? count : throw std::runtime_error("damaged");
        }
    };
    GPaddedInStream stream(std::make_unique<Damaged>(GBuffer("01234")), 4, 'x');
    EXPECT_THROW(Read(stream, 8), std::runtime_error);
}

TEST(GMemoryInStream, StepsBack) {
    GMemoryInStream stream(GBuffer("0123456789"));
    EXPECT_EQ(stream.ResetToMark(), -1);
    Read(stream, 3);
    stream.Mark();
    Read(stream, 4);
    EXPECT_EQ(stream.ResetToMark(), 4);
    EXPECT_EQ(Read(stream, 1), "3");
    EXPECT_EQ(stream.Unread(20), 4);
    EXPECT_EQ(Read(stream, 1), "0");
}

TEST(GBufferedInStreamDecorator, StepsBackOverTwoBlocks) {
    GMemoryInStream source(GBuffer("0123456789"));
    GBufferedInStreamDecorator stream(source, 4);
    EXPECT_EQ(stream.Unread(1), 0);
    EXPECT_EQ(stream.ReadByte(), '0');
    EXPECT_EQ(Read(stream, 5), "12345");
    EXPECT_EQ(stream.Unread(5), 5);
    EXPECT_EQ(Read(stream, 3), "123");
    EXPECT_EQ(Read(stream, 100), "456789");
    EXPECT_EQ(stream.Unread(20), 6);
    EXPECT_EQ(stream.Unread(1), 0);
    EXPECT_EQ(Read(stream, 100), "456789");
    EXPECT_EQ(stream.Unread(1), 1);
    EXPECT_EQ(stream.ReadByte(), '9');
    EXPECT_EQ(stream.ReadByte(), -1);
}

TEST(GBufferedInStreamDecorator, ReturnsToTheMark) {
    GMemoryInStream source(GBuffer("0123456789"));
    GBufferedInStreamDecorator stream(source, 4);
    stream.Mark();
    EXPECT_EQ(stream.ResetToMark(), 0);
    EXPECT_EQ(stream.ResetToMark(), -1);
    Read(stream, 3);
    stream.Mark();
    Read(stream, 2);
    stream.ReadByte();
    EXPECT_EQ(stream.ResetToMark(), 3);
    EXPECT_EQ(Read(stream, 3), "345");
    stream.Mark();
    stream.Unread(2);
    EXPECT_EQ(stream.ResetToMark(), -1);
}

namespace {

// Notes each write; fails when told to.
struct Recorder : GOutStream {
    std::string writes;
    bool fails = false;
    int32_t Write(const GBuffer& bytes) override {
        writes += std::string(bytes.GetView()) + "|";
        if (fails) throw std::runtime_error("disk full");
        return bytes.GetLength();
    }
    void Flush() override { writes += "flush"; }
};

}  // namespace

TEST(GBufferedOutStreamDecorator, CollectsSmallWrites) {
    Recorder target;
    {
        GBufferedOutStreamDecorator stream(target, 10);
        for (const char* text : {"abc", "defghi", "j", "a long text of its own", "rest"}) stream.Write(text);
    }
    EXPECT_EQ(target.writes, "abcdefghij|a long text of its own|rest|flush");
}

TEST(GBufferedOutStreamDecorator, FailsOnceAndOnlyWhereItCanBeTold) {
    Recorder target;
    target.fails = true;
    {
        GBufferedOutStreamDecorator stream(target, 10);
        stream.Write("abc");
        EXPECT_THROW(stream.Flush(), std::runtime_error);
        stream.Write("lost");
    }
    EXPECT_EQ(target.writes, "abc|lost|");
}
