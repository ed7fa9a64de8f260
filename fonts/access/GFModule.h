#pragma once

// Starts the font library and what it builds on. Counted: each start needs a stop, and a start that fails counts for
// nothing. The loader starts with its first use.
bool GFInitialize();
void GFTerminate();
