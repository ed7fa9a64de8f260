#pragma once

#include "platform/messaging/GIPCName.h"
#include "platform/system/PUNIXIPMutexImp.h"

// A lock between processes, named by the kind of thing that it guards and that thing's name. A lock that is still held
// when it goes is released.
template <class Imp>
class GIPMutexBase : public Imp {
  public:
    GIPMutexBase(int32_t kind, const GIPCName& name) : Imp(GIPMutexSystemName(kind, name)) {}
    ~GIPMutexBase() {
        if (isLocked_) Unlock();
    }

    void Lock() {
        Imp::Lock();
        isLocked_ = true;
    }
    void Unlock() {
        isLocked_ = false;
        Imp::Unlock();
    }

  private:
    bool isLocked_ = false;
};
