#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"

class GSubject;

// Somebody who is told when a subject changes. Subject and observer forget each other when either is destroyed.
class GObserver : GNonCopyable {
  public:
    GObserver() = default;
    virtual ~GObserver();

    virtual void Update(GSubject* /*subject*/, int32_t /*aspect*/) {}
    virtual void UpdateFromSubject(GSubject* subject, int32_t aspect) { Update(subject, aspect); }

  private:
    friend class GSubject;
    GArray<GSubject*> subjects_;
};

class GSubject : GNonCopyable {
  public:
    GSubject() = default;
    virtual ~GSubject();

    // Higher priorities are told first, equal ones in the order in which they came. Attaching again changes the
    // priority.
    virtual void Attach(GObserver* observer, int32_t priority);
    virtual void Detach(GObserver* observer);
    // Observers may come and go meanwhile.
    void Notify(int32_t aspect);

  private:
    GArray<GObserver*> observers_;
    GArray<int32_t> priorities_;  // of the observers, one each
};
