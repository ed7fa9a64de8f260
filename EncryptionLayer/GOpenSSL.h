#pragma once

#include <openssl/bio.h>
#include <openssl/evp.h>
#include <openssl/pkcs7.h>
#include <openssl/x509.h>

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GString.h"

// What the sources of this folder share to call OpenSSL.

template <auto Free>
struct GOpenSSLDeleter {
    template <class Object>
    void operator()(Object* object) const {
        Free(object);
    }
};
using GBIOPtr = std::unique_ptr<BIO, GOpenSSLDeleter<BIO_free_all>>;
using GKeyPtr = std::unique_ptr<EVP_PKEY, GOpenSSLDeleter<EVP_PKEY_free>>;
using GX509Ptr = std::unique_ptr<X509, GOpenSSLDeleter<X509_free>>;
using GPKCS7Ptr = std::unique_ptr<PKCS7, GOpenSSLDeleter<PKCS7_free>>;

class GInStream;

// A BIO that reads from where the stream stands. The stream stays the caller's.
GBIOPtr GInStreamBIO(GInStream& stream);
// OpenSSL's loops take a stream's failure for the end of the data. Call this when they have returned, before looking at
// their result: it throws what the stream of that BIO threw.
void GRethrowStreamFailure(BIO* bio);
// A BIO over bytes that outlive it, and one that collects what is written.
GBIOPtr GMemoryBIO(const GBuffer& bytes);
GBIOPtr GMemoryBIO();
GBuffer GTakeBIOBytes(BIO* bio);

// Takes the earliest error off the thread's queue and empties the queue; no text when there was none.
GBuffer GTakeOpenSSLError();

// Carries the earliest error on the thread's queue, after a text that says what was being done.
class OpenSSLException : public GCustomException {
  public:
    explicit OpenSSLException(const GString& context);
};
