#pragma once

#include <string_view>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GAObjectID.h"

class GAStream;

// The decoded data of an object stream: pairs of object numbers and offsets, then the objects themselves. One stream
// holds a hundred objects of which a page needs a few, so members are parsed when they are asked for.
//
// Files whose offsets are wrong still have their objects in the right order. An offset is right when its object reaches
// to the next one; otherwise the order counts, unless there are more or fewer objects than the list has.
class GAObjectStream {
  public:
    using Value = GSharedObject<GAObjectNativeImp>;
    struct Member {
        uint32_t number;
        int32_t offset;
        int32_t index;
    };

    // The list alone, as far as it can be read, for someone who reads many. Its size is taken from bytesLeft; it is cut
    // where these end.
    static std::vector<Member> ReadMembers(const GAStream& stream, int32_t& bytesLeft);

    // Throws GASimpleException 1000110 when the list of objects can't be read.
    explicit GAObjectStream(const GAStream& stream);

    // The object as a direct value; null when it isn't here. Throws 1000110 when it can't be read.
    Value Parse(uint32_t number);

    // The number of the last object in whose text the words stand; 0 when there is none.
    uint32_t FindObjectWith(std::string_view words) const;

    int32_t GetSize() const { return data_.GetLength(); }

  private:
    Value ParseAt(int32_t offset, int32_t end, bool toEnd) const;
    // 0 when the objects can't be read as one array.
    int32_t GetArrayCount();
    Value TakeInOrder(int32_t index);
    void ParseArray();

    GBuffer data_;
    int32_t first_;
    // By number.
    std::vector<Member> members_;
    // Ascending.
    std::vector<int32_t> offsets_;
    // All objects in one array, once they were needed so.
    Value array_;
    bool hasArray_ = false;
    // Which of them were given away.
    std::vector<bool> taken_;
};
