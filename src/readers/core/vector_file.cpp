/*
 * Answers queries about size, extents and pens from the display list in m_plot, and hands pages to
 * a PlotRenderer. The size and extents queries both go through the virtual QueryPage, so a reader
 * that overrides it changes their answers too. In this base class, querying and rendering use page
 * 0 whatever page was asked for.
 */
#include "readers/core/vector_file.h"

#include <algorithm>
#include <cmath>

#include "drawing/targets/mdcgdi.h"
#include "readers/core/plot_renderer.h"

namespace {

/// Towards zero; damaged drawings may hold anything.
int Truncate(float value) {
    // The negated comparison also catches NaN, which fails both sign tests and becomes 0.
    // Converting a float beyond the int range would be undefined.
    if (!(std::abs(value) < 2147483000.0f)) return value > 0 ? 2147483000 : value < 0 ? -2147483000 : 0;
    return static_cast<int>(value);
}

int Grown(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

}  // namespace

void CVectorFile::Render(const _tagRenderParams& params, MDC& target) { RenderPage(0, params, target); }

int CVectorFile::QueryFile(_tagQueryFileParams& out) {
    out = {m_plot.status, m_plot.PageCount()};
    return 0;
}

int CVectorFile::QueryPage(_tagQueryPageParams& io) {
    io.page = 0;
    QueryPlotPage(0, io);
    return 0;
}

void CVectorFile::GetLogicalSize(IntSize& out, int page) {
    _tagQueryPageParams query;
    query.page = page;
    QueryPage(query);
    const PlotBox& box = query.extents;
    const auto side = [&](float from, float to) {
        // The difference is cut after subtracting, and the sum is made in 64 bits before Grown
        // clamps it.
        return box.IsEmpty() ? 2 * kAroundDrawing + 1 : Grown(int64_t{std::max(Truncate(to - from), 1)} + 2 * kAroundDrawing);
    };
    out = {side(box.x1, box.x2), side(box.y1, box.y2)};
}

void CVectorFile::GetLogicalExtents(IntRect& out, int page) {
    _tagQueryPageParams query;
    query.page = page;
    QueryPage(query);
    const PlotBox box = query.extents.IsEmpty() ? PlotBox{} : query.extents;
    out = {Grown(int64_t{Truncate(box.x1)} - kAroundDrawing), Grown(int64_t{Truncate(box.y1)} - kAroundDrawing),
           Grown(int64_t{Truncate(box.x2)} + kAroundDrawing), Grown(int64_t{Truncate(box.y2)} + kAroundDrawing)};
}

int CVectorFile::Overhang(const _tagRenderParams& params) const {
    const _tagPlotPage* const page = m_plot.GetPage(params.page);
    // A renderer needs a target, so one pixel serves for the calculation. It is declared before
    // the target and therefore outlives it.
    auto pixel = DeviceBitmap::Create({.width = 1, .height = 1, .bitsPerPixel = 24});
    if (!page || !pixel) return 0;
    MDCGDI target;
    target.SelectBitmap(pixel.Value());
    return PlotRenderer(*page, params, target).Overhang();
}

void CVectorFile::RenderPage(int page, const _tagRenderParams& params, MDC& target) {
    if (const _tagPlotPage* found = m_plot.GetPage(page)) PlotRenderer(*found, params, target).Render();
}

void CVectorFile::QueryPlotPage(int page, _tagQueryPageParams& io) const {
    const _tagPlotPage* const found = m_plot.GetPage(page);
    if (!found) return;
    io.extents = found->extents;
    io.paper = found->paper;
    // A page without nodes leaves the caller's pens untouched, though extents and paper are
    // already set.
    if (!found->firstNode) return;
    io.pens = {};
    const auto use = [&](int pen, uint32_t colour, float width) {
        PenEntry& entry = io.pens.pens[pen];
        entry.enabled = 1;
        entry.penNumber = pen;
        entry.colour = colour;
        entry.width = width;
        entry.widthUnit = kUnitMillimetre;
    };
    // Nodes are walked in list order, so a later one overwrites the colour of an earlier one with
    // the same pen.
    for (_tagPlotNode* node = found->firstNode; node; node = node->next) {
        if (const PlotPathNode* path = AsPath(node)) {
            const int pen = path->attributes->pen;
            // A path with a pen outside the table counts as pen 0, whereas such a text is passed
            // over.
            use(pen >= 0 && pen < _tagStructPenSet::kPens ? pen : 0, path->attributes->colour, path->attributes->width);
        } else if (const PlotTextNode* text = AsText(node)) {
            // A text has no width of its own: that of the pen's lines stays.
            if (text->pen >= 0 && text->pen < _tagStructPenSet::kPens)
                use(text->pen, text->colour, io.pens.pens[text->pen].width);
        }
    }
}
