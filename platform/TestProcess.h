#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <exception>
#include <utility>

#include "foundation/memory/GNonCopyable.h"

// Runs the procedure in a process of its own, which is gone when this object is. Destructors of the parent's objects
// don't run there.
class TestProcess : GNonCopyable {
  public:
    template <class Procedure>
    explicit TestProcess(Procedure procedure) {
        if (pipe(ready_) != 0) std::terminate();
        id_ = fork();
        if (id_ != 0) return;
        alarm(60);
        procedure(*this);
        _exit(testing::Test::HasFailure());
    }
    ~TestProcess() {
        if (id_ > 0) Kill();
        close(ready_[0]);
        close(ready_[1]);
    }

    pid_t GetID() const { return id_; }
    // The child tells its parent that it has come so far, and stays there.
    void ReportAndWait() const {
        if (write(ready_[1], "", 1) == 1) pause();
    }
    void WaitForReport() const {
        char report;
        EXPECT_EQ(read(ready_[0], &report, 1), 1);
    }
    // As a crash ends it; nothing is tidied up.
    void Kill() {
        kill(id_, SIGKILL);
        waitpid(std::exchange(id_, 0), nullptr, 0);
    }
    bool EndsWell() {
        int status = 0;
        waitpid(std::exchange(id_, 0), &status, 0);
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }

  private:
    pid_t id_;
    int ready_[2];
};
