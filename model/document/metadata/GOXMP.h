#pragma once

// Start and stop of the XMP toolkit, for the whole process. The start also registers the namespaces that the toolkit
// doesn't bring. GOInitialize leaves this to the first who needs a packet: a thumbnail never does.
void GOXMPInitialize();
void GOXMPTerminate();
