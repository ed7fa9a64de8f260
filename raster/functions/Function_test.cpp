#include <gtest/gtest.h>

#include <string>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/text/GString.h"
#include "raster/functions/FunctionType4.h"

namespace GraphicsTools {
namespace {

// The text of what the action throws, or none.
template <class Action>
std::string FailureOf(Action action) {
    try {
        action();
    } catch (const Exception& failure) {
        const GBuffer text = failure.GetMessageText().GetBytes();
        return std::string(text.GetData(), static_cast<size_t>(text.GetLength()));
    }
    return {};
}

TEST(FunctionType0, InterpolatesOneInput) {
    FunctionType0 f;
    f.inputs = f.outputs = 1;
    f.domain = {0, 1}, f.range = {0, 1}, f.size = {2}, f.samples = {0, 1};
    f.Validate();
    double y;
    for (const auto& [x, wanted] : {std::pair{0.25, 0.25}, {1.0, 1.0}, {7.0, 1.0}, {-1.0, 0.0}}) {
        f.Evaluate(x, &y);
        EXPECT_DOUBLE_EQ(y, wanted);
    }
    f.decode = {1, 0};
    f.Validate();
    f.Evaluate(0.25, &y);
    EXPECT_DOUBLE_EQ(y, 0.75);
}

TEST(FunctionType0, SplinesPassThroughTheirSamples) {
    FunctionType0 f;
    f.inputs = 1, f.outputs = 2, f.order = 3;
    f.domain = {0, 4}, f.range = {0, 1, 0, 1}, f.size = {5};
    f.samples = {0, 1, 0.5, 0, 0.25, 0.5, 1, 0.125, 0, 0.75};
    f.Validate();
    double y[2];
    for (int i = 0; i < 5; ++i) {
        f.Evaluate(i, y);
        EXPECT_NEAR(y[0], f.samples[static_cast<size_t>(2 * i)], 1e-12);
        EXPECT_NEAR(y[1], f.samples[static_cast<size_t>(2 * i + 1)], 1e-12);
    }
    f.Evaluate(0.5, y);
    EXPECT_GT(y[0], 0.25);  // bends towards the peak
}

// x * y is linear in each input, which both orders reproduce.
TEST(FunctionType0, InterpolatesAGrid) {
    for (const int32_t order : {1, 3}) {
        FunctionType0 f;
        f.inputs = 2, f.outputs = 1, f.order = order;
        f.domain = {0, 4, 0, 4}, f.range = {0, 16}, f.size = {5, 5};
        for (int y = 0; y < 5; ++y) {
            for (int x = 0; x < 5; ++x) f.samples.push_back(x * y / 16.0);
        }
        f.Validate();
        const double in[] = {1.5, 2.25};
        double out;
        f.Evaluate(in, &out);
        EXPECT_NEAR(out, 1.5 * 2.25, 1e-9);
        // Splines go through the whole grid for every value.
        if (order == 1) continue;
        const GWorkBudget budget(24, 24, 24);
        EXPECT_THROW(f.Evaluate(in, &out), GSimpleException);
    }
}

TEST(FunctionType0, RefusesWhatDoesNotFit) {
    FunctionType0 f;
    f.inputs = f.outputs = 1;
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Type 0 function data missing");
    f.domain = {0, 1}, f.range = {0, 1}, f.size = {3}, f.samples = {0, 1};
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Inconsistent type 0 function data");
    f.size = {0};
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Inconsistent type 0 function data");
    f.size = {2}, f.order = 2;
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Invalid type 0 function order");
}

TEST(FunctionType2, LooksPowersUp) {
    FunctionType2 f;
    f.domain = {0, 1}, f.exponent = 2;
    f.Validate();
    double y;
    f.Evaluate(0.5, &y);
    EXPECT_DOUBLE_EQ(y, 0.25);
    f.Evaluate(0.5 + 1.0 / 1024, &y);
    EXPECT_DOUBLE_EQ(y, (0.25 + 257.0 * 257 / 512 / 512) / 2);
    f.domain = {1, 1};  // a single point
    f.Validate();
    f.Evaluate(5, &y);
    EXPECT_DOUBLE_EQ(y, 1);
    f.c0 = {0, 0};
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Inconsistent type 2 function data");
}

FunctionPtr Constant(double value) {
    auto f = std::make_shared<FunctionType2>();
    f->domain = {0, 1}, f->c0 = f->c1 = {value};
    f->Validate();
    return f;
}

TEST(FunctionType3, ChoosesIntervals) {
    FunctionType3 f;
    f.domain = {0, 1}, f.bounds = {0, 0.5, 1}, f.encode = {0, 1, 0, 1, 0, 1, 0, 1};
    f.functions = {Constant(1), Constant(2), Constant(3), Constant(4)};
    f.Validate();
    EXPECT_EQ(f.bounds, std::vector<double>{0.5});  // no interval without a width is left
    double y;
    for (const auto& [x, wanted] : {std::pair{0.0, 2.0}, {0.49, 2.0}, {0.5, 3.0}, {1.0, 3.0}}) {
        f.Evaluate(x, &y);
        EXPECT_EQ(y, wanted) << x;
    }
    f.functions = {Constant(1), Constant(2), Constant(3)}, f.encode.resize(6), f.bounds = {0.6, 0.4};
    EXPECT_EQ(FailureOf([&] { f.Validate(); }), "Invalid Bounds array in type 3 function");
}

TEST(FunctionType3, RefusesEndlessChains) {
    FunctionPtr top = Constant(1);
    const auto stitchOnce = [&] {
        auto next = std::make_shared<FunctionType3>();
        next->domain = next->encode = {0, 1}, next->functions = {top};
        next->Validate();
        top = next;
    };
    for (int32_t i = 0; i < kMaxNestedFunctions; ++i) stitchOnce();
    EXPECT_THROW(stitchOnce(), Exception);
}

std::vector<double> RunProgram(const char* program, double x, int32_t outputs) {
    FunctionType4 f;
    f.SetProgram(program);
    f.inputs = 1, f.outputs = outputs, f.domain = {-1000, 1000};
    for (int32_t i = 0; i < outputs; ++i) f.range.insert(f.range.end(), {-1000, 1000});
    f.Validate();
    std::vector<double> out(static_cast<size_t>(outputs));
    f.Evaluate(x, out.data());
    return out;
}

TEST(FunctionType4, ComputesWhatProgramsSay) {
    const struct {
        const char* program;
        double x;
        std::vector<double> wanted;
    } kCases[] = {
        {"{ 2 mul }", 0.25, {0.5}},
        {"{ dup 0.5 gt { pop 1 } { 0 exch sub } ifelse }", 0.75, {1}},
        {"{ dup 0.5 gt { pop 1 } { 0 exch sub } ifelse }", 0.25, {-0.25}},
        {"{ pop 7 2 idiv 7 2 mod -7 2 mod }", 0, {3, 1, -1}},
        {"{ pop -1.5 cvi 1.5 cvi -2.5 round 2.5 round }", 0, {-1, 1, -3, 3}},
        {"{ pop 2.1 ceiling -2.1 floor -2.1 truncate }", 0, {3, -3, -2}},
        {"{ pop 0 -1 atan 0 1 atan -1 0 atan }", 0, {180, 0, 270}},
        {"{ pop 1 2 3 3 1 roll }", 0, {3, 1, 2}},
        {"{ pop 1 2 3 3 -1 roll }", 0, {2, 3, 1}},
        {"{ pop 1 2 3 2 copy }", 0, {1, 2, 3, 2, 3}},
        {"{ pop 1 2 3 2 index }", 0, {1, 2, 3, 1}},
        {"{ pop 12 10 and 12 10 or 12 10 xor 5 not }", 0, {8, 14, 6, -6}},
        {"{ pop 1 3 bitshift 16 -2 bitshift 1 99 bitshift }", 0, {8, 4, 0}},
        {"{ pop 2 9 exp 9 sqrt 100 log 30 sin 60 cos }", 0, {512, 3, 2, 0.5, 0.5}},
        {"{ pop true false and 1 1.0 eq 1 2 ge }", 0, {0, 1, 0}},
        {"% half\n{ pop .5 +3 - -.5 }", 0, {0.5, 3, 0, -0.5}},
        {"1 add", 1, {2}},
        {"{ pop -2147483648 -1 idiv 1000000 div -2147483648 -1 mod }", 0, {-1000, 0}},
        {"{ 0 1 roll }", 4, {4}},
    };
    for (const auto& test : kCases) {
        const auto result = RunProgram(test.program, test.x, static_cast<int32_t>(test.wanted.size()));
        for (size_t i = 0; i < result.size(); ++i) EXPECT_NEAR(result[i], test.wanted[i], 1e-12) << test.program;
    }
}

TEST(FunctionType4, SaysWhyProgramsFail) {
    std::string hundred = "{";
    for (int i = 0; i < 100; ++i) hundred += " 1";
    hundred += " }";
    const std::string braces(1'000'000, '{');
    const struct {
        const char *program, *error;
    } kCases[] = {
        {"{ pop 7 0 idiv }", "rangecheck error"},
        {"{ pop 0 0 atan }", "rangecheck error"},
        {"{ pop 1.0 2 mod }", "typecheck error"},
        {"{ pop pop }", "stack underflow"},
        {hundred.c_str(), "stack overflow"},
        {"{ 1 2 add", "syntax error"},
        {"{ 1 2 foo }", "syntax error"},
        {"{ 1.2.3 }", "syntax error"},
        {"{ 1 ADD }", "syntax error"},
        {braces.c_str(), "syntax error"},
        // Procedures that run themselves, once and twice.
        {"{ pop { dup true exch if } dup true exch if }", "stack overflow"},
        {"{ pop { dup true exch if dup true exch if } dup true exch if }", "stack overflow"},
    };
    for (const auto& test : kCases) {
        EXPECT_EQ(FailureOf([&] { RunProgram(test.program, 0, 1); }),
                  "Error in type 4 function evaluation: " + std::string(test.error))
            << std::string(test.program).substr(0, 80);
    }
    EXPECT_EQ(FailureOf([] { RunProgram("{ 1 2 }", 0, 1); }), "Wrong number of outputs in Type 4 function");
}

}  // namespace
}  // namespace GraphicsTools
