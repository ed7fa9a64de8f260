#pragma once

#include <freetype/freetype.h>
#include <freetype/ftmm.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <vector>

// A font as FreeType alone reads it, to judge what we write.
class GFTestFace {
  public:
    explicit GFTestFace(std::string bytes) : bytes_(std::move(bytes)) {
        FT_Init_FreeType(&library_);
        const auto* data = reinterpret_cast<const FT_Byte*>(bytes_.data());
        if (FT_New_Memory_Face(library_, data, static_cast<FT_Long>(bytes_.size()), 0, &face_) == 0) return;
        FT_Done_FreeType(library_);
        throw std::runtime_error("FreeType doesn't open the font");
    }
    GFTestFace(const GFTestFace&) = delete;
    ~GFTestFace() { FT_Done_FreeType(library_); }

    FT_Face Get() const { return face_; }
    FT_Face operator->() const { return face_; }

    std::string GetName(FT_UInt gid) const {
        char name[256] = "";
        if (FT_HAS_GLYPH_NAMES(face_)) FT_Get_Glyph_Name(face_, gid, name, sizeof(name));
        return name;
    }
    // The advance, then x and y of each point, in the font's units; empty when the glyph can't be loaded.
    std::vector<long> GetGlyph(FT_UInt gid) const {
        if (FT_Load_Glyph(face_, gid, FT_LOAD_NO_SCALE)) return {};
        std::vector<long> numbers = {face_->glyph->metrics.horiAdvance};
        const FT_Outline& outline = face_->glyph->outline;
        for (int i = 0; i < outline.n_points; ++i)
            numbers.insert(numbers.end(), {outline.points[i].x, outline.points[i].y});
        return numbers;
    }
    // The first glyph that hasn't the same name, and within a unit the same advance and points, as text; empty if none.
    std::string FindDifference(const GFTestFace& other) const {
        if (face_->num_glyphs != other->num_glyphs || face_->units_per_EM != other->units_per_EM) return "count or em";
        const auto isNear = [](long a, long b) { return std::labs(a - b) <= 1; };
        for (FT_UInt gid = 0; gid < face_->num_glyphs; ++gid) {
            const std::vector<long> own = GetGlyph(gid);
            if (!own.empty() && GetName(gid) == other.GetName(gid) &&
                std::ranges::equal(own, other.GetGlyph(gid), isNear))
                continue;
            return "glyph " + std::to_string(gid) + " " + GetName(gid);
        }
        return "";
    }

  private:
    std::string bytes_;
    FT_Library library_ = nullptr;
    FT_Face face_ = nullptr;
};
