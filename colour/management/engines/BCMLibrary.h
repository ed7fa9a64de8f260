#pragma once

#include "colour/management/engines/BCMFunctions.h"

// One use of LittleCMS: tells whether the library has reported an error in this thread since the object was made.
//
// The library runs in a context of ours, whose memory handler refuses blocks that only a broken profile asks for. An
// honest one with four inks and fine tables needs some 8 MB in one piece, a broken one takes 512 MB and fills it.
class BCMLibrary {
  public:
    BCMLibrary() { failed_ = false; }
    cmsContext GetContext() const;
    bool HasFailed() const { return failed_; }

  private:
    static void OnError(cmsContext, cmsUInt32Number, const char*) { failed_ = true; }

    static constinit inline thread_local bool failed_ = false;
};
