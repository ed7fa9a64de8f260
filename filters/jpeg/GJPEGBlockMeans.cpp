#include "filters/jpeg/GJPEGBlockMeans.h"

#include <algorithm>
#include <string>

#include "filters/jpeg/GJPEGHuffman.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"

// A file is a row of segments, each behind a marker: the byte FF and one that isn't 0. The header of a scan is followed
// by coded data up to the next marker, in which FF stands as FF 00. A scan of several components goes through the image
// in units that hold some blocks of each; a scan of one goes through its blocks. Restart markers may cut it into
// intervals, each of which begins at a byte and knows nothing of the one before.

namespace {

enum Marker {
    kNoMarker = 0,
    kBaselineFrame = 0xc0,
    kSequentialFrame = 0xc1,
    kProgressiveFrame = 0xc2,
    kHuffmanTables = 0xc4,
    kFirstRestart = 0xd0,
    kLastRestart = 0xd7,
    kStartOfImage = 0xd8,
    kScan = 0xda,
    kQuantizationTables = 0xdb,
    kRestartInterval = 0xdd,
    kFirstApplication = 0xe0,
    kLastApplication = 0xef,
    kComment = 0xfe,
};

void Require(bool condition) {
    if (!condition) throw GSimpleException(kErrorJPEG);
}

uint8_t GetMean(uint16_t coefficient, int32_t quantum) {
    return static_cast<uint8_t>(std::clamp(((static_cast<int16_t>(coefficient) * quantum + 4) >> 3) + 128, 0, 255));
}

// The contents of a segment.
class Fields {
  public:
    explicit Fields(std::string_view bytes) : rest_(bytes) {}

    bool IsEmpty() const { return rest_.empty(); }
    std::string_view Take(size_t count) {
        Require(count <= rest_.size());
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(count);
        return taken;
    }
    int32_t TakeByte() { return static_cast<uint8_t>(Take(1)[0]); }
    int32_t TakeWord() {
        const int32_t high = TakeByte();
        return high << 8 | TakeByte();
    }
    std::pair<int32_t, int32_t> TakeHalves() {
        const int32_t byte = TakeByte();
        return {byte >> 4, byte & 15};
    }

  private:
    std::string_view rest_;
};

// Tells markers, segments and coded data apart. A sound file doesn't end before a marker, so the end throws.
class Input {
  public:
    explicit Input(GInStream& source) : source_(source) {}

    // Passes over all that comes before it.
    int32_t TakeMarker() {
        while (!IsAtMarker()) TakeCoded(nullptr, kBlockSize);
        return std::exchange(marker_, kNoMarker);
    }
    bool IsAtMarker() const { return marker_ != kNoMarker; }

    std::string TakeSegment() {
        const int32_t high = TakeByte(), length = high << 8 | TakeByte();
        Require(length >= 2);
        std::string segment;
        while (const size_t missing = static_cast<size_t>(length) - 2 - segment.size()) {
            const std::string_view part = GetRest().substr(0, missing);
            segment += part;
            rest_.remove_prefix(part.size());
        }
        return segment;
    }

    // Fills the room unless a marker comes first. out may be null.
    size_t TakeCoded(uint8_t* out, size_t room) {
        size_t count = 0;
        while (count < room && !IsAtMarker()) {
            const std::string_view part = GetRest().substr(0, room - count);
            const size_t escape = part.find('\xff');
            const size_t length = escape == part.npos ? part.size() : escape + 1;
            if (out) std::memcpy(out + count, part.data(), length);
            count += length;
            rest_.remove_prefix(length);
            if (escape == part.npos) continue;
            do {
                marker_ = TakeByte();
            } while (marker_ == 0xff);
            if (IsAtMarker()) --count;
        }
        return count;
    }

  private:
    static constexpr int32_t kBlockSize = 65536;

