#pragma once

// The platform module: it provides the clipboard. Counted; a start that fails leaves the count as it was.
bool PMacXInitialize();
void PMacXTerminate();
