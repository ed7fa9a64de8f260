#include "model/interactive/signatures/GOSignedBytes.h"

#include <vector>

#include "foundation/streams/GBufferedInStreamDecorator.h"
#include "foundation/streams/GInStreamConnector.h"
#include "foundation/streams/GPartialInStream.h"
#include "pdf/file/storage/GAPDFFile.h"

// OpenSSL asks for a kilobyte at a time, which would be a call of the system each.
static constexpr int32_t kBlockSize = 64 * 1024;

std::unique_ptr<GInStream> GOSignedBytes::NewInStream(GAPDFFile& file) const {
    std::vector<GStreamSource> ranges;
    ranges.emplace_back(std::make_unique<GPartialInStream>(file.NewPartialInStream(0), 0, gapStart));
    ranges.emplace_back(std::make_unique<GPartialInStream>(file.NewPartialInStream(0), gapEnd, end - gapEnd));
    return std::make_unique<GBufferedInStreamDecorator>(std::make_unique<GInStreamConnector>(std::move(ranges)),
                                                        kBlockSize);
}
