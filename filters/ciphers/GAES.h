#pragma once

#include <cstdint>

// The AES block cipher. A schedule has room for 60 words. The set-up returns the number of rounds, or 0 for a key of
// other than 128, 192 or 256 bits.
int32_t AESKeySetupEncrypt(uint32_t* schedule, const uint8_t* key, int32_t keyBits);
int32_t AESKeySetupDecrypt(uint32_t* schedule, const uint8_t* key, int32_t keyBits);
void AESEncryptBlock(const uint32_t* schedule, int32_t rounds, const uint8_t in[16], uint8_t out[16]);
void AESDecryptBlock(const uint32_t* schedule, int32_t rounds, const uint8_t in[16], uint8_t out[16]);
