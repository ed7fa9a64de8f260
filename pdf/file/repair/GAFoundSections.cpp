#include "pdf/file/repair/GAFoundSections.h"

#include <algorithm>
#include <tuple>

void GAFoundSections::AddTable(int64_t offset) {
    _currentTable = offset;
    _tables.push_back(offset);
}

void GAFoundSections::AddXRefStream(int64_t offset, const GARawObjectReader::Object& stream) {
    _streams.push_back(offset);
    _trailers.push_back({offset, offset, stream.Has(GARawObjectReader::kRoot)});
    if (stream.HasInteger(GARawObjectReader::kPrev))
        _namedStreams.insert(stream.values[GARawObjectReader::kPrev].integer);
}

void GAFoundSections::AddTrailer(int64_t position, const GARawObjectReader::Object& trailer) {
    _trailers.push_back({_currentTable, position, trailer.Has(GARawObjectReader::kRoot)});
    if (_currentTable == 0 || !trailer.HasInteger(GARawObjectReader::kXRefStm)) return;
    const int64_t stream = trailer.values[GARawObjectReader::kXRefStm].integer;
    _streamsOfTables[_currentTable] = stream;
    _namedStreams.insert(stream);
}

std::vector<int64_t> GAFoundSections::GetNewestFirst() const {
    std::vector<int64_t> sections = _tables.empty() ? _streams : _tables;
    if (_isLinearized) {
        // The second half of the file, with the older section, is missing.
        if (sections.size() < 2) return {};
        std::swap(sections[0], sections[1]);
    }
    std::ranges::reverse(sections);
    return _tables.empty() ? sections : GetHybridsNewestFirst(sections);
}

std::vector<int64_t> GAFoundSections::GetHybridsNewestFirst(const std::vector<int64_t>& tables) const {
    if (_namedStreams.size() != _streams.size()) return {};
    std::vector<int64_t> sections;
    for (const int64_t table : tables) {
        sections.push_back(table);
        const auto named = _streamsOfTables.find(table);
        if (named == _streamsOfTables.end()) continue;
        const auto index = std::distance(_namedStreams.begin(), _namedStreams.find(named->second));
        sections.push_back(_streams[index]);
    }
    return sections;
}

int64_t GAFoundSections::GetTrailer(int64_t section) const {
    const auto rank = [section](const Trailer& trailer) {
        return std::tuple(trailer.hasRoot, trailer.section == section, trailer.position);
    };
    const auto best = std::ranges::max_element(_trailers, {}, rank);
    return best == _trailers.end() ? -1 : best->position;
}
