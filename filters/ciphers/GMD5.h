#pragma once

#include <cstdint>

class GBuffer;
class GInStream;

struct MD5Context {
    uint32_t state[4];
    // Bits hashed so far, low word first.
    uint32_t count[2];
    uint8_t buffer[64];
};

void MD5Init(MD5Context& context);
void MD5Update(MD5Context& context, const void* bytes, uint32_t length);
void MD5Final(uint8_t digest[16], MD5Context& context);
void MD5Transform(uint32_t state[4], const uint8_t block[64]);

// Replaces digest with the 16 bytes for all of data.
void MD5DigestBuffer(const GBuffer& data, GBuffer& digest);
// The same for stream from where it stands to its end.
void MD5DigestStream(GInStream& stream, GBuffer& digest);
