#include "fonts/access/programs/GFFreeType.h"

#include <freetype/freetype.h>
#include <freetype/ftfntfmt.h>
#include <freetype/ftmodapi.h>
#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "fonts/access/GFException.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GForeignMemory.h"
#include "foundation/streams/GInStream.h"

// FreeType's own list of modules names them the same way.
extern "C" {
extern const FT_Module_Class psnames_module_class;
extern const FT_Module_Class psaux_module_class;
extern const FT_Module_Class sfnt_module_class;
extern const FT_Module_Class tt_driver_class;
extern const FT_Module_Class t1_driver_class;
extern const FT_Module_Class cff_driver_class;
extern const FT_Module_Class t1cid_driver_class;
}

class GFFreeTypeLibrary {
  public:
    GFFreeTypeLibrary();
    ~GFFreeTypeLibrary() { FT_Done_Library(library); }

    FT_Library library = nullptr;

  private:
    static GFFreeTypeLibrary& Of(FT_Memory memory) { return *static_cast<GFFreeTypeLibrary*>(memory->user); }
    static void* Allocate(FT_Memory memory, long size);
    static void* Reallocate(FT_Memory memory, long oldSize, long newSize, void* block);
    static void Free(FT_Memory memory, void* block);

    FT_MemoryRec_ memory_ = {this, Allocate, Free, Reallocate};
    int64_t used_ = 0;
};

void* GFFreeTypeLibrary::Allocate(FT_Memory memory, long size) {
    int64_t& used = Of(memory).used_;
    if (size > kMaxFontMemory - used) return nullptr;
    void* block = GAllocateForLibrary(static_cast<size_t>(size));
    if (block) used += static_cast<int64_t>(malloc_usable_size(block));
    return block;
}

void GFFreeTypeLibrary::Free(FT_Memory memory, void* block) {
    Of(memory).used_ -= static_cast<int64_t>(malloc_usable_size(block));
    std::free(block);
}

void* GFFreeTypeLibrary::Reallocate(FT_Memory memory, long oldSize, long newSize, void* block) {
    void* moved = Allocate(memory, newSize);
    if (!moved) return nullptr;
    std::memcpy(moved, block, static_cast<size_t>(std::min(oldSize, newSize)));
    Free(memory, block);
    return moved;
}

GFFreeTypeLibrary::GFFreeTypeLibrary() {
    if (FT_Error error = FT_New_Library(&memory_, &library)) throw GFFreeTypeException(error);
    for (const FT_Module_Class* module : {&psnames_module_class, &psaux_module_class, &sfnt_module_class,
                                          &tt_driver_class, &cff_driver_class, &t1_driver_class, &t1cid_driver_class}) {
        if (FT_Error error = FT_Add_Module(library, module)) {
            FT_Done_Library(library);
            throw GFFreeTypeException(error);
        }
    }
}

std::shared_ptr<GFFreeTypeLibrary> GFStartFreeType() {
    return std::make_shared<GFFreeTypeLibrary>();
}

GFFontSource GFFontSource::FromFile(const GPathName& path) {
    return {path, nullptr};
}

GFFontSource GFFontSource::FromStream(GInStream& stream) {
    auto data = std::make_shared<GBuffer>();
    if (std::unique_ptr<GInStream> source = stream.Clone()) {
        source->Reset();
        if (source->Read(*data, kMaxFontBytes) == kMaxFontBytes) data = std::make_shared<GBuffer>();
    }
    return {{}, std::move(data)};
}

void GFFace::Closer::operator()(FT_FaceRec_* face) const {
    FT_Done_Face(face);
}

GFFace::~GFFace() = default;

GFFace& GFFace::operator=(GFFace&& other) noexcept {
    face_ = std::move(other.face_);
    data_ = std::move(other.data_);
    library_ = std::move(other.library_);
    return *this;
}

int32_t GFFace::Open(std::shared_ptr<GFFreeTypeLibrary> library, const GFFontSource& source, int32_t index) {
    GFFace opened;
    opened.library_ = std::move(library);
    opened.data_ = source.data;
    FT_Open_Args arguments = {};
    if (source.data) {
        arguments.flags = FT_OPEN_MEMORY;
        arguments.memory_base = source.data->GetBytes();
        arguments.memory_size = source.data->GetLength();
    } else {
        arguments.flags = FT_OPEN_PATHNAME;
        arguments.pathname = const_cast<char*>(source.path.GetSystemPath());
    }
    FT_Face face = nullptr;
    if (FT_Error error = FT_Open_Face(opened.library_->library, &arguments, index, &face)) return error;
    opened.face_.reset(face);
    if (!FT_IS_SCALABLE(face)) return FT_Err_Unknown_File_Format;
    *this = std::move(opened);
    return 0;
}

int32_t GFFace::Attach(const GPathName& path) {
    return FT_Attach_File(face_.get(), path.GetSystemPath());
}

GFFaceFormat GFFace::GetFormat() const {
    const std::string_view format = FT_Get_Font_Format(face_.get());
    if (format == "TrueType") return GFFaceFormat::TrueType;
    if (format == "CFF") return FT_IS_SFNT(face_) ? GFFaceFormat::OpenTypeCFF : GFFaceFormat::CFF;
    return format == "CID Type 1" ? GFFaceFormat::CIDType1 : GFFaceFormat::Type1;
}
