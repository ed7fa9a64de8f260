#pragma once

#include <jpeglib.h>

#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <exception>

#include "foundation/messages/GException.h"

// libjpeg leaves a failed call by a jump, and its frames know nothing of exceptions and destructors. So its calls run
// in steps that hold nothing but such calls and plain values, and what goes wrong in a callback is kept, jumped over
// libjpeg and thrown on this side.
//
// The codec's state derives from this class; client_data of the libjpeg record points to it.
class GJPEGErrors {
  public:
    GJPEGErrors() {
        jpeg_std_error(&manager_);
        manager_.error_exit = [](j_common_ptr jpeg) { static_cast<GJPEGErrors*>(jpeg->client_data)->Leave(); };
        manager_.emit_message = [](j_common_ptr, int) {};
        manager_.output_message = [](j_common_ptr) {};
    }
    GJPEGErrors(const GJPEGErrors&) = delete;
    GJPEGErrors& operator=(const GJPEGErrors&) = delete;

    // After a failure every further step throws it again.
    template <class Step>
    void Run(Step step) {
        if (!failure_ && Survives(step)) return;
        if (!failure_) failure_ = std::make_exception_ptr(GSimpleException(kErrorJPEG));
        std::rethrow_exception(failure_);
    }

  protected:
    // For callbacks: does what may throw, and leaves libjpeg if it does.
    template <class Action>
    void Guard(Action action) {
        if (!Succeeds(action)) Leave();
    }
    [[noreturn]] void Leave() { std::longjmp(jump_, 1); }

    jpeg_error_mgr manager_;

  private:
    // Not inlined, so that what the step changes lies in memory and outlives the jump.
    template <class Step>
    [[gnu::noinline]] bool Survives(Step& step) {
        if (setjmp(jump_) != 0) return false;
        step();
        return true;
    }

    template <class Action>
    [[gnu::noinline]] bool Succeeds(Action& action) noexcept {
        try {
            action();
            return true;
        } catch (...) {
            failure_ = std::current_exception();
            return false;
        }
    }

    std::jmp_buf jump_;
    std::exception_ptr failure_;
};
