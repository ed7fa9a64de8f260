#include "model/document/errors/GOExceptionHandler.h"

#include "foundation/text/GString.h"
#include "model/document/errors/GOErrorReporter.h"
#include "model/document/errors/GOException.h"

void GOExceptionHandler::HandleCurrent() {
    try {
        throw;
    } catch (GOSimpleException& exception) {
        OnGOSimpleException(exception);
    } catch (GOException& exception) {
        OnGOException(exception);
    }
}

// Each layer sorts out its own kinds and lets the others through to the layer below.
void GODefaultExHandler::HandleCurrent() {
    try {
        GOExceptionHandler::HandleCurrent();
    } catch (...) {
        try {
            GAExceptionHandler::HandleException();
        } catch (...) {
            GHandleCurrentException(*this);
        }
    }
}

void GODefaultExHandler::Report(GException& exception) {
    if (GOErrorReporter* reporter = GOErrorReporter::Get()) reporter->Report(exception.GetFullMessageText());
}

void GODefaultExHandler::ReportAndRethrow(GException& exception) {
    Report(exception);
    throw;
}

void GODefaultExHandler::OnGOException(GOException& exception) {
    Report(exception);
}
void GODefaultExHandler::OnGOSimpleException(GOSimpleException& exception) {
    Report(exception);
}
void GODefaultExHandler::OnException(GAException& exception) {
    Report(exception);
}
void GODefaultExHandler::OnWrongObjectType(GAExWrongObjectType& exception) {
    Report(exception);
}
void GODefaultExHandler::OnLowLevelException(GAExLowLevel& exception) {
    Report(exception);
}
void GODefaultExHandler::OnSimpleException(GASimpleException& exception) {
    Report(exception);
}
void GODefaultExHandler::OnException(GException& exception) {
    Report(exception);
}
void GODefaultExHandler::OnMemoryException(GMemoryException& exception) {
    ReportAndRethrow(exception);
}
void GODefaultExHandler::OnSimpleException(GSimpleException& exception) {
    Report(exception);
}

void GOGeneratorExHandler::HandleCurrent() {
    try {
        throw;
    } catch (const GMemoryException&) {
        throw;
    } catch (const GException&) {
        throw GOSimpleException(kGOContentNotGenerated);
    }
}