    std::string_view GetRest() {
        if (rest_.empty()) {
            Require(source_.Read(block_, kBlockSize) > 0);
            GWorkBudget::SpendDecodedBytes(block_.GetLength());
            rest_ = block_.GetView();
        }
        return rest_;
    }
    int32_t TakeByte() {
        const uint8_t byte = static_cast<uint8_t>(GetRest()[0]);
        rest_.remove_prefix(1);
        return byte;
    }

    GInStream& source_;
    GBuffer block_;
    std::string_view rest_;
    int32_t marker_ = kNoMarker;
};

// The coded data of one interval after the other, a piece at a time. Blocks are read without looking for the end: the
// piece has room for one that runs beyond it, which is found out afterwards.
class Intervals {
  public:
    explicit Intervals(Input& input) : input_(input), piece_(kPieceSize + kMargin) {}

    GJPEGBits Begin() {
        length_ = 0;
        return Extend(0);
    }
    GJPEGBits Restart(GJPEGBits bits) {
        End(bits);
        Require(input_.TakeMarker() == kFirstRestart + restarts_++ % 8);
        return Begin();
    }
    void PrepareBlock(GJPEGBits& bits) {
        if (bits.CountTakenSince(piece_.data()) > safeBits_) bits = MoveOn(bits);
    }
    void End(GJPEGBits bits) const { Require(bits.CountTakenSince(piece_.data()) <= length_ * 8); }

  private:
    static constexpr int64_t kPieceSize = 16384, kMargin = GJPEGHuffman::kMostBytesOfBlock + 16;

    GJPEGBits MoveOn(GJPEGBits bits) {
        End(bits);
        const int64_t taken = bits.CountTakenSince(piece_.data());
        length_ -= taken / 8;
        std::memmove(piece_.data(), piece_.data() + taken / 8, static_cast<size_t>(length_));
        return Extend(static_cast<uint32_t>(taken % 8));
    }

    GJPEGBits Extend(uint32_t takenBits) {
        length_ += input_.TakeCoded(piece_.data() + length_, static_cast<size_t>(kPieceSize - length_));
        safeBits_ = (input_.IsAtMarker() ? length_ : length_ - kMargin) * 8;
        GJPEGBits bits(piece_.data());
        bits.Fill();
        bits.Drop(takenBits);
        return bits;
    }

    Input& input_;
    std::vector<uint8_t> piece_;
    int64_t length_ = 0;
    int64_t safeBits_ = 0;
    int32_t restarts_ = 0;
};

}  // namespace

class GJPEGBlockMeans::Reader {
  public:
    Reader(GInStream& source, GJPEGBlockMeans& image) : input_(source), image_(image) {}

    void Read() {
        Require(input_.TakeMarker() == kStartOfImage);
        while (!IsComplete()) {
            const int32_t marker = input_.TakeMarker();
            if (marker >= kFirstRestart && marker <= kLastRestart) continue;
            const std::string segment = input_.TakeSegment();
            ReadSegment(marker, Fields(segment));
        }
    }

  private:
    // A component's share in a scan.
    struct Member {
        Component* component;
        int32_t across, down;
        size_t rowLength;
        std::unique_ptr<GJPEGHuffman> dc = nullptr, ac = nullptr;
        uint16_t previous = 0;
    };

    bool IsComplete() const {
        return !image_.components_.empty() &&
               std::ranges::all_of(image_.components_, [](const Component& c) { return c.missingBits == 0; });
    }

    void ReadSegment(int32_t marker, Fields fields) {
        switch (marker) {
            case kBaselineFrame:
            case kSequentialFrame:
            case kProgressiveFrame:
                isProgressive_ = marker == kProgressiveFrame;
                return ReadFrame(fields);
            case kHuffmanTables:
                return ReadHuffmanTables(fields);
            case kQuantizationTables:
                return ReadQuantizationTables(fields);
            case kRestartInterval:
                interval_ = fields.TakeWord();
                return;
            case kScan:
                return ReadScan(fields);
            default:
                Require(marker == kComment || (marker >= kFirstApplication && marker <= kLastApplication));
        }
    }

