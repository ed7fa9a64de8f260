#include "renderer/painting/GprPaintedBox.h"

#include <algorithm>

#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOSharedForms.h"
#include "model/content/paths/GOPath.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GOTextIterator.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"
#include "renderer/GprDamage.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/coverage/GprOutlines.h"
#include "renderer/painting/GprTilingCellIterator.h"

namespace {

// Below that a raster costs no more than the look.
constexpr int64_t kLargeArea = 64 * 64;

// Who looks at more than that gives up: the content then counts as covering everything.
constexpr int32_t kMostObjects = 10'000;
constexpr int32_t kMostNesting = 8;
constexpr int32_t kMostCells = 4;

// For rounding, and for lines that are drawn wider than they are.
constexpr double kMargin = 1;

GOTilingColorSpace* GetTiling(const GOColor& color) {
    GOColorSpaceResource* const space = color.GetColorSpace();
    if (const auto* uncolored = dynamic_cast<GOUncoloredTilingColorSpace*>(space)) return uncolored->GetPattern();
    return dynamic_cast<GOTilingColorSpace*>(space);
}

class BoxFinder {
  public:
    BoxFinder(GOSharedForms& forms, const GMatrix& pageMatrix, const GprPixelRect& area)
        : forms_(forms), pageMatrix_(pageMatrix), whole_(area) {}

    const GprPixelRect& GetBox() const { return box_; }

    // Within a part of the area.
    void AddContent(GOContent& content, const GprPixelRect& part) {
        const GDepthGuard guard(depth_, kMostNesting);
        if (!guard) return Add(part);
        const GOProcessingScope scope(content);
        for (int32_t i = 0; i < content.GetCount() && !box_.Contains(part); ++i) {
            if (++objects_ > kMostObjects) return Add(part);
            if (auto* const element = dynamic_cast<GOElement*>(content.GetAt(i))) AddElement(*element, part);
        }
    }

  private:
    void Add(const GprPixelRect& part) { box_ = GprUniteRects(box_, part); }

    GMatrix GetContextMatrix() const { return GOProcessingContext::GetPageLevelMatrix() * pageMatrix_; }

    GMatrix GetDeviceMatrix(const GOElement& element) const { return element.GetMatrix() * GetContextMatrix(); }

    static GprPixelRect Around(const GRect& bounds, double margin) {
        return GprPixelRectAround({bounds.x0 - margin, bounds.y0 - margin, bounds.x1 + margin, bounds.y1 + margin});
    }

    void AddElement(GOElement& element, const GprPixelRect& part) {
        const GprPixelRect visible = GprIntersectRects(GetClipBox(element.GetClipGroup()), part);
        if (visible.IsEmpty()) return;
        if (auto* const path = dynamic_cast<GOPath*>(&element)) {
            AddPath(*path, visible);
        } else if (auto* const text = dynamic_cast<GOText*>(&element)) {
            AddText(*text, visible);
        } else if (dynamic_cast<GOImageInterface*>(&element)) {
            GRect square{0, 0, 1, 1};
            square.Transform(GetDeviceMatrix(element));
            Add(GprIntersectRects(Around(square, kMargin), visible));
        } else if (auto* const form = dynamic_cast<GOForm*>(&element)) {
            AddForm(*form, visible);
        } else {
            Add(visible);
        }
    }

    // Of the paths in a clip, which are most of all clips.
    GprPixelRect GetClipBox(GOClippingObject* clip) const {
        GprPixelRect box = whole_;
        const auto narrow = [&](GOClippingObject* object) {
            const auto* const path = dynamic_cast<GOClipPath*>(object);
            if (!path) return;
            GRect bounds;
            path->GetBounds(bounds, kContentSpace);
            bounds.Transform(GetContextMatrix());
            box = GprIntersectRects(box, Around(bounds, kMargin));
        };
        narrow(clip);
        const GOClippingGroup* const group = clip ? GOAsPlainGroup(clip) : nullptr;
        for (int32_t i = 0; group && i < group->GetCount(); ++i) narrow(group->GetAt(i));
        return box;
    }

