#include "colour/management/engines/BCMToneCurve.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t kCurve = 0x63757276, kFormula = 0x70617261;

}  // namespace

bool BCMToneCurve::Read(GCProfileBytes tag) {
    switch (GCReadUInt32(tag, 0)) {
        case kCurve:
            return ReadTable(tag);
        case kFormula:
            return ReadFormula(tag);
        default:
            return false;
    }
}

bool BCMToneCurve::ReadTable(GCProfileBytes tag) {
    const size_t count = GCReadUInt32(tag, 8);
    constexpr size_t kMostEntries = 65536;  // one for each value of 16 bits
    if (tag.size() < 12 || count > std::min((tag.size() - 12) / 2, kMostEntries)) return false;
    if (count == 0) return true;
    if (count == 1) {
        g_ = GCReadUInt16(tag, 12) / 256.0;
        return g_ > 0;
    }
    for (size_t i = 0; i < count; ++i) table_.push_back(GCReadUInt16(tag, 12 + 2 * i) / 65535.0);
    return std::is_sorted(table_.begin(), table_.end());
}

bool BCMToneCurve::ReadFormula(GCProfileBytes tag) {
    constexpr size_t kCounts[] = {1, 3, 4, 5, 7};
    const size_t type = GCReadUInt16(tag, 8);
    if (type > 4 || tag.size() < 12 + 4 * kCounts[type]) return false;
    const auto number = [&](size_t index) { return GCReadFixed(tag, 12 + 4 * index); };
    g_ = number(0);
    if (type >= 1) a_ = number(1), b_ = number(2);
    if (g_ <= 0 || a_ <= 0) return false;
    if (type == 2) e_ = f_ = number(3);
    if (type == 1 || type == 2) d_ = -b_ / a_;
    if (type >= 3) c_ = number(3), d_ = number(4);
    if (type == 4) e_ = number(5), f_ = number(6);
    return c_ >= 0;
}

double BCMToneCurve::Evaluate(double x) const {
    if (table_.empty()) return x >= d_ ? std::pow(std::max(a_ * x + b_, 0.0), g_) + e_ : c_ * x + f_;
    const double place = x * static_cast<double>(table_.size() - 1);
    const size_t i = std::min(static_cast<size_t>(place), table_.size() - 2);
    return table_[i] + (table_[i + 1] - table_[i]) * (place - static_cast<double>(i));
}

double BCMToneCurve::Invert(double y) const {
    if (table_.empty()) {
        if (y >= Evaluate(d_) || c_ == 0) return (std::pow(std::max(y - e_, 0.0), 1 / g_) - b_) / a_;
        return (y - f_) / c_;
    }
    const auto above = std::upper_bound(table_.begin(), table_.end(), y);
    if (above == table_.begin()) return 0;
    if (above == table_.end()) return 1;
    const double low = above[-1];
    return (static_cast<double>(above - table_.begin() - 1) + (y - low) / (*above - low)) /
           static_cast<double>(table_.size() - 1);
}
