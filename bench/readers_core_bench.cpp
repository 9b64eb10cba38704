/*
 * Times how pages of vectors or patterned areas are drawn on a large sheet. Two small drawing
 * classes fill their page in the constructor, so no file is read and building them isn't timed.
 * PrepareSheet gives the target a bitmap and maps the whole page onto it; the loops then render
 * the same page again and again. The captures at the end of each group pair a kind of target with
 * a colour depth.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "drawing/targets/mdcage.h"
#include "drawing/targets/mdcgdi.h"
#include "readers/core/vector_file.h"

namespace {

constexpr int kWidth = 13600, kHeight = 17600;  // E size at 400 dpi
constexpr float kPageWidth = 34 * kPlotUnitsPerInch, kPageHeight = 44 * kPlotUnitsPerInch;

/// A plan of single vectors in eight pens, as old plotters got them: a node for each.
class Plan final : public CVectorFile {
public:
    /// With `window` every vector carries one, as drawings with an input window have them.
    explicit Plan(int vectors, bool window = false) {
        _tagPlotPage& page = m_plot.AddPage();
        PathBuilder path;
        PlotPathAttributes attributes;
        for (int i = 0; i < vectors; ++i) {
            // Multiplying by a prime and taking the remainder scatters neighbours over the page: i
            // = 1 gives 7919 and 16729. The products pass the range of int, hence LL.
            const auto x = static_cast<float>(i * 7919LL % 34000), y = static_cast<float>(i * 104729LL % 44000);
            // One vector in fifty is 2000 long and the others 60; the angle grows by 0.7 radians
            // each time, so all directions occur.
            const float length = i % 50 ? 60.0f : 2000.0f, angle = static_cast<float>(i) * 0.7f;
            path.Clear();
            path.MoveTo(x, y);
            path.LineTo(x + length * std::cos(angle), y + length * std::sin(angle));
            path.EndFigure();
            PlotPathNode& node = page.GetOpenPathNode();
            // The pen changes after 20 vectors and starts again after 160: i = 170 gives pen 0.
            // Widths run from 0.18 to 0.67.
            attributes.pen = i / 20 % 8;
            attributes.width = 0.18f + 0.07f * static_cast<float>(attributes.pen);
            page.SetAttributes(node, attributes);
            page.SetPath(node, path.Words());
            // The box comes from the path alone, without the pen width, and also feeds the extents
            // of the page.
            node.box = PathBounds(path.Words());
            if (window) node.window = {100, 100, kPageWidth - 100, kPageHeight - 100};
            page.extents.Grow(node.box);
        }
    }
    // The constructor has already filled the page, so there is nothing to load.
    bool LoadFile(const std::string&, loadParamBlk_t&) override { return false; }
};

/// An empty sheet, and how a page is drawn on all of it.
_tagRenderParams PrepareSheet(MDC& target, int depth) {
    // The bitmap has to be attached before the target is prepared.
    target.Attach(std::move(CreateBitmapContext({.width = kWidth, .height = kHeight, .bitsPerPixel = depth}).Value()));
    target.PrepareTarget();
    _tagRenderParams params;
    // The window is in plot units and the rectangle in dots; both have the proportions 34 to 44,
    // so nothing is distorted.
    params.window = {0, 0, kPageWidth, kPageHeight};
    params.pageRect = {0, 0, kWidth, kHeight};
    params.bitsPerPixel = depth;
    params.directColour = depth > 1;
    return params;
}

// The capture macro evaluates its arguments at each call, so every run gets a target of its own
// that lives until the run ends.
void DrawPlan(benchmark::State& state, MDC&& target, int depth, bool strips, bool window = false) {
    Plan plan(500'000, window);
    const _tagRenderParams params = PrepareSheet(target, depth);
    for (auto _ : state) {
        if (strips) plan.RenderGdiToMono(params, target);
        else plan.Render(params, target);
    }
    state.SetItemsProcessed(state.iterations() * 500'000);
    // Memory of the plan in millions of bytes; it shows what one node for each vector costs.
    state.counters["MB"] = static_cast<double>(plan.Plot().MemoryUsed()) / 1e6;
}
BENCHMARK_CAPTURE(DrawPlan, one_bit, MDCAGE(), 1, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawPlan, grey, MDCGDI(), 8, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawPlan, colour, MDCGDI(), 24, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawPlan, dithered_greys, MDCAGE(), 1, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawPlan, one_bit_window, MDCAGE(), 1, false, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawPlan, grey_window, MDCGDI(), 8, false, true)->Unit(benchmark::kMillisecond);

/// Areas in a pattern of the drawing's own, as maps have them.
class Map final : public CVectorFile {
public:
    Map() {
        PlotFillPattern hatch{16, 16, std::vector<uint8_t>(256), {{1, 0}}};
        // Index 17 * i is row i, column i of the 16 x 16 tile: a diagonal that ends at 255 and
        // goes on in the next tile.
        for (size_t i = 0; i < 16; ++i) hatch.dots[17 * i] = 1;
        PlotPathAttributes attributes;
        // The pattern is stored once, and all areas refer to it through these attributes.
        attributes.pattern = m_plot.AddFillPattern(std::move(hatch));
        _tagPlotPage& page = m_plot.AddPage();
        for (int i = 0; i < 2000; ++i) {
            // The first triangle covers a large part of the page; the other 1999 are small, with
            // sides of 400.
            const float side = i == 0 ? 30'000 : 400, x = static_cast<float>(i * 7919LL % 34000),
                        y = static_cast<float>(i * 104729LL % 44000);
            PathBuilder path;
            path.MoveTo(x, y);
            path.LineTo(x + side, y);
            path.LineTo(x + side / 2, y + side);
            path.CloseFigure();
            PlotPathNode& node = page.GetOpenPathNode();
            node.operation = kPlotFill;
            page.SetAttributes(node, attributes);
            page.SetPath(node, path.Words());
            node.box = PathBounds(path.Words());
        }
    }
    bool LoadFile(const std::string&, loadParamBlk_t&) override { return false; }
};

void FillWithPattern(benchmark::State& state, MDC&& target, int depth) {
    Map map;
    const _tagRenderParams params = PrepareSheet(target, depth);
    for (auto _ : state) map.Render(params, target);
}
BENCHMARK_CAPTURE(FillWithPattern, one_bit, MDCAGE(), 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FillWithPattern, colour, MDCGDI(), 24)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
