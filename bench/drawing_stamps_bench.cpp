// From a stamp's lines to its dots, as the editor does with every key.
#include <benchmark/benchmark.h>

#include "drawing/stamps/stamp_renderer.h"

namespace {

void ThreeLines(benchmark::State& state) {
    CStampState stamp;
    // The third line, in angle brackets, asks for a barcode, so text and bars are both in the
    // measure.
    stamp.m_Lines = {"Approved for construction", "Friday, March 07, 2008", "<Barcode:Code128 A-101>"};
    stamp.m_nFontSize = 48;
    stamp.m_nCharRotation = 300;
    stamp.m_nPattern = 5;
    stamp.m_nRotationMode = CStampState::kCharacters;
    stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
    for (auto _ : state) {
        // Made in each pass, because a key changes the stamp and its layout has to be worked out
        // again.
        const auto drawn = CStampRenderer::Create(stamp);
        // Pixels for one canvas unit at 400 dots per inch. The size of the bitmap and the drawing
        // must use the same factor.
        const double scale = 400 / CStampRenderer::kUnitsPerInch;
        const auto size = drawn.Value().Canvas();
        auto sheet = CreateBitmapContext({.width = static_cast<int>(size.width * scale),
                                          .height = static_cast<int>(size.height * scale),
                                          .bitsPerPixel = 1});
        drawn.Value().Draw(sheet.Value(), {0, 0}, scale);
        benchmark::DoNotOptimize(sheet.Value().GetCurrentBitmap()->Bits());
    }
}
// Counts the processor time of all threads of the process, not just of this one.
BENCHMARK(ThreeLines)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}  // namespace

BENCHMARK_MAIN();
