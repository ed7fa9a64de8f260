#include "pdf/file/repair/GAFoundSections.h"

#include <algorithm>
#include <tuple>

void GAFoundSections::AddTable(int64_t offset) {
    currentTable_ = offset;
    tables_.push_back(offset);
}

void GAFoundSections::AddXRefStream(int64_t offset, const GARawObjectReader::Object& stream) {
    streams_.push_back(offset);
    trailers_.push_back({offset, offset, stream.Has(GARawObjectReader::kRoot)});
    if (stream.HasInteger(GARawObjectReader::kPrev))
        namedStreams_.insert(stream.values[GARawObjectReader::kPrev].integer);
}

void GAFoundSections::AddTrailer(int64_t position, const GARawObjectReader::Object& trailer) {
    trailers_.push_back({currentTable_, position, trailer.Has(GARawObjectReader::kRoot)});
    if (currentTable_ == 0 || !trailer.HasInteger(GARawObjectReader::kXRefStm)) return;
    const int64_t stream = trailer.values[GARawObjectReader::kXRefStm].integer;
    streamsOfTables_[currentTable_] = stream;
    namedStreams_.insert(stream);
}

std::vector<int64_t> GAFoundSections::GetNewestFirst() const {
    std::vector<int64_t> sections = tables_.empty() ? streams_ : tables_;
    if (isLinearized_) {
        // The second half of the file, with the older section, is missing.
        if (sections.size() < 2) return {};
        std::swap(sections[0], sections[1]);
    }
    std::ranges::reverse(sections);
    return tables_.empty() ? sections : GetHybridsNewestFirst(sections);
}

std::vector<int64_t> GAFoundSections::GetHybridsNewestFirst(const std::vector<int64_t>& tables) const {
    if (namedStreams_.size() != streams_.size()) return {};
    std::vector<int64_t> sections;
    for (const int64_t table : tables) {
        sections.push_back(table);
        const auto named = streamsOfTables_.find(table);
        if (named == streamsOfTables_.end()) continue;
        const auto index = std::distance(namedStreams_.begin(), namedStreams_.find(named->second));
        sections.push_back(streams_[index]);
    }
    return sections;
}

int64_t GAFoundSections::GetTrailer(int64_t section) const {
    const auto rank = [section](const Trailer& trailer) {
        return std::tuple(trailer.hasRoot, trailer.section == section, trailer.position);
    };
    const auto best = std::ranges::max_element(trailers_, {}, rank);
    return best == trailers_.end() ? -1 : best->position;
}
