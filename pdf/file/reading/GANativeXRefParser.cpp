#include "pdf/file/reading/GANativeXRefParser.h"

#include <array>

#include "foundation/GGuards.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/streams/GInStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/reading/GANativeObjectParser.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

int64_t GetOffset(const GADict& dict, GNameKey key) {
    const GAObject value = dict.Get(key);
    return value.GetType() == GAType::Number ? value.ToNumber().GetInt64() : 0;
}

}  // namespace

// The entries of a cross-reference stream: three big-endian numbers each, of widths that its "W" gives.
class GANativeXRefParser::Entries {
  public:
    Entries(std::unique_ptr<GInStream> data, const GAArray& widths) : data_(std::move(data)) {
        for (int32_t i = 0; i < 3; ++i) {
            widths_[i] = widths.GetNumber(i).GetInt();
            if (widths_[i] < 0 || widths_[i] > 8) throw GASimpleException(kGAErrorCorruptXRef);
            size_ += widths_[i];
        }
        if (size_ == 0) throw GASimpleException(kGAErrorCorruptXRef);
    }

    // False at the end of the data.
    bool Next() {
        if (block_.GetLength() - at_ < size_) {
            constexpr int32_t kEntriesInBlock = 1024;
            const int32_t count = data_->Read(block_, size_ * kEntriesInBlock);
            at_ = 0;
            if (count < size_) return false;
            GWorkBudget::SpendOperations(count / size_);
        }
        for (int32_t i = 0; i < 3; ++i) {
            fields_[i] = GReadBigEndian(block_.GetBytes() + at_, widths_[i]);
            at_ += widths_[i];
        }
        return true;
    }

    uint64_t GetType() const { return widths_[0] == 0 ? 1 : fields_[0]; }
    bool IsInUse() const { return GetType() == 1 || GetType() == 2; }

    GAXRefTable::Statement GetStatement() const {
        const uint64_t type = GetType();
        if (type > 2) throw GASimpleException(kGAErrorCorruptXRef);
        return {.generation = static_cast<uint16_t>(fields_[2]),
                .offset = static_cast<int64_t>(fields_[1]),
                .inUse = type != 0,
                .compressed = type == 2,
                .fromStream = true};
    }

  private:
    std::unique_ptr<GInStream> data_;
    std::array<int32_t, 3> widths_;
    std::array<uint64_t, 3> fields_;
    int32_t size_ = 0;
    GBuffer block_;
    int32_t at_ = 0;
};

int64_t GANativeXRefParser::ParseXRefStream(int64_t offset) {
    static const GNameKey kW("W"), kPrev("Prev");
    const std::unique_ptr<GInStream> input = OpenSection(offset);
    GANativeObjectParser parser(*input);
    const GSharedObject<GAObjectNativeImp> object = parser.Parse();
    if (object->GetType() != GAType::Stream) throw GASimpleException(kGAErrorNoXRef);
    object->AttachToDoc(doc_.GetLink());

    const GAStream stream(object->AsStream());
    const GADict dict = stream.GetDict();
    GAXRefOriginal& xref = GetXRef();
    if (!xref.GetTrailer().IsSet()) xref.SetTrailer(dict);
    ReadEntries(dict, Entries(stream.GetStream(true), dict.GetArray(kW)));

    const GAObjectID& id = parser.GetHeader();
    if (!xref.IsInUse(id)) xref.AddEntry(id.GetNumber(), {id.generation, offset, true, false, true});
    xref.AddXRefStream(id);
    return GetOffset(dict, kPrev);
}

void GANativeXRefParser::ReadEntries(const GADict& dict, Entries entries) {
    static const GNameKey kIndex("Index"), kSize("Size");
    const int64_t size = dict.GetNumber(kSize).GetInt();
    const GAObject index = dict.Get(kIndex);
    const bool hasIndex = index.GetType() == GAType::Array;
    const int32_t sections = hasIndex ? index.ToArray().GetCount() / 2 : 1;
    for (int32_t i = 0; i < sections; ++i) {
        const int64_t start = hasIndex ? index.ToArray().GetNumber(2 * i).GetInt() : 0;
        const int64_t count = hasIndex ? index.ToArray().GetNumber(2 * i + 1).GetInt() : size;
        for (int64_t number = start; number < start + count; ++number) {
            if (!entries.Next()) return;
            GetXRef().AddEntry(number, entries.GetStatement());
        }
    }
    // Behind a "Size" that is too small there are objects that a save would lose. Mere padding must free none.
    for (int64_t number = size; !hasIndex && size > 0 && entries.Next(); ++number) {
        if (entries.IsInUse()) GetXRef().AddEntry(number, entries.GetStatement());
    }
}

GAXRefParser::Links GANativeXRefParser::ParseTrailer(int64_t offset) {
    static const GNameKey kXRefStm("XRefStm"), kPrev("Prev");
    const std::unique_ptr<GInStream> input = OpenSection(offset);
    const GSharedObject<GAObjectNativeImp> object = GANativeObjectParser(*input).Parse();
    if (object->GetType() != GAType::Dict) throw GASimpleException(kGAErrorNoTrailer);
    object->AttachToDoc(doc_.GetLink());
    // The mark of the trailer, which has no number and still is a container.
    object->SetObjectNumber({GAObjectID::kNumberMask, 0});

    const GADict trailer(object->AsDict());
    if (!GetXRef().GetTrailer().IsSet()) GetXRef().SetTrailer(trailer);
    return {GetOffset(trailer, kXRefStm), GetOffset(trailer, kPrev)};
}