    void ReadFrame(Fields fields) {
        Require(image_.components_.empty() && fields.TakeByte() == 8);
        image_.height_ = fields.TakeWord();
        image_.width_ = fields.TakeWord();
        const int32_t count = fields.TakeByte();
        Require(image_.width_ > 0 && image_.height_ > 0 && count >= 1 && count <= 4);
        int64_t blocksInUnit = 0;
        for (int32_t i = 0; i < count; ++i) {
            const int32_t id = fields.TakeByte();
            const auto [across, down] = fields.TakeHalves();
            const int32_t table = fields.TakeByte();
            Require(across >= 1 && across <= 4 && down >= 1 && down <= 4 && table < 4);
            image_.components_.push_back({id, across, down, table});
            image_.mostAcross_ = std::max(image_.mostAcross_, across);
            image_.mostDown_ = std::max(image_.mostDown_, down);
            blocksInUnit += across * down;
        }
        Require(blocksInUnit * image_.GetUnitColumns() * image_.GetUnitRows() <= kMaxJPEGBlockMeans);
    }

    void ReadHuffmanTables(Fields fields) {
        while (!fields.IsEmpty()) {
            const auto [kind, number] = fields.TakeHalves();
            Require(kind < 2 && number < 4);
            std::string& definition = (kind == 0 ? dcTables_ : acTables_)[number];
            definition = fields.Take(16);
            size_t symbols = 0;
            for (const char count : definition) symbols += static_cast<uint8_t>(count);
            definition += fields.Take(symbols);
        }
    }

    void ReadQuantizationTables(Fields fields) {
        while (!fields.IsEmpty()) {
            const auto [isWide, number] = fields.TakeHalves();
            Require(number < 4);
            quanta_[number] = isWide ? fields.TakeWord() : fields.TakeByte();
            fields.Take(isWide ? 2 * 63 : 63);
        }
    }

    void ReadScan(Fields fields) {
        const int32_t count = fields.TakeByte();
        Require(++scans_ <= kMaxJPEGScans && count >= 1 && count <= 4);
        Fields selectors(fields.Take(2 * static_cast<size_t>(count)));
        const int32_t first = fields.TakeByte(), last = fields.TakeByte();
        const auto [missingBefore, missing] = fields.TakeHalves();
        if (isProgressive_ && first > 0) return;
        Require(isProgressive_ ? last == 0 && missing <= 13 : missingBefore == 0 && missing == 0);
        const bool refines = missingBefore != 0;

        std::vector<Member> members;
        while (!selectors.IsEmpty()) {
            Component& component = FindComponent(selectors.TakeByte());
            const auto [dc, ac] = selectors.TakeHalves();
            Require(dc < 4 && ac < 4 && component.missingBits == (refines ? missing + 1 : -1));
            component.missingBits = missing;
            Member& member = members.emplace_back(
                Member{&component, count > 1 ? component.across : 1, count > 1 ? component.down : 1,
                       static_cast<size_t>(image_.GetUnitColumns() * component.across)});
            if (refines) continue;
            component.quantum = quanta_[component.quantizationTable];
            Require(component.quantum != 0);
            component.means.reserve(member.rowLength * image_.GetUnitRows() * component.down);
            if (missing > 0) component.coefficients.reserve(component.means.capacity());
            member.dc = std::make_unique<GJPEGHuffman>(dcTables_[dc], true);
            if (!isProgressive_) member.ac = std::make_unique<GJPEGHuffman>(acTables_[ac], false);
        }
        refines ? ReadNextBits(members, missing) : ReadFirstBits(members, missing);
    }

    Component& FindComponent(int32_t id) {
        const auto found = std::ranges::find(image_.components_, id, &Component::id);
        Require(found != image_.components_.end());
        return *found;
    }

