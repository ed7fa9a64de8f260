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

// Where the colours of a Separation or DeviceN space go: the process space to use and, for each of its components and
// each spot channel, something about it.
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

    // Inks are kept apart only where they may overprint one another. Elsewhere a screen shows them in their alternate
    // colours, as it has no inks, and no raster has to carry their channels.
    GprColorantMap(const GOColorInfoReport& report, bool overprints);
    ~GprColorantMap() override;

    int32_t GetSpotCount() const { return static_cast<int32_t>(spots_.size()); }
    const std::vector<GprSpotColorant>& GetSpots() const { return spots_; }

    // False where the colours of a space go through its alternate space.
    bool KeepsInks(const GSharedObject<GOColorSpaceResource>& space);

    // A Separation or DeviceN value as process components of `used` and spot values.
    GprPaintColor SplitValue(const GOColorValue& value, const GSharedObject<GOColorSpaceResource>& from,
                             const GprProcessTarget& target, GprProcessTarget& used);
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
    int32_t ChannelOfColorant(const std::string& name) const;
    const Entry& Find(const GSharedObject<GOColorSpaceResource>& space);
    GprProcessTarget ChooseProcess(const Entry& entry, const GprProcessTarget& target) const;

    bool overprints_;
    std::vector<GprSpotColorant> spots_;
    std::unordered_map<const GOColorSpaceResource*, Entry> entries_;
    std::vector<GSharedObject<GOColorSpaceResource>> known_;  // keeps the keys of the table alive
};
