#pragma once

#include <cstdint>

// The parameters of the fax filters, by their names in PDF.
struct GCCITTParameters {
    // Below 0 Group 4, 0 Group 3 one-dimensional, above 0 Group 3 with at most K - 1 two-dimensional rows in a row.
    int32_t K = 0;
    bool EndOfLine = false;
    bool EncodedByteAlign = false;
    int32_t Columns = 1728;
    // 0 when unknown.
    int32_t Rows = 0;
    bool EndOfBlock = true;
    bool BlackIs1 = false;
    int32_t DamagedRowsBeforeError = 0;
};
