#pragma once

#include <cstdint>

class GBuffer;

// About the bytes that OpenJPEG takes to keep track of a JPEG 2000 code stream, beside those of the samples. It makes
// records for every tile, precinct and code block that the headers claim, at all resolutions and whether there are data
// or not, and can't be stopped while it does: a hundred bytes can ask for gigabytes.
int64_t GEstimateJPXRecordBytes(const GBuffer& codeStream);
