#include "renderer/coverage/GprCoverageSum.h"

void GprCoverageSum::Begin(const GprPixelRect& area) {
    // What a failure left behind.
    for (int32_t y = touched_.y0; y < touched_.y1; ++y) {
        std::fill_n(&covers_[IndexOf(touched_.x0, y)], touched_.Width(), uint8_t{0});
    }
    area_ = area;
    touched_ = {};
    edges_ = {};
    const size_t size = area.IsEmpty() ? 0 : static_cast<size_t>(area.Width()) * static_cast<size_t>(area.Height());
    if (covers_.size() < size) covers_.resize(size);
}

void GprCoverageSum::Add(const GprScanlines& mask, int32_t dx, int32_t dy) {
    const GprPixelRect& box = mask.GetBounds();
    const GprPixelRect moved = GprIntersectRects(area_, {box.x0 + dx, box.y0 + dy, box.x1 + dx, box.y1 + dy});
    if (moved.IsEmpty()) return;
    touched_ = GprUniteRects(touched_, moved);
    const GRect& edges = mask.GetEdges();
    edges_ = GprUniteEdges(edges_, {edges.x0 + dx, edges.y0 + dy, edges.x1 + dx, edges.y1 + dy});
    for (const GprScanlines::Row& row : mask.GetRows()) {
        const int32_t y = row.y + dy;
        if (y < area_.y0 || y >= area_.y1) continue;
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const uint8_t* values = mask.GetCovers(span);
            const int32_t x0 = std::max(span.x + dx, area_.x0), x1 = std::min(span.End() + dx, area_.x1);
            if (x0 >= x1) continue;
            uint8_t* cover = &covers_[IndexOf(x0, y)];
            for (int32_t x = x0; x < x1; ++x, ++cover) {
                const int value = values[span.IsSolid() ? 0 : x - dx - span.x];
                *cover = static_cast<uint8_t>(std::min(*cover + value, 255));
            }
        }
    }
}

void GprCoverageSum::Subtract(const GprScanlines& mask, GprScanlines& out) const {
    out.Clear();
    GprScanline writer(out);
    for (const GprScanlines::Row& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const uint8_t* values = mask.GetCovers(span);
            const uint8_t* cover = &covers_[IndexOf(span.x, row.y)];
            for (int32_t k = 0; k < span.Width(); ++k) {
                const int rest = (values[span.IsSolid() ? 0 : k] * (255 - cover[k]) + 127) / 255;
                if (rest) writer.add_cell(span.x + k, static_cast<unsigned>(rest));
            }
        }
        writer.finalize(row.y);
    }
    out.UpdateBounds(mask.GetEdges());
}

void GprCoverageSum::Take(GprScanlines& out) {
    out.Clear();
    GprScanline writer(out);
    for (int32_t y = touched_.y0; y < touched_.y1; ++y) {
        uint8_t* row = &covers_[IndexOf(touched_.x0, y)];
        const int32_t width = touched_.Width();
        for (int32_t i = 0; i < width;) {
            const int32_t start = i;
            while (i < width && row[i]) ++i;
            if (i > start) writer.add_cells(touched_.x0 + start, i - start, row + start);
            while (i < width && !row[i]) ++i;
        }
        if (writer.num_spans()) writer.finalize(y);
        std::fill_n(row, width, uint8_t{0});
    }
    out.UpdateBounds(edges_);
    touched_ = {};
    edges_ = {};
}
