#pragma once

#include <cstdint>
#include <memory>

#include "platform/files/GPathName.h"

class GBuffer;
class GInStream;
struct FT_FaceRec_;

// FreeType's library, with only those of its drivers that read what PDF embeds: "truetype", "cff", "type1" and "t1cid".
// Its blocks are counted, and a font that asks for absurd amounts of memory gets none.
//
// Each open face shares the library, which is therefore gone only after the last of them, in whatever order their
// holders end.
class GFFreeTypeLibrary;

// Where a font program is read from: a file, or bytes in memory, which all faces opened from them share.
struct GFFontSource {
    GPathName path;
    std::shared_ptr<const GBuffer> data;  // null: the file

    static GFFontSource FromFile(const GPathName& path);
    // Reads a clone of the stream from its start. Without data when there is too much of it.
    static GFFontSource FromStream(GInStream& stream);
};

enum class GFFaceFormat { TrueType, CFF, OpenTypeCFF, Type1, CIDType1 };

// An open FreeType face with what it needs to live. May be empty.
class GFFace {
  public:
    GFFace() = default;
    GFFace(GFFace&&) noexcept = default;
    GFFace& operator=(GFFace&& other) noexcept;
    ~GFFace();

    // FreeType's error code; 0 when the face is open. 2 stands for all that isn't an outline font of the drivers above.
    int32_t Open(std::shared_ptr<GFFreeTypeLibrary> library, const GFFontSource& source, int32_t index);
    // Adds the metrics in another file.
    int32_t Attach(const GPathName& path);

    FT_FaceRec_* operator->() const { return face_.get(); }
    FT_FaceRec_* Get() const { return face_.get(); }
    GFFaceFormat GetFormat() const;

  private:
    struct Closer {
        void operator()(FT_FaceRec_* face) const;
    };

    // Destroyed last to first.
    std::shared_ptr<GFFreeTypeLibrary> library_;
    std::shared_ptr<const GBuffer> data_;
    std::unique_ptr<FT_FaceRec_, Closer> face_;
};

// Throws GFFreeTypeException when it can't be started.
std::shared_ptr<GFFreeTypeLibrary> GFStartFreeType();
