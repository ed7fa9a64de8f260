#include "renderer/inks/GprColorantMap.h"

#include <algorithm>

#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GOSpecialColorSpace.h"
#include "foundation/GLimits.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/messages/GException.h"
#include "model/document/GOObjectFactory.h"
#include "renderer/GprDamage.h"

namespace {

constexpr std::string_view kProcessNames[] = {"Cyan", "Magenta", "Yellow", "Black"};

std::vector<std::string> ColorantsOf(GOColorSpaceResource& space) {
    GArray<GBuffer> names;
    static_cast<GOSpecialColorSpace&>(space).GetColorantNames(names);
    std::vector<std::string> result;
    for (const GBuffer& name : names) result.emplace_back(name.GetView());
    return result;
}

bool HoldsCMYK(const GOColorSpaceResource& space) {
    return space.GetType() == GOColorSpaceType::DeviceCMYK ||
           (space.GetType() == GOColorSpaceType::ICCBased && space.GetComponentCount() == 4);
}

}  // namespace

bool GprHoldsInks(const GOColorSpaceResource& space) {
    return space.GetType() == GOColorSpaceType::Separation || space.GetType() == GOColorSpaceType::DeviceN;
}

GprColorantMap::GprColorantMap() = default;

GprColorantMap::GprColorantMap(const GOColorInfoReport& report) {
    std::vector<GSharedObject<GOColorSpaceResource>> spaces;
    for (const GOColorInfoReport::Entry& entry : report.GetSpaces()) {
        if (GprHoldsInks(*entry.space)) spaces.push_back(entry.space);
    }
    for (const auto& space : spaces) {
        const auto names = ColorantsOf(*space);
        for (size_t i = 0; i < names.size(); ++i) AddSpotName(names[i], space, static_cast<int32_t>(i));
    }
    for (const auto& space : spaces) Find(space);
}

GprColorantMap::~GprColorantMap() = default;

void GprColorantMap::AddSpotName(const std::string& name, const GSharedObject<GOColorSpaceResource>& space,
                                 int32_t index) {
    if (ChannelOfColorant(name) != kUnknown) return;
    if (GetSpotCount() >= kMaxSpotChannels) return;
    const auto place =
        std::lower_bound(spots_.begin(), spots_.end(), name,
                         [](const GprSpotColorant& spot, const std::string& n) { return spot.name < n; });
    spots_.insert(place, {name, space, index});
}

int32_t GprColorantMap::ChannelOfColorant(const std::string& name) const {
    if (name == "None") return kNone;
    if (name == "All") return kAll;
    for (int32_t i = 0; i < kFirstSpot; ++i) {
        if (name == kProcessNames[i]) return i;
    }
    for (size_t i = 0; i < spots_.size(); ++i) {
        if (spots_[i].name == name) return kFirstSpot + static_cast<int32_t>(i);
    }
    return kUnknown;
}

const GprColorantMap::Entry& GprColorantMap::Find(const GSharedObject<GOColorSpaceResource>& space) {
    const auto found = entries_.find(space.Get());
    if (found != entries_.end()) return found->second;
    Entry entry;
    const std::vector<std::string> names = ColorantsOf(*space);
    for (const std::string& name : names) {
        const int32_t channel = ChannelOfColorant(name);
        entry.channels.push_back(channel);
        entry.usesProcess |= channel >= 0 && channel < kFirstSpot;
        // Beside real inks, components without one may hold a whole colour, which only the tint transform can tell.
        entry.usesAlternate |= channel == kUnknown || (channel == kNone && names.size() > 1);
    }
    known_.push_back(space);
    return entries_[space.Get()] = std::move(entry);
}

bool GprColorantMap::KeepsInks(const GSharedObject<GOColorSpaceResource>& space) {
    return GprHoldsInks(*space) && !Find(space).usesAlternate;
}

bool GprColorantMap::MarksNothing(const GSharedObject<GOColorSpaceResource>& space) try {
    if (space->GetType() == GOColorSpaceType::Indexed) return MarksNothing(GprPatternBaseSpace(space));
    if (!GprHoldsInks(*space)) return false;
    const std::vector<int32_t>& channels = Find(space).channels;
    return !channels.empty() && std::ranges::all_of(channels, [](int32_t channel) { return channel == kNone; });
} catch (const GException& failure) {
    // Whoever converts a colour of the space will report its damage.
    GprPassOnUnlessDamage(failure);
    return false;
}

GprProcessTarget GprColorantMap::ChooseProcess(const Entry& entry, const GprProcessTarget& target) const {
    if (!entry.usesProcess || HoldsCMYK(*target.space)) return target;
    return {GSharedObject<GOColorSpaceResource>(GOObjectFactory::Get()->GetDeviceCMYK()), false};
}

GprPaintColor GprColorantMap::SplitDeviceNValue(const GOColorValue& value,
                                                const GSharedObject<GOColorSpaceResource>& from,
                                                const GprProcessTarget& target, GprProcessTarget& used) {
    GArray<double> tints;
    value.GetComponents(tints);
    GprPaintColor color;
    SplitSamples(std::vector<double>(tints.begin(), tints.end()), from, target, color.process, color.spots, used);
    return color;
}

void GprColorantMap::SplitSamples(const std::vector<double>& samples, const GSharedObject<GOColorSpaceResource>& from,
                                  const GprProcessTarget& target, std::vector<double>& process,
                                  std::vector<double>& spots, GprProcessTarget& used) {
    const Entry& entry = Find(from);
    const bool all = entry.channels.size() == 1 && entry.channels[0] == kAll;
    used = all ? target : ChooseProcess(entry, target);
    const size_t processCount = static_cast<size_t>(used.space->GetComponentCount()), count = entry.channels.size();

    // Which component feeds a channel; -1 is no ink.
    std::vector<int32_t> sources(processCount + spots_.size(), all ? 0 : -1);
    for (size_t i = 0; i < count && !all; ++i) {
        const int32_t channel = entry.channels[i];
        if (channel >= kFirstSpot) sources[processCount + static_cast<size_t>(channel - kFirstSpot)] = int32_t(i);
        if (channel >= 0 && channel < kFirstSpot) sources[static_cast<size_t>(channel)] = int32_t(i);
    }
    const bool holdsInk = HoldsCMYK(*used.space);
    process.clear(), spots.clear();
    for (size_t pixel = 0; count && pixel + count <= samples.size(); pixel += count) {
        for (size_t j = 0; j < sources.size(); ++j) {
            const bool isProcess = j < processCount;
            const double tint = sources[j] < 0 ? 0 : samples[pixel + static_cast<size_t>(sources[j])];
            (isProcess ? process : spots).push_back(isProcess && !holdsInk ? 1 - tint : tint);
        }
    }
}

void GprColorantMap::SpotMasks(const GSharedObject<GOColorSpaceResource>& from, const GprProcessTarget& target,
                               std::vector<uint8_t>& process, std::vector<uint8_t>& spots, GprProcessTarget& used) {
    const Entry& entry = Find(from);
    used = ChooseProcess(entry, target);
    process.assign(static_cast<size_t>(used.space->GetComponentCount()), 0);
    spots.assign(spots_.size(), 0);
    for (const int32_t channel : entry.channels) {
        if (channel == kAll) {
            std::fill(process.begin(), process.end(), 1);
            std::fill(spots.begin(), spots.end(), 1);
        } else if (channel >= kFirstSpot) {
            spots[static_cast<size_t>(channel - kFirstSpot)] = 1;
        } else if (channel >= 0) {
            process[static_cast<size_t>(channel)] = 1;
        }
    }
}
