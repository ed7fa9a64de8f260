#pragma once

// Counted start and stop of the object model with all it stands on: PDF values, fonts, functions and the process-wide
// factory, default document and default graphics state. A failed start leaves nothing started.
bool GOInitialize();
void GOTerminate();
// The XMP toolkit starts when it is first needed, and leaves here what GOTerminate calls to stop it.
void GOSetXMPStop(void (*stop)());

// The texts of the model's failures, annotations and colour spaces. Called by the start.
void GORegisterMessages();
