#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/streams/GStreamSource.h"

class GAASCII85FilterImp;
class GAASCIIHexFilterImp;
class GACCITTFilterImp;
class GADCTFilterImp;
class GADict;
class GAFlateFilterImp;
class GAJBIG2FilterImp;
class GAJPXFilterImp;
class GALZWFilterImp;
class GARunLengthFilterImp;
class GBuffer;

enum class GAFilterKind : int32_t {
    ASCIIHex,
    ASCII85,
    CCITT,
    DCT,
    Flate,
    LZW,
    RunLength,
    JBIG2,
    JPX,
    Unknown = 255,
};

// Decided by the first letters only, which covers the short names of inline images.
GAFilterKind GAFilterKindFromName(const GBuffer& name);
const GBuffer& GAFilterNameFromKind(GAFilterKind kind);

// One filter of a stream: its kind and its parameters. It decodes nothing itself, but makes the stream that does.
class GAFilterImp : public GRefCount, public GFastAllocatable {
  public:
    // Throw GSimpleException 2452 where the parameters can't be served.
    virtual std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) = 0;
    virtual std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) = 0;
    // The source stays the caller's and must outlive the stream.
    std::unique_ptr<GInStream> NewEncodeStreamBorrowed(GInStream& source) { return NewEncodeStream(source); }
    std::unique_ptr<GInStream> NewDecodeStreamBorrowed(GInStream& source) { return NewDecodeStream(source); }

    virtual GAFilterKind GetKind() const = 0;
    // False for the filters that only images use.
    virtual bool IsGeneric() const = 0;

    // Replace the entries of the dictionary: by the parameters that differ from their defaults, or by all that
    // describes the image.
    virtual void WriteParams(const GADict& decodeParms) const;
    virtual void WriteAllParams(const GADict& dict) const { WriteParams(dict); }
    // Missing keys and values of other types leave a parameter as it is.
    virtual void ReadParams(const GADict&) {}

    // Null unless the filter is of that kind.
    virtual GAASCIIHexFilterImp* AsASCIIHex() { return nullptr; }
    virtual GAASCII85FilterImp* AsASCII85() { return nullptr; }
    virtual GACCITTFilterImp* AsCCITT() { return nullptr; }
    virtual GADCTFilterImp* AsDCT() { return nullptr; }
    virtual GAFlateFilterImp* AsFlate() { return nullptr; }
    virtual GAJBIG2FilterImp* AsJBIG2() { return nullptr; }
    virtual GAJPXFilterImp* AsJPX() { return nullptr; }
    virtual GALZWFilterImp* AsLZW() { return nullptr; }
    virtual GARunLengthFilterImp* AsRunLength() { return nullptr; }
};
