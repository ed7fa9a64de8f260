#pragma once

#include <cstdint>
#include <memory>

class GBuffer;
class GInStream;
class GPathName;

// The bytes of one PDF file, and where its structure begins. Offsets that a PDF file stores count from its header,
// which may lie behind junk; those taken and given here count from the start of the file, except FindStartXRef's.
class GAPDFFile {
  public:
    virtual ~GAPDFFile() = default;

    // From offset to the end of the file. It keeps the file open.
    virtual std::unique_ptr<GInStream> NewPartialInStream(int64_t offset) = 0;
    virtual int64_t GetSize() = 0;
    virtual int64_t Tell() = 0;
    virtual void Seek(int64_t position) = 0;
    // Both work at the position and advance it. The number of bytes, or -1 for none.
    virtual int32_t Read(GBuffer& out, int32_t count) = 0;
    virtual int32_t Write(const GBuffer& data) = 0;
    // Puts what was written on the disk, and lets others have the file again, whom the first Write locked out.
    virtual void FinishWriting() = 0;
    virtual const GPathName& GetPathName() const = 0;

    // The offset of the header. GASimpleException 1000120 when there is none near the start.
    int64_t CheckHeader();
    // end is the end of the file, or of one of its older revisions. GASimpleException 1000113 when nothing is found.
    int64_t FindLastStartXRef(int64_t end);
    // The number behind "startxref": the newest section's offset from the header.
    int64_t FindStartXRef(int64_t end);
    // Just behind the keyword "trailer"; 0 when there is none.
    int64_t FindTrailer(int64_t end);

  private:
    int64_t headerOffset_ = -1;
};
