#include "foundation/GPreferences.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "foundation/geometry/GUnitOfMeasure.h"
#include "foundation/text/GUniqueID.h"

namespace {

// Values by "section/key".
class Provider : public GPreferenceProvider {
  public:
    Provider(std::map<std::string, std::string> values, int& saves) : values_(std::move(values)), saves_(saves) {}
    bool HasValue(const GBuffer& section, const GBuffer& key) override { return values_.contains(Name(section, key)); }
    GString GetValue(const GBuffer& section, const GBuffer& key) override {
        return values_[Name(section, key)].c_str();
    }
    void Save() override { ++saves_; }

  private:
    static std::string Name(const GBuffer& section, const GBuffer& key) { return (section + "/" + key).GetCString(); }

    std::map<std::string, std::string> values_;
    int& saves_;
};

GString FormatInch() {
    GString text;
    GUnitOfMeasure::FormatLength(text, 72, 1);
    return text;
}

TEST(GPreferences, TheUnitComesFromTheFirstProviderOrTheSharedOne) {
    int saves = 0;
    const auto provide = [&](std::map<std::string, std::string> values) {
        return std::make_unique<Provider>(std::move(values), saves);
    };
    EXPECT_EQ(FormatInch(), "72 pt");
    GPreferences::AddProvider(provide({{"General/Unit", "cm"}}));
    GPreferences::SetSharedProvider(provide({{"General/Unit", "mm"}}));
    EXPECT_EQ(FormatInch(), "2.54 cm");
    GPreferences::AddProvider(provide({{"General/Unit", "in"}, {"PrefSharing/General", "true"}}));
    EXPECT_EQ(FormatInch(), "25.4 mm");
    GPreferences::Terminate();
    EXPECT_EQ(saves, 3);
    EXPECT_FALSE(GPreferences::HasValue("General", "Unit"));
}

TEST(GUniqueID, CountsUp) {
    GUniqueID first, second;
    GNewUniqueID(first);
    GNewUniqueID(second);
    EXPECT_EQ(second.GetValue(), first.GetValue() + 1);
}

}  // namespace
