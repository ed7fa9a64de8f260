#pragma once

#include <memory>

#include "filters/jpx/GJPXHeader.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/streams/GInStream.h"

// Reads the boxes of a JP2 or JPX file: the top-level ones from a stream that it borrows, those inside one from memory.
// Boxes that claim more than there is, or less than their own header, throw GSimpleException 2453.
class GJPXBoxReader {
  public:
    explicit GJPXBoxReader(GInStream& source) : source_(source) {}
    virtual ~GJPXBoxReader() = default;

    // Both return the type of the next box and stand at its content, or return 0 when there is none.
    uint32_t ReadTopBox();
    uint32_t NextBox();

    // Without the box's header.
    int32_t GetBoxLength() const { return boxLength_; }
    uint8_t ReadUInt8() { return static_cast<uint8_t>(ReadNumber(1)); }
    uint16_t ReadUInt16() { return static_cast<uint16_t>(ReadNumber(2)); }
    uint32_t ReadUInt32() { return static_cast<uint32_t>(ReadNumber(4)); }
    uint64_t ReadUInt64() { return ReadNumber(8); }
    // Stops on the last byte of the buffer at the latest; returns the bytes passed.
    int32_t Skip(int32_t count);
    // Fewer at the end of the buffer. Doesn't move on.
    GBuffer CopyBytes(int32_t count) const;

  private:
    uint64_t ReadNumber(int32_t size);
    int64_t ReadLongLength();
    void ReadContent(int64_t length, bool mayBeShort);

    GInStream& source_;
    GBuffer box_;
    int32_t position_ = 0;
    int32_t nextBox_ = 0;
    int32_t boxLength_ = 0;
    bool atEnd_ = false;
};

// Reads a whole JP2 or JPX file at construction. The data can be used only if the parser is valid and codeStream has
// been filled. A code stream that the file cuts off is handed on as far as it goes.
class GJPXParser : private GJPXBoxReader {
  public:
    GJPXParser(GInStream& source, std::unique_ptr<GInStream>& codeStream);

    bool IsValid() const { return valid_; }
    const GSharedObject<GJPXHeader>& GetHeader() const { return header_; }

  private:
    bool ReadBox(uint32_t type, std::unique_ptr<GInStream>& codeStream);
    bool ReadFileType();
    bool ReadHeaderBoxes();
    bool ReadHeaderBox(uint32_t type);
    bool ReadImageHeader();
    void ReadColorSpec();
    bool ReadPalette();
    void ReadComponentMappings();
    void ReadChannelDefinitions();

    GSharedObject<GJPXHeader> header_;
    bool valid_;
};

// Leaves it to the decoder how long the last tile-part is, which may be cut off, and how many each tile has, which some
// encoders count one too low.
void GLeaveJPXTilePartsOpen(GBuffer& codeStream);

// For callers who know that the tile-parts of their images are counted too low. They are decoded without it.
inline void SetJPXTilePartCorrection(int32_t) {}
