#pragma once

#include "foundation/messages/GException.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "visitors/GOVisitor.h"

// One step of a walk. A failure goes to the visitor's handler, which reports it and lets the walk go on, or throws.
template <class Step>
void GOGuardVisit(GOVisitor& visitor, Step&& step) {
    try {
        step();
    } catch (const GException&) {
        visitor.GetExceptionHandler().HandleCurrent();
    }
}
