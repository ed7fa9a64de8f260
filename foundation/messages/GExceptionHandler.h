#pragma once

class GException;
class GMemoryException;
class GSimpleException;

// Somebody who reports failures of one thing and goes on with the next.
class GExceptionHandler {
  public:
    virtual ~GExceptionHandler() = default;
    // Called inside a catch-all block.
    virtual void HandleCurrentException() = 0;
    virtual void OnException(GException& exception) = 0;
    virtual void OnMemoryException(GMemoryException& exception) = 0;
    virtual void OnSimpleException(GSimpleException& exception) = 0;
};

// Inside a catch-all block: hands the exception to the operation of its kind. GAbortException and everything that is no
// GException pass on to the caller.
void GHandleCurrentException(GExceptionHandler& handler);
