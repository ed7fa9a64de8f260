#include "tools/aids/fuzz/GDamage.h"

#include <algorithm>
#include <cctype>
#include <iterator>

namespace {

// Numbers at which readers stumble.
constexpr const char* kNumbers[] = {
    "0",          "1",           "-1",         "255",      "256",  "65536", "99999",      "1e9",
    "2147483647", "-2147483648", "4294967296", "0.000001", "-0.5", "32768", "1000000000", "999999999999999999999999"};

class Damager {
  public:
    Damager(std::string& bytes, std::mt19937& random) : bytes_(bytes), random_(random) {}

    void DamageOnce() {
        if (bytes_.empty()) return;
        switch (Below(10)) {
            case 0:
            case 1:
                bytes_[Below(bytes_.size())] = static_cast<char>(Below(256));
                break;
            case 2:
                bytes_[Below(bytes_.size())] ^= static_cast<char>(1 << Below(8));
                break;
            case 3:
            case 4:
            case 5:
                ReplaceNumber();
                break;
            case 6:
                SwapNames();
                break;
            case 7:
                CopyStretch();
                break;
            case 8:
                bytes_.erase(Below(bytes_.size()), 1 + Below(40));
                break;
            default:
                if (Below(8) == 0) bytes_.resize(Below(bytes_.size()));
        }
    }

  private:
    size_t Below(size_t limit) { return random_() % limit; }

    static bool IsDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }

    // Small numbers also make references to other objects.
    std::string MakeNumber() {
        switch (Below(8)) {
            case 0:
            case 1:
            case 2:
                return std::to_string(Below(20));
            case 3:
                return std::to_string(random_() >> Below(32));
            case 4:
                return Below(2) ? std::string(1 + Below(320), '9') : "0." + std::string(Below(320), '0') + "1";
            default:
                return kNumbers[Below(std::size(kNumbers))];
        }
    }

    void ReplaceNumber() {
        const auto start =
            std::find_if(bytes_.begin() + static_cast<long>(Below(bytes_.size())), bytes_.end(), IsDigit);
        const auto end = std::find_if_not(start, bytes_.end(), IsDigit);
        bytes_.replace(start, end, MakeNumber());
    }

    // The place and length of a name behind a random place.
    std::pair<size_t, size_t> FindName() {
        const size_t start = bytes_.find('/', Below(bytes_.size()));
        if (start == bytes_.npos) return {0, 0};
        const size_t end = std::min(bytes_.find_first_of(" /<>[]()\r\n", start + 1), bytes_.size());
        return {start, end - start};
    }

    void SwapNames() {
        const auto [from, length] = FindName();
        const std::string name = bytes_.substr(from, length);
        const auto [to, replaced] = FindName();
        bytes_.replace(to, replaced, name);
    }

    void CopyStretch() {
        const std::string stretch = bytes_.substr(Below(bytes_.size()), 1 + Below(200));
        const size_t to = Below(bytes_.size());
        bytes_.replace(to, Below(2) ? stretch.size() : 0, stretch);
    }

    std::string& bytes_;
    std::mt19937& random_;
};

}  // namespace

void GDamageOnce(std::string& bytes, std::mt19937& random) {
    Damager(bytes, random).DamageOnce();
}
