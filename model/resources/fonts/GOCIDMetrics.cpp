#include "model/resources/fonts/GOCIDMetrics.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "model/resources/fonts/GOFontDescriptor.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"

GOCIDMetrics::GOCIDMetrics(const GADict& descendant)
    : widths_(Read(descendant, "W", 1)),
      verticals_(Read(descendant, "W2", 3)),
      defaultWidth_(GOGetNumber(descendant, "DW", 1000)) {
    const GAObject vertical = descendant.Get(GNameKey("DW2"));
    if (vertical.GetType() != GAType::Array || vertical.ToArray().GetCount() < 2) return;
    const GAObject height = vertical.ToArray().Get(0), displacement = vertical.ToArray().Get(1);
    if (height.GetType() == GAType::Number) defaultHeight_ = height.ToNumber().GetReal();
    if (displacement.GetType() == GAType::Number) defaultDisplacement_ = displacement.ToNumber().GetReal();
}

// Two forms follow one another: "first [values of the first glyph, of the next ...]" and "first last values".
GOCIDMetrics::Ranges GOCIDMetrics::Read(const GADict& descendant, const char* key, int32_t valueCount) {
    Ranges ranges;
    const GAObject entry = descendant.Get(GNameKey(key));
    if (entry.GetType() != GAType::Array) return ranges;

    std::vector<double> numbers;
    const auto readNumbers = [&](const GAArray& array) {
        std::vector<double> values;
        GAObject element;
        for (GAArrayIterator i(array); i.Next(element);) {
            values.push_back(GAAsReal(element, 0));
        }
        return values;
    };
    const auto add = [&](double first, double last, const double* values) {
        constexpr double kLastCID = 65535;
        first = std::max(first, 0.0);
        last = std::min(last, kLastCID);
        if (!(first <= last)) return;
        Range range{static_cast<int32_t>(first), static_cast<int32_t>(last), {}};
        std::copy_n(values, valueCount, range.values);
        ranges.push_back(range);
    };
    GAObject element;
    for (GAArrayIterator i(entry.ToArray()); i.Next(element);) {
        if (element.GetType() == GAType::Array && !numbers.empty()) {
            const std::vector<double> values = readNumbers(element.ToArray());
            double cid = numbers.back();
            for (size_t j = 0; j + valueCount <= values.size(); j += valueCount, ++cid) add(cid, cid, &values[j]);
            numbers.clear();
        } else if (element.GetType() == GAType::Number) {
            numbers.push_back(element.ToNumber().GetReal());
            if (numbers.size() < size_t{2} + valueCount) continue;
            add(numbers[0], numbers[1], &numbers[2]);
            numbers.clear();
        }
    }
    return Disentangle(std::move(ranges));
}

GOCIDMetrics::Ranges GOCIDMetrics::Disentangle(Ranges ranges) {
    const auto overlaps = [](const Range& a, const Range& b) { return a.last >= b.first; };
    if (std::ranges::adjacent_find(ranges, overlaps) == ranges.end()) return ranges;

    // The range that holds from each of these CIDs up to the next; null for none, as at the last.
    std::map<int32_t, const Range*> owners = {{0, nullptr}};
    for (const Range& range : ranges) {
        const auto end = owners.upper_bound(range.last + 1);
        const Range* behind = std::prev(end)->second;
        owners.erase(owners.lower_bound(range.first), end);
        owners.emplace_hint(end, range.first, &range);
        owners.emplace_hint(end, range.last + 1, behind);
    }
    Ranges pieces;
    for (auto owner = owners.begin(); owner != owners.end(); ++owner) {
        if (!owner->second) continue;
        Range& piece = pieces.emplace_back(*owner->second);
        piece.first = owner->first;
        piece.last = std::next(owner)->first - 1;
    }
    return pieces;
}

const GOCIDMetrics::Range* GOCIDMetrics::Find(const Ranges& ranges, int32_t cid) {
    const auto next = std::upper_bound(ranges.begin(), ranges.end(), cid,
                                       [](int32_t wanted, const Range& range) { return wanted < range.first; });
    return next != ranges.begin() && cid <= next[-1].last ? &next[-1] : nullptr;
}

double GOCIDMetrics::GetWidth(int32_t cid) const {
    const Range* range = Find(widths_, cid);
    return range ? range->values[0] : defaultWidth_;
}

double GOCIDMetrics::GetVerticalDisplacement(int32_t cid) const {
    const Range* range = Find(verticals_, cid);
    return range ? range->values[0] : defaultDisplacement_;
}

void GOCIDMetrics::GetPositionVector(int32_t cid, double& x, double& y) const {
    const Range* range = Find(verticals_, cid);
    x = range ? range->values[1] : GetWidth(cid) / 2;
    y = range ? range->values[2] : defaultHeight_;
}
