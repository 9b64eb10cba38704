/*
 * Measures how fast a plot takes in single vectors, how much memory each costs, and how fast its
 * nodes are walked again. One helper fills the first page through a reused path builder; the walk
 * then follows the linked list of nodes, skips those outside a window and decodes the paths of the
 * rest.
 */
#include <benchmark/benchmark.h>

#include "drawing/plot.h"

namespace {

// Single vectors, the worst case: a node for each, the pen changing every few of them.
void FillPlot(CPlot& plot, int64_t vectors) {
    auto& page = plot.AddPage();
    PathBuilder path;
    PlotPathAttributes attributes;
    for (int64_t i = 0; i < vectors; ++i) {
        // Starts run along rows of 30000: vector 30000 begins at (0, 1).
        const auto x = static_cast<float>(i % 30000), y = static_cast<float>(i / 30000);
        path.Clear();
        path.MoveTo(x, y);
        path.LineTo(x + 50, y + 20);
        path.EndFigure();
        auto& node = page.GetOpenPathNode();
        // Five vectors share a pen and eight pens take turns: vectors 0 to 4 have pen 0, 5 to 9
        // pen 1, 40 to 44 pen 0 again.
        attributes.pen = static_cast<int32_t>(i / 5 % 8);
        page.SetAttributes(node, attributes);
        page.SetPath(node, path.Words());
        node.box = {x, y, x + 50, y + 20};
        page.extents.Grow(node.box);
    }
}

void BuildVectors(benchmark::State& state) {
    size_t memory = 0;
    for (auto _ : state) {
        CPlot plot;
        FillPlot(plot, state.range(0));
        // Read while the plot still exists; the last pass gives the figure for the counter.
        memory = plot.MemoryUsed();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.counters["bytes_per_vector"] = static_cast<double>(memory) / static_cast<double>(state.range(0));
}
BENCHMARK(BuildVectors)->Arg(500'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);

void CullAndWalk(benchmark::State& state) {
    CPlot plot;
    FillPlot(plot, state.range(0));
    // Half as wide as a full row of starts, so about half of the nodes are culled by their box.
    const PlotBox window{0, 0, 15000, 1e9f};
    for (auto _ : state) {
        float sum = 0;
        PlotBox common;
        for (auto* node = plot.GetPage(0)->firstNode; node; node = node->next) {
            if (!IntersectBoxes(node->box, window, common)) continue;
            PathWalker walker(AsPath(node)->Path());
            for (PathStep step; walker.Next(step);)
                if (step.points) sum += step.Point().x;
        }
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(CullAndWalk)->Arg(500'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
