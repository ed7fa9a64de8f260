#pragma once

// Starts the foundation, the codecs, the ciphers and the platform module as one unit, and stops them in reverse.
// Counted like the foundation. When one part can't start, the parts before it are stopped again and the answer is
// false.
bool GLibraryInitialize();
void GLibraryTerminate();
