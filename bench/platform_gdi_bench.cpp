/*
 * Times the drawing surface on sheets made in memory: bit copies, reduction to a window, lines and
 * texts. Each benchmark makes its sheets before the timed loop and draws on them again in each
 * pass. The arguments choose the colour depth, the copy operation or the pen width, and the
 * counters turn the time into bytes or items per second.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "platform/gdi/device_context.h"

namespace {

DeviceContext Sheet(int width, int height, int depth) {
    return std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value());
}

/// Lines all over the sheet, as drawings have them.
void Scribble(DeviceContext& dc, int lines, int width) {
    const DeviceBitmap& bitmap = *dc.GetCurrentBitmap();
    // The fixed seed gives the same lines at each call, so the passes of a benchmark do equal
    // work.
    std::mt19937 random(1);
    dc.SelectPen({.width = width});
    for (int i = 0; i < lines; ++i) {
        // The start is inside the bitmap, which must not be empty; the end is -200 to 199 dots
        // away and may lie outside, so clipping is part of the work.
        const int x = static_cast<int>(random() % static_cast<unsigned>(bitmap.Width()));
        const int y = static_cast<int>(random() % static_cast<unsigned>(bitmap.Height()));
        dc.MoveTo(x, y);
        dc.LineTo(x + static_cast<int>(random() % 400) - 200, y + static_cast<int>(random() % 400) - 200);
    }
}

// A copy at another bit offset; bytes are those written.
void BitBlt(benchmark::State& state) {
    const int depth = static_cast<int>(state.range(0));
    DeviceContext source = Sheet(10000, 4000, depth), target = Sheet(10000, 4000, depth);
    const auto operation = static_cast<uint32_t>(state.range(1));
    // Starting at column 3 moves one-bit rows by three bits, so whole bytes can't simply be
    // copied; at 24 bits the shift is nine whole bytes.
    for (auto _ : state) target.BitBlt(3, 0, 9990, 4000, &source, 0, 0, operation);
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(target.GetCurrentBitmap()->ByteCount()));
}
BENCHMARK(BitBlt)
    ->Args({1, kSrcCopy})
    ->Args({1, kSrcPaint})
    ->Args({24, kSrcCopy})
    ->Args({24, kSrcPaint})
    ->Unit(benchmark::kMillisecond);

// A sheet of 36 x 48 inches at 600 dpi (or a quarter of it in colour) into a window.
void FitToWindow(benchmark::State& state) {
    // One bit gives 21600 x 28800 dots; the other depths give 5400 x 7200, a quarter along each
    // side.
    const int depth = static_cast<int>(state.range(0)), part = depth == 1 ? 1 : 4;
    DeviceContext source = Sheet(21600 / part, 28800 / part, depth), target = Sheet(750, 1000, 24);
    Scribble(source, 5000, 3);
    target.SetStretchBltMode(StretchMode::Halftone);
    for (auto _ : state) target.StretchBlt(0, 0, 750, 1000, &source, 0, 0, 21600 / part, 28800 / part, kSrcCopy);
    // Items are dots of the source: 622,080,000 a pass at one bit, 38,880,000 at the other depths.
    state.SetItemsProcessed(state.iterations() * 21600 / part * 28800 / part);
}
BENCHMARK(FitToWindow)->Arg(1)->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond);

void Lines(benchmark::State& state) {
    DeviceContext dc = Sheet(4000, 3000, 24);
    for (auto _ : state) Scribble(dc, 10000, static_cast<int>(state.range(0)));
    state.SetItemsProcessed(state.iterations() * 10000);
}
BENCHMARK(Lines)->Arg(0)->Arg(3)->Arg(12)->Unit(benchmark::kMillisecond);

void Texts(benchmark::State& state) {
    DeviceContext dc = Sheet(2000, 2000, static_cast<int>(state.range(0)));
    dc.SetBkTransparent(true);
    for (auto _ : state)
        for (int i = 0; i < 100; ++i) {
            // Ten heights, 20 to 29, take turns, so the font changes before every text.
            dc.SelectFont({.height = 20 + i % 10, .faceName = "Arial"});
            dc.TextOut(i * 10, i * 19, u"Section A-A, scale 1:50");
        }
    state.SetItemsProcessed(state.iterations() * 100);
}
BENCHMARK(Texts)->Arg(1)->Arg(24)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
