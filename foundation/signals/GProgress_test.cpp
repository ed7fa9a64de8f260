#include "foundation/signals/GProgress.h"

#include <gtest/gtest.h>

#include <thread>

#include "foundation/messages/GException.h"

namespace {

struct Recorder : GProgressCallback {
    explicit Recorder(std::string& record) : GProgressCallback(100), reports(record) {}
    void Report(int32_t value) override { reports += std::to_string(value) + " "; }
    std::string& reports;
};

}  // namespace

TEST(GProgress, AddsUpNestedSteps) {
    GDefaultProgressCenter center;
    std::string reports;
    center.SetCallback(std::make_unique<Recorder>(reports));
    auto step = [&](double weight) {
        center.Begin(weight);
        center.End();
    };
    EXPECT_EQ(center.GetProgress(), 1);
    center.Begin(1);
    step(0.2);
    center.Begin(0.5);
    step(0.4);
    EXPECT_DOUBLE_EQ(center.GetProgress(), 0.4);
    std::thread([&] {
        EXPECT_EQ(center.GetProgress(), 1);
        center.Begin(1);
        EXPECT_EQ(center.GetProgress(), 0);
    }).join();
    step(0.01);
    step(0.01);
    center.End();
    step(0.9);
    EXPECT_EQ(center.GetProgress(), 1);
    EXPECT_EQ(reports, "20 40 41 70 100 ");
}

TEST(GProgress, AbortsAtTheNextStep) {
    GDefaultProgressCenter center;
    center.RequestAbort();
    EXPECT_THROW(center.Begin(1), GAbortException);
    EXPECT_NO_THROW(center.Begin(1));
    center.End();
}
