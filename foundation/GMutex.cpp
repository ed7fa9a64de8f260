#include "foundation/GMutex.h"

#include <unistd.h>

#include "foundation/messages/GException.h"

uint32_t GCurrentThreadID() {
    thread_local const uint32_t id = static_cast<uint32_t>(gettid());
    return id;
}

GMutex::GMutex() {
    pthread_mutexattr_t attributes;
    if (pthread_mutexattr_init(&attributes) != 0) throw GSimpleException(kErrorMutexCreate);
    bool made = pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE) == 0 &&
                pthread_mutex_init(&mutex_, &attributes) == 0;
    pthread_mutexattr_destroy(&attributes);
    if (!made) throw GSimpleException(kErrorMutexCreate);
}

void GMutex::Lock() {
    if (pthread_mutex_lock(&mutex_) != 0) throw GSimpleException(kErrorMutexLock);
}

void GMutex::Unlock() {
    if (pthread_mutex_unlock(&mutex_) != 0) throw GSimpleException(kErrorMutexUnlock);
}
