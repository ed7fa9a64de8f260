#include "EncryptionLayer/GOpenSSL.h"

#include <openssl/err.h>

#include <cstring>
#include <exception>

#include "EncryptionLayer/GCrypt.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/streams/GInStream.h"

namespace {

struct StreamState {
    GInStream& stream;
    GBuffer bytes;
    std::exception_ptr failure;
};

StreamState* GetState(BIO* bio) {
    return static_cast<StreamState*>(BIO_get_data(bio));
}

// OpenSSL's frames know nothing of exceptions, so one waits here until they are left.
int ReadStream(BIO* bio, char* target, int length) noexcept {
    StreamState& state = *GetState(bio);
    if (state.failure) return -1;
    try {
        const int32_t count = state.stream.Read(state.bytes, length);
        if (count <= 0) return 0;
        std::memcpy(target, state.bytes.GetData(), static_cast<size_t>(count));
        return count;
    } catch (...) {
        state.failure = std::current_exception();
        return -1;
    }
}

int DestroyState(BIO* bio) {
    delete GetState(bio);
    return 1;
}

const BIO_METHOD* GetStreamMethod() {
    static BIO_METHOD* const method = [] {
        BIO_METHOD* made = BIO_meth_new(BIO_TYPE_SOURCE_SINK, "GInStream glue");
        BIO_meth_set_read(made, ReadStream);
        BIO_meth_set_destroy(made, DestroyState);
        BIO_meth_set_ctrl(made, [](BIO*, int command, long, void*) -> long { return command == BIO_CTRL_FLUSH; });
        return made;
    }();
    return method;
}

GString MakeText(const GString& context) {
    GString text = GGetString(kCryptMessageWithReason);
    text.Substitute2(context, GString(GTakeOpenSSLError(), GASCIIEncoding::GetGlobal(), true));
    return text;
}

}  // namespace

GBIOPtr GInStreamBIO(GInStream& stream) {
    GBIOPtr bio(BIO_new(GetStreamMethod()));
    if (!bio) throw GMemoryException();
    BIO_set_data(bio.get(), new StreamState{stream, {}, {}});
    BIO_set_init(bio.get(), 1);
    return bio;
}

void GRethrowStreamFailure(BIO* bio) {
    if (const std::exception_ptr failure = GetState(bio)->failure) std::rethrow_exception(failure);
}

GBIOPtr GMemoryBIO(const GBuffer& bytes) {
    GBIOPtr bio(BIO_new_mem_buf(bytes.IsEmpty() ? "" : bytes.GetData(), bytes.GetLength()));
    if (!bio) throw GMemoryException();
    return bio;
}

GBIOPtr GMemoryBIO() {
    GBIOPtr bio(BIO_new(BIO_s_mem()));
    if (!bio) throw GMemoryException();
    return bio;
}

GBuffer GTakeBIOBytes(BIO* bio) {
    char* bytes = nullptr;
    const long length = BIO_get_mem_data(bio, &bytes);
    return {bytes, static_cast<int32_t>(length)};
}

GBuffer GTakeOpenSSLError() {
    const unsigned long error = ERR_get_error();
    ERR_clear_error();
    if (error == 0) return {};
    char text[256];
    ERR_error_string_n(error, text, sizeof text);
    return text;
}

OpenSSLException::OpenSSLException(const GString& context) : GCustomException(kErrorGeneral, MakeText(context)) {}
