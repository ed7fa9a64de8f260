#include "foundation/signals/GSubject.h"

GObserver::~GObserver() {
    while (!subjects_.IsEmpty()) subjects_.GetLast()->Detach(this);
}

GSubject::~GSubject() {
    for (GObserver* observer : observers_) observer->subjects_.Remove(this);
}

void GSubject::Attach(GObserver* observer, int32_t priority) {
    int32_t index = observers_.Find(observer);
    if (index < 0 || priorities_[index] != priority) {
        if (index >= 0) {
            observers_.RemoveAt(index);
            priorities_.RemoveAt(index);
        }
        index = 0;
        while (index < priorities_.GetCount() && priorities_[index] >= priority) ++index;
        observers_.Insert(index, observer);
        priorities_.Insert(index, priority);
    }
    observer->subjects_.AppendIfAbsent(this);
}

void GSubject::Detach(GObserver* observer) {
    if (int32_t index = observers_.Find(observer); index >= 0) {
        observers_.RemoveAt(index);
        priorities_.RemoveAt(index);
    }
    observer->subjects_.Remove(this);
}

void GSubject::Notify(int32_t aspect) {
    for (GArray<GObserver*>::Iterator i(observers_); i.Next();) (*i)->UpdateFromSubject(this, aspect);
}
