#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "renderer/inks/GprColorContext.h"

class GOColorInfoReport;
class GOColorSpaceResource;
class GOColorValue;

// One spot channel: its colorant, and the space and place in it where the name was first met.
struct GprSpotColorant {
    std::string name;
    GSharedObject<GOColorSpaceResource> space;
    int32_t index;
};

// A space of process components, and whether it takes the profiles of destinations.
struct GprProcessTarget {
    GSharedObject<GOColorSpaceResource> space;
    bool isOutputSpace = false;
};

// The plan of a page's spot channels, shared by everything that is painted for it.
//
// Separation and DeviceN colours keep their inks in channels of their own through all transparency and are folded into
// the process colour when bytes are made. The plan holds the spot names that the page uses, sorted, and for each of its
// Separation and DeviceN spaces the channel of every colorant: 0 to 3 are the process inks, 4 + k is spot k.
class GprColorantMap : public GRefCount {
  public:
    enum Channel : int32_t { kNone = -1, kAll = -2, kUnknown = -3, kFirstSpot = 4 };

    // Without spot channels: every spot colour goes through its alternate space.
    GprColorantMap();
    // With a channel for each spot colorant that the report names.
    explicit GprColorantMap(const GOColorInfoReport& report);
    ~GprColorantMap() override;

    int32_t GetSpotCount() const { return static_cast<int32_t>(spots_.size()); }
    const std::vector<GprSpotColorant>& GetSpots() const { return spots_; }
    // kUnknown for a spot colorant without a channel.
    int32_t ChannelOfColorant(const std::string& name) const;

    // Whether the colours of a space go into the channels of its inks. Those of every other space are process colours,
    // if need be those of its alternate space. Conversion and overprint both follow this answer.
    bool KeepsInks(const GSharedObject<GOColorSpaceResource>& space);
    // Whether a space, or that of its palette, has only the ink "None", which neither marks nor knocks out.
    bool MarksNothing(const GSharedObject<GOColorSpaceResource>& space);

    // The rest is for spaces that keep their inks. A value as process components of `used` and spot values.
    GprPaintColor SplitDeviceNValue(const GOColorValue& value, const GSharedObject<GOColorSpaceResource>& from,
                                    const GprProcessTarget& target, GprProcessTarget& used);
    // A Separation is split as a DeviceN space of one colorant is.
    GprPaintColor SplitSeparationValue(const GOColorValue& value, const GSharedObject<GOColorSpaceResource>& from,
                                       const GprProcessTarget& target, GprProcessTarget& used) {
        return SplitDeviceNValue(value, from, target, used);
    }
    // The same for rows of samples with all channels of a pixel side by side.
    void SplitSamples(const std::vector<double>& samples, const GSharedObject<GOColorSpaceResource>& from,
                      const GprProcessTarget& target, std::vector<double>& process, std::vector<double>& spots,
                      GprProcessTarget& used);
    // One flag for each channel that colours of a space paint.
    void SpotMasks(const GSharedObject<GOColorSpaceResource>& from, const GprProcessTarget& target,
                   std::vector<uint8_t>& process, std::vector<uint8_t>& spots, GprProcessTarget& used);

  private:
    struct Entry {
        std::vector<int32_t> channels;  // one for each colorant
        bool usesProcess = false;
        bool usesAlternate = false;  // has a colorant without a channel
    };

    void AddSpotName(const std::string& name, const GSharedObject<GOColorSpaceResource>& space, int32_t index);
    const Entry& Find(const GSharedObject<GOColorSpaceResource>& space);
    GprProcessTarget ChooseProcess(const Entry& entry, const GprProcessTarget& target) const;

    std::vector<GprSpotColorant> spots_;
    std::unordered_map<const GOColorSpaceResource*, Entry> entries_;
    std::vector<GSharedObject<GOColorSpaceResource>> known_;  // keeps the keys of the table alive
};

// Whether a space is a Separation or DeviceN space.
bool GprHoldsInks(const GOColorSpaceResource& space);
