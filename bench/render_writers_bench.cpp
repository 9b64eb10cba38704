// An A0 sheet at 400 dpi becomes Group 4 codes.
#include <benchmark/benchmark.h>

#include <random>

#include "drawing/engine/age_blit.h"
#include "render/writers/strip_coder.h"

namespace {

/// Slanted lines, `perRow` of them.
BandImage MakeSheet(int perRow) {
    // A0 is 841 by 1189 mm, which at 400 dots to the inch comes to 13244 by 18724 pixels, upright.
    constexpr int kWidth = 13244, kHeight = 18724;
    const BitmapPtr bitmap = DeviceBitmap::Create({.width = kWidth, .height = kHeight, .bitsPerPixel = 1}).Value();
    // The fixed seed gives the same sheet for the same perRow, so times of different runs can be
    // compared.
    std::mt19937 random(2);
    for (int i = 0; i < perRow; ++i) {
        // The slope runs from -2 to 2 and is halved below, so a slope of 1 moves the line one
        // pixel sideways every two rows.
        const auto start = static_cast<int>(random() % kWidth), slope = static_cast<int>(random() % 5) - 2;
        // Lines that leave one side come back on the other. With start 0 and slope -2, row 18723
        // gives -18723; the remainder is -5479, and adding the width makes it 7765. Without that
        // addition x could be negative.
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < 3; ++x)
                bitmap->SetPixelValue(((start + y * slope / 2 + x) % kWidth + kWidth) % kWidth, y, 1);
    }
    BandImage sheet{.imageRect = {0, 0, kHeight, kWidth}, .pageRect = {0, 0, kHeight, kWidth}};
    sheet.layers = {BandLayer::Picture(bitmap, 0, 0, kRopSrcCopy)};
    ComposeVisibleRegions(sheet);
    return sheet;
}

void OneBlock(benchmark::State& state) {
    // The sheet is drawn before the loop, so only the coding is timed.
    const BandImage sheet = MakeSheet(static_cast<int>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(CodeSheet(sheet));
}
BENCHMARK(OneBlock)->ArgName("linesPerRow")->Arg(0)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void StripsOnAllProcessors(benchmark::State& state) {
    const BandImage sheet = MakeSheet(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // Starts from zero in each pass, so the counter shows the size of one coded sheet and not
        // a sum over the passes.
        size_t bytes = 0;
        const Status coded = CodeStrips(sheet, 16, [&](std::span<const uint8_t> strip) {
            bytes += strip.size();
            return Status();
        });
        if (!coded) state.SkipWithError(coded.Failure().text.c_str());
        state.counters["bytes"] = static_cast<double>(bytes);
    }
}
// Wall clock time is what counts here, because the processor time of the calling thread would
// leave out work done on other threads.
BENCHMARK(StripsOnAllProcessors)
    ->ArgName("linesPerRow")
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
