#pragma once

class GString;

// Starts and stops what all modules stand on. Both are counted: the first start and the last stop do the work, so every
// module may start the foundation for itself. A start that fails undoes what it did, leaves the count as it was and
// answers false or throws; only a start that answered true is balanced by a stop.
bool GFoundationInit();
void GFoundationTerminate();

// The line end of text files: CR.
void GGetLineEndString(GString& out);
