#pragma once

class GADoc;
class GAObject;

// A save or a close kills every handle of a document. Whatever keeps a handle either lets go of it when the document's
// signals say so, or asks here before it trusts the handle.

// False for a handle that isn't set, and for one from before its document was saved or closed.
bool GOIsAlive(const GAObject& object);

// For a table that lets go of a document: what is dead goes with it, since it can't tell whose it was.
bool GOIsDeadOrOf(const GAObject& object, const GADoc& doc);

// Throws GAExLowLevelNative 1000102 unless the object is alive.
void GOCheckAlive(const GAObject& object);
// The same, unless it also belongs to this document.
void GOCheckBelongsTo(const GAObject& object, const GADoc& doc);