    void ReadFirstBits(std::vector<Member>& members, int32_t shift) {
        ReadBlocks(members, [shift](GJPEGBits& bits, Member& member, size_t block) {
            Component& component = *member.component;
            member.previous = static_cast<uint16_t>(member.previous + member.dc->ReadDifference(bits));
            const auto coefficient = static_cast<uint16_t>(member.previous << shift);
            if (shift > 0) component.coefficients[block] = coefficient;
            component.means[block] = GetMean(coefficient, component.quantum);
            if (member.ac) member.ac->SkipBlock(bits);
        });
    }

    void ReadNextBits(std::vector<Member>& members, int32_t shift) {
        ReadBlocks(members, [shift](GJPEGBits& bits, Member& member, size_t block) {
            Component& component = *member.component;
            bits.Fill();
            component.coefficients[block] |= static_cast<uint16_t>(bits.Peek(1) << shift);
            component.means[block] = GetMean(component.coefficients[block], component.quantum);
            bits.Drop(1);
        });
    }

    // The columns and rows of units in a scan.
    std::pair<int32_t, int32_t> CountUnits(const std::vector<Member>& members) const {
        if (members.size() > 1) return {image_.GetUnitColumns(), image_.GetUnitRows()};
        const Component& component = *members[0].component;
        return {(image_.width_ * component.across - 1) / (8 * image_.mostAcross_) + 1,
                (image_.height_ * component.down - 1) / (8 * image_.mostDown_) + 1};
    }

    // Memory is touched as the data prove to be there.
    static void MakeRoom(Member& member, int32_t row) {
        Component& component = *member.component;
        const size_t count = std::max(component.means.size(), member.rowLength * (row + 1) * member.down);
        component.means.resize(count);
        if (component.missingBits > 0 || !component.coefficients.empty()) component.coefficients.resize(count);
    }

    template <class ReadBlock>
    void ReadBlocks(std::vector<Member>& members, ReadBlock readBlock) {
        const auto [columns, rows] = CountUnits(members);
        Intervals intervals(input_);
        GJPEGBits bits = intervals.Begin();
        int32_t unitsLeft = interval_ != 0 ? interval_ : INT32_MAX;
        for (int32_t row = 0; row < rows; ++row) {
            for (Member& member : members) MakeRoom(member, row);
            for (int32_t column = 0; column < columns; ++column, --unitsLeft) {
                if (unitsLeft == 0) {
                    bits = intervals.Restart(bits);
                    unitsLeft = interval_;
                    for (Member& member : members) member.previous = 0;
                }
                for (Member& member : members) {
                    const size_t unit = member.rowLength * row * member.down + column * member.across;
                    for (int32_t y = 0; y < member.down; ++y) {
                        for (int32_t x = 0; x < member.across; ++x) {
                            intervals.PrepareBlock(bits);
                            readBlock(bits, member, unit + member.rowLength * y + x);
                        }
                    }
                }
            }
        }
        intervals.End(bits);
    }

    Input input_;
    GJPEGBlockMeans& image_;
    bool isProgressive_ = false;
    int32_t interval_ = 0;
    int32_t scans_ = 0;
    int32_t quanta_[4] = {};
    std::string dcTables_[4], acTables_[4];
};

std::unique_ptr<GJPEGBlockMeans> GJPEGBlockMeans::Read(GInStream& source) try {
    std::unique_ptr<GJPEGBlockMeans> image(new GJPEGBlockMeans);
    Reader(source, *image).Read();
    return image;
} catch (const GSimpleException&) {
    return nullptr;
}

void GJPEGBlockMeans::GetRow(int32_t y, uint8_t* out) const {
    const size_t step = components_.size();
    for (const Component& component : components_) {
        const int32_t across = component.across, most = mostAcross_;
        const uint8_t* mean = component.means.data() + y * component.down / mostDown_ * GetUnitColumns() * across;
        uint8_t* sample = out++;
        for (int32_t left = GetWidth(), phase = 0; left > 0; --left, sample += step) {
            *sample = *mean;
            phase += across;
            if (phase >= most) {
                phase -= most;
                ++mean;
            }
        }
    }
}
