#pragma once

#include <cstdint>
#include <string>

class GBuffer;
class GInStream;
class GOutStream;

// Copies in to its end, in chunks of 102,400 bytes with a progress step each. Returns the bytes that out took.
uint64_t GCopyStream(GInStream& in, GOutStream& out);

// The number of bytes from the current position to the end. Leaves the stream at its start.
uint64_t GGetStreamLength(GInStream& stream);

// Appends the whole stream to out and returns its length. Leaves the stream at its start.
int32_t GReadWholeStream(GInStream& stream, GBuffer& out);

// Whether both deliver the same bytes from here on. Throws GAbortException when the user cancels.
bool GStreamsEqual(GInStream& first, GInStream& second);

GBuffer GBufferFromStdString(const std::string& bytes);
