#include "fonts/access/programs/GFGlyph.h"

#include <freetype/freetype.h>
#include <freetype/ftbbox.h>
#include <freetype/ftoutln.h>

#include <algorithm>
#include <cmath>

#include "fonts/access/GFException.h"
#include "foundation/GLimits.h"

namespace {

// Turns FreeType's outline into a path. A moveto is written only when something is drawn from it.
class OutlineWriter {
  public:
    OutlineWriter(GPathData& path, double scale) : path_(path), scale_(scale) {}

    bool Write(FT_Outline& outline) {
        static const FT_Outline_Funcs kCalls = {MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
        if (FT_Outline_Decompose(&outline, &kCalls, this)) return false;
        Close();
        return farthest_ < kMaxGlyphCoordinate;
    }

  private:
    static OutlineWriter& This(void* user) { return *static_cast<OutlineWriter*>(user); }
    static int MoveTo(const FT_Vector* to, void* user) {
        This(user).Close();
        This(user).current_ = This(user).Scale(to);
        return 0;
    }
    static int LineTo(const FT_Vector* to, void* user) {
        const GPoint end = This(user).Scale(to);
        if (!(end == This(user).current_)) This(user).Open().LineTo(end);
        This(user).current_ = end;
        return 0;
    }
    static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* user) {
        const GPoint start = This(user).current_;
        const GPoint c = This(user).Scale(control);
        const GPoint end = This(user).Scale(to);
        This(user).Open().CurveTo({(2 * c.x + start.x) / 3, (2 * c.y + start.y) / 3},
                                  {(2 * c.x + end.x) / 3, (2 * c.y + end.y) / 3}, end);
        This(user).current_ = end;
        return 0;
    }
    static int CubicTo(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
        const GPoint c1 = This(user).Scale(control1);
        const GPoint c2 = This(user).Scale(control2);
        const GPoint end = This(user).Scale(to);
        This(user).Open().CurveTo(c1, c2, end);
        This(user).current_ = end;
        return 0;
    }

    GPoint Scale(const FT_Vector* point) {
        const GPoint scaled = {static_cast<double>(point->x) * scale_, static_cast<double>(point->y) * scale_};
        farthest_ = std::max({farthest_, std::fabs(scaled.x), std::fabs(scaled.y)});
        return scaled;
    }
    GPathData& Open() {
        if (!isOpen_) path_.MoveTo(current_);
        isOpen_ = true;
        return path_;
    }
    void Close() {
        if (isOpen_) path_.ClosePath();
        isOpen_ = false;
    }

    GPathData& path_;
    double scale_;
    GPoint current_;
    bool isOpen_ = false;
    double farthest_ = 0;
};

GRect GetBounds(FT_Outline& outline, double scale) {
    FT_BBox box = {};
    if (FT_Outline_Get_BBox(&outline, &box)) FT_Outline_Get_CBox(&outline, &box);
    return {static_cast<double>(box.xMin) * scale, static_cast<double>(box.yMin) * scale,
            static_cast<double>(box.xMax) * scale, static_cast<double>(box.yMax) * scale};
}

}  // namespace

GFGlyphImp::GFGlyphImp(FT_FaceRec_* face, bool sized, double scale) {
    constexpr double kOne = 65536;  // in 16.16
    const FT_GlyphSlot slot = face->glyph;
    const FT_Glyph_Metrics& metrics = slot->metrics;
    // The size's own scale leads from font units to its coordinates.
    if (sized && face->size->metrics.x_scale > 0) scale *= kOne / static_cast<double>(face->size->metrics.x_scale);

    if (slot->format == FT_GLYPH_FORMAT_OUTLINE) {
        if (OutlineWriter(outline, scale).Write(slot->outline)) {
            box = GetBounds(slot->outline, scale);
        } else {
            outline.Clear();
        }
    }
    advanceWidth =
        std::clamp(static_cast<double>(metrics.horiAdvance) * scale, -kMaxGlyphCoordinate, kMaxGlyphCoordinate);
    verticalAdvance = -1000;
    verticalOrigin = {advanceWidth / 2, 880};
    if (FT_HAS_VERTICAL(face)) {
        verticalAdvance = -static_cast<double>(metrics.vertAdvance) * scale;
        verticalOrigin = {static_cast<double>(metrics.horiBearingX - metrics.vertBearingX) * scale,
                          static_cast<double>(metrics.vertBearingY + metrics.horiBearingY) * scale};
    }
}

const GFGlyphImp& GFGlyph::GetImp() const {
    if (!imp_) throw GFException(kGFNoData);
    return *imp_;
}
