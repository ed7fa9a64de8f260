#pragma once

#include <openjpeg.h>

#include <algorithm>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"

// OpenJPEG's objects under automatic ownership, and a buffer as the stream on which it works.

template <auto destroy>
struct GJPXDeleter {
    template <class T>
    void operator()(T* object) const {
        destroy(object);
    }
};
using GJPXCodec = std::unique_ptr<opj_codec_t, GJPXDeleter<opj_destroy_codec>>;
using GJPXStream = std::unique_ptr<opj_stream_t, GJPXDeleter<opj_stream_destroy>>;
using GJPXPicture = std::unique_ptr<opj_image_t, GJPXDeleter<opj_image_destroy>>;

// Must outlive the streams that are opened over it.
class GJPXMemory {
  public:
    explicit GJPXMemory(GBuffer& data) : data_(data) {}

    GJPXStream Open(bool forReading) {
        GJPXStream stream(opj_stream_default_create(forReading));
        if (!stream) throw GMemoryException();
        opj_stream_set_user_data(stream.get(), this, nullptr);
        opj_stream_set_user_data_length(stream.get(), static_cast<OPJ_UINT64>(data_.GetLength()));
        opj_stream_set_read_function(stream.get(), Read);
        opj_stream_set_write_function(stream.get(), Write);
        opj_stream_set_skip_function(stream.get(), Skip);
        opj_stream_set_seek_function(stream.get(), Seek);
        return stream;
    }

  private:
    static OPJ_SIZE_T Read(void* out, OPJ_SIZE_T count, void* self) {
        auto& [data, position] = *static_cast<GJPXMemory*>(self);
        const int64_t taken = std::min(static_cast<int64_t>(count), data.GetLength() - position);
        if (taken <= 0) return static_cast<OPJ_SIZE_T>(-1);
        std::copy_n(data.GetData() + position, taken, static_cast<char*>(out));
        position += taken;
        return static_cast<OPJ_SIZE_T>(taken);
    }
    static OPJ_SIZE_T Write(void* bytes, OPJ_SIZE_T count, void* self) {
        auto& [data, position] = *static_cast<GJPXMemory*>(self);
        const int64_t end = position + static_cast<int64_t>(count);
        if (end > INT32_MAX / 2) return static_cast<OPJ_SIZE_T>(-1);
        if (end > data.GetLength()) data.SetLength(static_cast<int32_t>(end));
        std::copy_n(static_cast<const char*>(bytes), count, data.GetWritableData() + position);
        position += static_cast<int64_t>(count);
        return count;
    }
    static OPJ_OFF_T Skip(OPJ_OFF_T count, void* self) {
        return Seek(static_cast<GJPXMemory*>(self)->position_ + count, self) ? count : -1;
    }
    static OPJ_BOOL Seek(OPJ_OFF_T position, void* self) {
        GJPXMemory& memory = *static_cast<GJPXMemory*>(self);
        if (position < 0 || position > memory.data_.GetLength()) return OPJ_FALSE;
        memory.position_ = position;
        return OPJ_TRUE;
    }

    GBuffer& data_;
    int64_t position_ = 0;
};