    void AddOutline(const GOPaintedElement& element, const GprPathStorage& outline, bool isStroked,
                    const GprPixelRect& visible) {
        if (outline.IsEmpty()) return;
        const GMatrix matrix = GetDeviceMatrix(element);
        double reach = kMargin;
        if (isStroked) {
            const GprStrokeStyle style = GprStrokeStyleOf(element);
            // The corner of a square end is further away than the edge, and the tip of a mitre as far as it may be.
            reach += std::abs(style.width) / 2 * GprScaleOf(matrix) * std::max(style.miterLimit, 1.5);
        }
        Add(GprIntersectRects(Around(outline.GetBounds(matrix), reach), visible));
    }

    void AddPath(const GOPath& path, const GprPixelRect& visible) {
        GprPathStorage outline(GprScaleOf(GetDeviceMatrix(path)));
        GprAppendSubPaths(path, outline);
        if (path.IsStroked()) return AddOutline(path, outline, true, visible);
        if (!path.IsFilled() || outline.IsEmpty()) return;
        GOTilingColorSpace* const tiling = GetTiling(path.GetFillColor());
        if (!tiling) return AddOutline(path, outline, false, visible);
        const GRect bounds = outline.GetBounds(GetDeviceMatrix(path));
        AddTiling(*tiling, GprIntersectRects(Around(bounds, kMargin), visible));
    }

    // A pattern with a few cells is often a picture that stands for itself.
    void AddTiling(GOTilingColorSpace& pattern, const GprPixelRect& visible) try {
        if (visible.IsEmpty()) return;
        GprScanlines mask;
        mask.SetRectangle(GprToRect(visible));
        GprTilingCellIterator cells(pattern, mask, GetContextMatrix());
        for (int32_t count = 1; cells.Next(); ++count) {
            if (count > kMostCells) return Add(visible);
            GprScanlines cell;
            GMatrix place;
            cells.CellMatrix(cell, place);
            const GOProcessingScope scope(place);
            if (!cell.IsEmpty()) AddContent(*pattern.GetContent(), cell.GetBounds());
        }
    } catch (const GException& failure) {
        GprPassOnUnlessDamage(failure);
        Add(visible);
    }

    void AddText(const GOText& text, const GprPixelRect& visible) {
        if (!text.IsTextFilled() && !text.IsTextStroked()) return;
        if (!text.GetFont() || text.GetFont()->IsKindOf(GOType::Type3FontResource)) return Add(visible);
        GprPathStorage outline(GprScaleOf(GetDeviceMatrix(text)));
        for (GOTextIterator glyph(text); glyph.Next();) {
            if (++objects_ > kMostObjects) return Add(visible);
            GprAppendGlyphOutline(text, glyph, true, outline);
        }
        AddOutline(text, outline, text.IsTextStroked(), visible);
    }

    void AddForm(GOForm& form, const GprPixelRect& visible) {
        if (!form.GetResource() || GOForm::IsNestedTooDeeply()) return;
        const GOProcessingScope scope(form);
        const GOSharedForms::Loan lent(forms_, form);
        AddContent(*lent->GetContent(), visible);
    }

    GOSharedForms& forms_;
    GMatrix pageMatrix_;
    GprPixelRect whole_, box_;
    int32_t objects_ = 0;
    int32_t depth_ = 0;
};

}  // namespace

bool GprIsLargeArea(const GprPixelRect& area) {
    return int64_t{area.Width()} * area.Height() > kLargeArea;
}

GprPixelRect GprFindPaintedBox(GOContent& content, GOSharedForms& forms, const GMatrix& pageMatrix,
                               const GprPixelRect& area) {
    if (!GprIsLargeArea(area)) return area;
    BoxFinder finder(forms, pageMatrix, area);
    finder.AddContent(content, area);
    return finder.GetBox();
}
