#include "foundation/messages/GException.h"

#include <gtest/gtest.h>

#include <thread>

#include "foundation/messages/GExceptionContext.h"
#include "foundation/messages/GExceptionHandler.h"
#include "foundation/messages/GLocalizedString.h"
#include "foundation/messages/GStringTables.h"
#include "platform/files/GPathName.h"

namespace {

class GExceptionTest : public testing::Test {
  protected:
    void SetUp() override { GRegisterFoundationStrings(); }
    void TearDown() override { GStringTablesTerminate(); }
};

}  // namespace

TEST_F(GExceptionTest, TellsWhatTheThreadWasDoing) {
    GString outer = "outer";
    GPathName from("/a");
    GPathName to("/b");
    GExceptionContextScope first(outer);
    GExceptionContextScope second(40075, from, to);
    GException exception = GSimpleException(40012);
    GExceptionContext::Pop();
    EXPECT_EQ(exception.GetMessageText(), "File is locked");
    EXPECT_EQ(exception.GetFullMessageText(), "Moving /a to /b: File is locked");
    EXPECT_EQ(GCustomException(40012, "mine").GetFullMessageText(), "outer: mine");
    EXPECT_EQ(GMemoryException().GetFullMessageText(), "Out of memory");
    std::thread([] { EXPECT_EQ(GAbortException().GetFullMessageText(), "Action has been canceled"); }).join();
    GExceptionContext::PushString(outer);
}

TEST_F(GExceptionTest, WithoutContextOnlyTheMessage) {
    GExceptionContext::Pop();
    EXPECT_EQ(GSimpleException(40012).GetFullMessageText(), "File is locked");
}

namespace {

struct Recorder : GExceptionHandler {
    std::string calls;
    void HandleCurrentException() override { GHandleCurrentException(*this); }
    void OnException(GException&) override { calls += "general "; }
    void OnMemoryException(GMemoryException&) override { calls += "memory "; }
    void OnSimpleException(GSimpleException&) override { calls += "simple "; }

    template <class E>
    void Handle(const E& exception) {
        try {
            throw exception;
        } catch (...) {
            HandleCurrentException();
        }
    }
};

}  // namespace

TEST_F(GExceptionTest, ReachesTheOperationOfItsKind) {
    Recorder recorder;
    recorder.Handle(GMemoryException());
    recorder.Handle(GSimpleException(kErrorInvalidData));
    recorder.Handle(GCustomException(kErrorGeneral, "x"));
    EXPECT_THROW(recorder.Handle(GAbortException()), GAbortException);
    EXPECT_THROW(recorder.Handle(std::logic_error("x")), std::logic_error);
    EXPECT_EQ(recorder.calls, "memory simple general ");
}
