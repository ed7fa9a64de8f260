#pragma once

#include <cstdint>
#include <map>
#include <optional>

class GInStream;

// Finds out where the data of the streams of one file ends. Files state too small a Length, too large a one, or none.
// When "endstream" follows the stated length, that holds. Otherwise the data reaches to the next "endstream", less one
// line end; and when there is none, the stated length holds as far as the file goes.
//
// What a search has passed is remembered, so that all of them together read the file once. Places are counted back from
// the file's end, which every stream can tell from its own window.
class GAStreamEnds {
  public:
    // data reaches from the stream's first byte to the end of the file, and is left anywhere. Nothing when there is
    // neither a stated length nor a keyword.
    std::optional<int64_t> Measure(GInStream& data, std::optional<int64_t> stated);

  private:
    // The place of the next keyword; 0 for none.
    int64_t FindKeyword(GInStream& data, int64_t from);

    // For the place of a keyword, the farthest one from which it is known to be the next.
    std::map<int64_t, int64_t> searched_{{0, 0}};
};
