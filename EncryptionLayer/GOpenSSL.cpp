#include "EncryptionLayer/GOpenSSL.h"

#include <openssl/err.h>

#include <cstring>

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/streams/GInStream.h"

namespace {

constexpr int32_t kFailureText = 10050;

// OpenSSL's frames know nothing of exceptions: a stream that fails ends the data as an error.
int ReadStream(BIO* bio, char* target, int length) noexcept {
    try {
        GBuffer bytes;
        const int32_t count = static_cast<GInStream*>(BIO_get_data(bio))->Read(bytes, length);
        if (count <= 0) return 0;
        std::memcpy(target, bytes.GetData(), static_cast<size_t>(count));
        return count;
    } catch (...) {
        return -1;
    }
}

const BIO_METHOD* GetStreamMethod() {
    static BIO_METHOD* const method = [] {
        BIO_METHOD* made = BIO_meth_new(BIO_TYPE_SOURCE_SINK, "GInStream glue");
        BIO_meth_set_read(made, ReadStream);
        BIO_meth_set_ctrl(made, [](BIO*, int command, long, void*) -> long { return command == BIO_CTRL_FLUSH; });
        return made;
    }();
    return method;
}

GString MakeText(const GString& context) {
    GString text = GGetString(kFailureText);
    text.Substitute2(context, GString(GTakeOpenSSLError(), GASCIIEncoding::GetGlobal(), true));
    return text;
}

}  // namespace

GBIOPtr GInStreamBIO(GInStream& stream) {
    GBIOPtr bio(BIO_new(GetStreamMethod()));
    if (!bio) throw GMemoryException();
    BIO_set_data(bio.get(), &stream);
    BIO_set_init(bio.get(), 1);
    return bio;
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
