#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "colour/management/engines/BCMDirectTransform.h"
#include "colour/management/engines/BCMEngineProfile.h"

// A transform from the first of its spaces to the last.
//
// Colours on their way to a screen take the direct one where there is one. The library's transform starts unoptimised,
// since tabulating it takes up to 40 ms and most pages convert a few colours. Once it has converted so many that the
// tables would have paid, it is built again with them.
class BCMEngineLink : public GRefCount {
  public:
    static constexpr char kInvalid[] = "Link invalid";

    struct Recipe {
        std::vector<BCMEngineProfileRef> profiles;
        std::vector<BCMColorSpace> spaces;
        int32_t intent = 0;
        int32_t bits = 16;
        bool blackPointCompensation = false;
        bool allowsManyInks = false;          // 16 bits for more than four channels
        const char* bitmapFailure = nullptr;  // thrown in place of the answer false
    };

    // Throws with the given text when the library refuses.
    BCMEngineLink(Recipe recipe, const char* failure);
    BCMEngineLink(const BCMEngineLink&) = delete;
    ~BCMEngineLink() override;

    int32_t GetProfileCount() const { return static_cast<int32_t>(recipe_.spaces.size()); }
    BCMColorSpace GetColorSpace(int32_t index) const { return recipe_.spaces[static_cast<size_t>(index)]; }
    int32_t GetChannelCount(int32_t index) const { return BCMGetChannelCount(GetColorSpace(index)); }

    // Colours in their natural ranges; values outside are clamped. The link must be one of 16 bits. False when the
    // library fails; the output may then be written in part.
    bool MatchColors(int64_t count, const double* input, double* output);
    // Pixels as the link was made for, 8 or 16 bits a sample. False when the library fails, unless the recipe has a
    // text for that.
    bool MatchBitmap(int64_t count, const uint8_t* input, uint8_t* output);

  private:
    void Build(bool optimised);
    void CountColors(int64_t count);
    bool TransformBitmap(int64_t count, const uint8_t* input, uint8_t* output);

    Recipe recipe_;
    std::unique_ptr<BCMDirectTransform> direct_;
    void* transform_ = nullptr;
    int64_t converted_ = 0;
    bool optimised_ = false;
};

using BCMEngineLinkRef = BCMHandle<BCMEngineLink>;
