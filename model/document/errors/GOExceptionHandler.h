#pragma once

#include "foundation/messages/GExceptionHandler.h"
#include "pdf/objects/GAException.h"

class GOException;
class GOSimpleException;

// Decides about failures inside single objects while many are worked on.
class GOExceptionHandler {
  public:
    virtual ~GOExceptionHandler() = default;

    // Called while an exception is being handled. Returns when the work may go on; throws when it may not.
    virtual void HandleCurrent();

    virtual void OnGOException(GOException& exception) = 0;
    virtual void OnGOSimpleException(GOSimpleException& exception) = 0;
};

// Reports every failure of any layer and lets the work go on, except after a lack of memory, a cancel, and what is no
// GException.
class GODefaultExHandler : public GOExceptionHandler, public GAExceptionHandler, public GExceptionHandler {
  public:
    void HandleCurrent() override;
    void HandleException() override { GODefaultExHandler::HandleCurrent(); }
    void HandleCurrentException() override { GODefaultExHandler::HandleCurrent(); }

    // Tells the installed error reporter.
    virtual void Report(GException& exception);
    void ReportAndRethrow(GException& exception);

    void OnGOException(GOException& exception) override;
    void OnGOSimpleException(GOSimpleException& exception) override;
    void OnException(GAException& exception) override;
    void OnWrongObjectType(GAExWrongObjectType& exception) override;
    void OnLowLevelException(GAExLowLevel& exception) override;
    void OnSimpleException(GASimpleException& exception) override;
    void OnException(GException& exception) override;
    void OnMemoryException(GMemoryException& exception) override;
    void OnSimpleException(GSimpleException& exception) override;
};

// For writing a content: one object that fails makes the whole content fail, with GOSimpleException 1121015. A lack of
// memory stays what it is.
class GOGeneratorExHandler : public GODefaultExHandler {
  public:
    void HandleCurrent() override;
    void HandleException() override { HandleCurrent(); }
    void HandleCurrentException() override { HandleCurrent(); }
};
