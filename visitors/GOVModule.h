#pragma once

// Counted start and stop of the visitors, with the object model and all below it. A failed start leaves nothing started
// and answers false.
bool GOVInitialize();
void GOVTerminate();
