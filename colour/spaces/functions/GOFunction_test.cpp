#include "colour/spaces/functions/GOFunction.h"

#include <gtest/gtest.h>

#include <clocale>

#include "colour/spaces/GTestColors.h"
#include "colour/spaces/functions/GOFunctionType0.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "foundation/GLimits.h"

namespace {

struct Case {
    const char* name;
    std::string function;
    GArray<double> in;
    // What comes out, or the code of the failure.
    const char* out;
    int32_t error = 0;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

std::string Evaluate(GOFunction& function, const GArray<double>& in) {
    GArray<double> out;
    function.Evaluate(in, out);
    return GPrintNumbers(out);
}

class FunctionTest : public testing::TestWithParam<Case> {};

// Twice: a function that failed once must fail again, not work with what was read of it.
TEST_P(FunctionTest, GivesThese) {
    const Case& test = GetParam();
    GTestObject object(
        test.function,
        "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n"
        "7 0 obj << /FunctionType 3 /Domain [0 1] /Bounds [] /Encode [0 1] /Functions [8 0 R] >> endobj\n"
        "8 0 obj << /FunctionType 3 /Domain [0 1] /Bounds [] /Encode [0 1] /Functions [7 0 R] >> endobj");
    for (int use = 0; use < 2; ++use) {
        try {
            EXPECT_EQ(Evaluate(*object.GetFunction(), test.in), test.out);
        } catch (const GException& exception) {
            EXPECT_EQ(exception.GetCode(), test.error);
        }
    }
}

// Samples of the bytes 00 80 ff 40.
std::string Sampled(const std::string& entries) {
    return "<< /FunctionType 0 " + entries + " /Filter /ASCIIHexDecode /Length @ >> stream\n0080ff40>\nendstream";
}

constexpr char kLinear[] = "/Domain [0 1] /Range [0 1] /Size [4] /BitsPerSample 8";
constexpr int32_t kMalformed = 1000000;

INSTANTIATE_TEST_SUITE_P(
    Sampled, FunctionTest,
    testing::Values(
        Case{"AtSample", Sampled(kLinear), {2 / 3.0}, "1"}, Case{"Between", Sampled(kLinear), {1 / 6.0}, "0.251"},
        Case{"AtEnd", Sampled(kLinear), {7}, "0.251"},
        Case{"SizeAsNumber", Sampled("/Domain [0 1] /Range [0 1] /Size 4 /BitsPerSample 8"), {1}, "0.251"},
        Case{"FourBits", Sampled("/Domain [0 1] /Range [0 15] /Size [8] /BitsPerSample 4"), {2 / 7.0}, "8"},
        Case{"TwelveBits", Sampled("/Domain [0 1] /Range [0 4095] /Size [2] /BitsPerSample 12"), {1}, "255"},
        Case{"Decoded", Sampled(std::string(kLinear) + " /Decode [1 0]"), {0}, "1"},
        Case{"TwoInputs", Sampled("/Domain [0 1 0 1] /Range [0 1] /Size [2 2] /BitsPerSample 8"), {0, 1}, "1"},
        Case{"MissingSamplesAreZero", Sampled("/Domain [0 1] /Range [0 1] /Size [9] /BitsPerSample 8"), {1}, "0"},
        Case{"TooFewInputs",
             Sampled("/Domain [0 1 0 1] /Range [0 1] /Size [2 2] /BitsPerSample 8"),
             {1},
             "",
             kMalformed},
        Case{"NoRange", Sampled("/Domain [0 1] /Size [4] /BitsPerSample 8"), {1}, "", kMalformed},
        Case{"NoSize", Sampled("/Domain [0 1] /Range [0 1] /BitsPerSample 8"), {1}, "", kMalformed},
        Case{"SizeZero", Sampled("/Domain [0 1] /Range [0 1] /Size [0] /BitsPerSample 8"), {1}, "", kMalformed},
        Case{"HugeGrid",
             Sampled("/Domain [0 1 0 1 0 1] /Range [0 1] /Size [65536 65536 4] /BitsPerSample 8"),
             {1, 1, 1},
             "",
             kMalformed},
        Case{"NoBits", Sampled("/Domain [0 1] /Range [0 1] /Size [4] /BitsPerSample 0"), {1}, "", kMalformed}),
    testing::PrintToStringParamName());

std::string Stitched(const std::string& entries) {
    return "<< /FunctionType 3 /Domain [0 1] " + entries + " >>";
}

constexpr char kTwoParts[] = "/Functions [6 0 R 6 0 R] /Bounds [0.5] /Encode [0 1 1 0]";

INSTANTIATE_TEST_SUITE_P(
    ExponentialAndStitched, FunctionTest,
    testing::Values(
        Case{"Linear", "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0] /C1 [1 0.5 0] >>", {0.25}, "0.25 0.125 0"},
        Case{"Power", "<< /FunctionType 2 /Domain [0 1] /N 2 >>", {0.5}, "0.25"},
        Case{"TwoInputsForOne", "<< /FunctionType 2 /Domain [0 1] /N 2 >>", {0.5, 0.5}, ""},
        Case{"ShortRange", "<< /FunctionType 2 /Domain [0 1] /N 1 /C1 [4 4] /Range [0 1] >>", {1}, "1 4"},
        Case{"NotANumber", "<< /FunctionType 2 /Domain [-1 1] /N 0.5 /Range [0.25 1] >>", {-1}, "0.25"},
        Case{"ShortDomain", "<< /FunctionType 2 /Domain [0] /N 1 >>", {0.25}, "", kMalformed},
        Case{"FirstPart", Stitched(kTwoParts), {0.25}, "0.5"}, Case{"OnBound", Stitched(kTwoParts), {0.5}, "1"},
        Case{"LastPartBackwards", Stitched(kTwoParts), {1}, "0"},
        Case{"PartWithoutWidth", Stitched("/Functions [6 0 R 6 0 R] /Bounds [1] /Encode [0 1 0.5 0]"), {1}, "0.5"},
        Case{"NoEncode", Stitched("/Functions [6 0 R] /Bounds []"), {1}, "", kMalformed},
        Case{"ShortBounds", Stitched("/Functions [6 0 R 6 0 R] /Bounds [] /Encode [0 1 0 1]"), {1}, "", kMalformed},
        Case{"NoParts", Stitched("/Functions [] /Bounds [] /Encode []"), {1}, "", kMalformed},
        Case{"PartsInOneAnother", Stitched("/Functions [7 0 R] /Bounds [] /Encode [0 1]"), {1}, "", kMalformed},
        Case{"Itself", Stitched("/Functions [5 0 R] /Bounds [] /Encode [0 1]"), {1}, "", kMalformed}),
    testing::PrintToStringParamName());

// Programs for one input between -100 and 100.
struct Program {
    const char* text;
    double in;
    const char* out;
    int outputs = 1;
};

std::string Calculator(const std::string& program, int outputs = 1) {
    std::string range;
    for (int i = 0; i < outputs; ++i) range += "-1000 1000 ";
    return "<< /FunctionType 4 /Domain [-100 100] /Range [" + range + "] /Length @ >> stream\n" + program +
           "\nendstream";
}

TEST(Calculator, RunsPrograms) {
    const Program programs[] = {
        {"{ 2 mul }", 0.4, "0.8"},
        {"{ }", 700, "100"},
        {"{ dup 0.5 gt { pop 1 } { pop 0 } ifelse }", 0.75, "1"},
        {"{ dup 0.5 gt { pop 1 } { pop 0 } ifelse }", 0.5, "0"},
        {"{ dup 1 eq { pop 5 } if }", 1, "5"},
        {"{ dup 1 eq { pop 5 } if }", 2, "2"},
        {"{ 0 div }", 1, "0"},
        {"{ 1 2 3 3 1 roll }", 0, "3 1 2", 3},
        {"{ 1 2 3 3 -1 roll }", 0, "2 3 1", 3},
        {"{ 1 2 3 3 -2147483648 roll }", 0, "3 1 2", 3},
        {"{ 7 8 9 2 copy }", 0, "7 8 9 8 9", 5},
        {"{ 7 8 9 2 index exch }", 0, "8 7 9", 3},
        {"{ 5 3 idiv -5 3 mod 5 0 idiv }", 0, "1 -2 0", 3},
        {"{ 1 -1 bitshift -8 -1 bitshift 3 2 bitshift }", 0, "0 -4 12", 3},
        {"{ 0 1 atan -1 0 atan }", 0, "0 270", 2},
        {"{ 2.5 round -2.5 round -1.7 round }", 0, "3 -2 -2", 3},
        {"{ 90 sin 180 cos 4 sqrt 100 log }", 0, "1 -1 2 2", 4},
        {"{ -1.5 truncate -1.5 floor -1.5 ceiling -3 abs }", 0, "-1 -2 -1 3", 4},
        {"{ 12 10 and 12 10 or 12 10 xor 5 not }", 0, "8 14 6 -6", 4},
        {"{ true false or 1 1.0 eq and }", 0, "1"},
        {"{ 2147483647 1 add 0 lt }", 0, "1"},
        {"{ -2147483648 -1 idiv 0 lt }", 0, "1"},
        {"{ -1 ln }", 0, "-1000"},
        {"{ 12%c\n3 1e5 .5 +2 1.5e1 }", 0, "123 1 0.5 2 15", 5},
    };
    for (const Program& program : programs) {
        GTestObject object(Calculator(program.text, program.outputs));
        EXPECT_EQ(Evaluate(*object.GetFunction(), {program.in}), program.out) << program.text;
    }
}

TEST(Calculator, RefusesPrograms) {
    std::string deep, large = "{ ";
    for (int i = 0; i < 100'000; ++i) deep += "{ ";
    for (int i = 1; i < 31; ++i) large += "dup dup " + std::to_string(1 << i) + " copy ";
    for (const std::string& program :
         {std::string("2 mul"), std::string("{ add2 }"), std::string("{ if }"), std::string("{ { } }"),
          std::string("{ 2 mul"), std::string("{ add }"), std::string("{ 1.5 not }"), std::string("{ 5 index }"),
          std::string("{ 5 1 roll }"), std::string("{ pop }"), deep, large + "}"}) {
        GTestObject object(Calculator(program));
        for (int use = 0; use < 2; ++use) {
            try {
                Evaluate(*object.GetFunction(), {1});
                ADD_FAILURE() << program.substr(0, 40);
            } catch (const GException& exception) {
                EXPECT_EQ(exception.GetCode(), 1122000) << program.substr(0, 40);
            }
        }
    }
}

// A small file can name 2^40 parts.
TEST(StitchedFunction, CountsItsParts) {
    std::string levels;
    for (int i = 6; i < 46; ++i) {
        const std::string next = std::to_string(i + 1) + " 0 R ";
        levels += std::to_string(i) + " 0 obj " +
                  Stitched("/Functions [" + next + next + "] /Bounds [0.5] /Encode [0 1 0 1]") + " endobj\n";
    }
    GTestObject object("6 0 R", levels + "46 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj");
    GArray<double> out;
    EXPECT_THROW(GOObjectFactory::Get()->GetFunction(object.Get())->Evaluate({1}, out), GAExWrongObjectType);
}

// Used from the innermost outwards, no call has more than one level to load.
TEST(StitchedFunction, CountsLevelsThatAreLoadedAlready) {
    std::string levels = "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 >> endobj\n", list;
    for (int i = 7; i <= 7 + kMaxNestedFunctions; ++i) {
        levels += std::to_string(i) + " 0 obj " +
                  Stitched("/Functions [" + std::to_string(i - 1) + " 0 R] /Bounds [] /Encode [0 1]") + " endobj\n";
        list += std::to_string(i) + " 0 R ";
    }
    GTestObject object("[" + list + "]", levels);
    const auto get = [&](int32_t i) { return GOObjectFactory::Get()->GetFunction(object.Get().ToArray().Get(i)); };
    for (int32_t i = 0; i < kMaxNestedFunctions; ++i) EXPECT_EQ(Evaluate(*get(i), {1}), "1");
    GArray<double> out;
    EXPECT_THROW(get(kMaxNestedFunctions)->Evaluate({1}, out), GAExWrongObjectType);
}

TEST(ExponentialFunction, TakesAnotherNumberOfOutputs) {
    GTestObject object("<< /FunctionType 2 /Domain [0 1] /N 1 >>");
    GOFunction& function = *object.GetFunction();
    EXPECT_FALSE(function.SetOutputCount(0));
    EXPECT_TRUE(function.SetOutputCount(3));
    EXPECT_EQ(Evaluate(function, {1}), "1 0 0");
    EXPECT_EQ(GPrintNumbers(GOReadNumbers(object.Get().ToDict().GetArray(GNameKey("C1")))), "1 0 0");
}

TEST(SampledFunction, IsWrittenAndReadAgain) {
    GTestObject object("<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 1] /C1 [1 0] /Range [0 1 0 1] >>");
    GSampledFunction samples(*object.GetFunction(), 3);
    const GADoc doc = object.GetDocument().GetGADoc();
    GOFunction* written = GOObjectFactory::Get()->CreateSampledFunction(doc, samples);
    EXPECT_EQ(written, GOObjectFactory::Get()->GetFunction(written->GetPDFObject()));
    GOFunctionType0 read(written->GetPDFObject());
    EXPECT_EQ(GPrintNumbers(read.GetSampleValues()), "0 255 127 127 255 0");
    EXPECT_EQ(Evaluate(read, {1}), "1 0");
}

}  // namespace
