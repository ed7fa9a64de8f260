#pragma once

#include <pthread.h>
#include <sys/single_threaded.h>

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"

// The id of the calling thread, unique among the running threads of this process.
uint32_t GCurrentThreadID();

// A recursive mutex. Failures throw GSimpleException 40202 (lock), 40203 (unlock) or 40204 (creation).
class GMutex : GNonCopyable {
  public:
    GMutex();
    ~GMutex() { pthread_mutex_destroy(&mutex_); }

    void Lock();
    void Unlock();

  private:
    pthread_mutex_t mutex_;
};

// Holds a mutex for a scope.
class GMutexLock : GNonCopyable {
  public:
    explicit GMutexLock(GMutex& mutex) : mutex_(mutex) { mutex.Lock(); }
    ~GMutexLock() { mutex_.Unlock(); }

  private:
    GMutex& mutex_;
};

// Holds a mutex for a scope that can't start a thread, directly or through a callback: while the process has only one
// thread, nothing needs to be locked.
class GLeafLock : GNonCopyable {
  public:
    explicit GLeafLock(GMutex& mutex) : mutex_(__libc_single_threaded ? nullptr : &mutex) {
        if (mutex_) mutex_->Lock();
    }
    ~GLeafLock() {
        if (mutex_) mutex_->Unlock();
    }

  private:
    GMutex* mutex_;
};
