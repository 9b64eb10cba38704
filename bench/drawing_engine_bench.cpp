// Drawing on an A0 sheet (841 x 1189 mm) at 400 and 600 dpi.
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>

#include "drawing/engine/age_blit.h"
#include "drawing/engine/age_context.h"
#include "drawing/engine/age_sheet.h"
#include "drawing/engine/age_transforms.h"

namespace {

AgeSheet MakeA0(int64_t dpi) {
    // 10 / 254 is the division by 25.4 mm in whole numbers, cut off at the end: at 400 dpi 841 mm
    // become 13244 pixels and 1189 mm become 18724. The product is formed in 64 bits.
    auto sheet =
        AgeSheet::Create(static_cast<int32_t>(841 * dpi * 10 / 254), static_cast<int32_t>(1189 * dpi * 10 / 254));
    if (!sheet) std::abort();
    ClearRows(sheet.Value().Bitmap());  // the pages are there before the clock runs
    return std::move(sheet.Value());
}

/// Separate figures, each a polyline of short segments.
AgePath Segments(const AgeSheet& sheet, int figures, int perFigure, double length) {
    // The fixed seed gives the same figures in every run, so that times can be compared.
    std::mt19937 random(1);
    // The generator yields 32 bits; dividing by 2 to the 32nd gives a value from 0 up to, but not
    // including, the range.
    const auto number = [&](double range) { return static_cast<double>(random()) / 4294967296.0 * range; };
    AgePathBuilder builder;
    for (int i = 0; i < figures; ++i) {
        double x = number(sheet.Width()), y = number(sheet.Height());
        builder.MoveTo(x, y);
        for (int k = 0; k < perFigure; ++k) {
            // Each coordinate moves by -length up to length. Nothing holds the points on the
            // sheet, so figures near an edge can run over it and have to be clipped.
            x += number(2 * length) - length;
            y += number(2 * length) - length;
            builder.LineTo(x, y);
        }
        builder.EndFigure();
    }
    return builder.Path();
}

// Three lines are enough, as closing the figure draws the fourth side. It serves as the outline of
// the whole sheet for the fills.
AgePath Box(double left, double top, double right, double bottom) {
    AgePathBuilder builder;
    builder.MoveTo(left, top);
    builder.LineTo(right, top);
    builder.LineTo(right, bottom);
    builder.LineTo(left, bottom);
    builder.CloseFigure();
    return builder.Path();
}

/// A million segments of about ten pixels, one call per figure: pen width in tenths of a pixel, segments per figure.
void StrokeMillion(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    context.rasterOperation = kRopCopy;
    // The argument counts tenths: 30 gives a width of three pixels.
    context.pen.width = state.range(1) * kAgeOne / 10;
    context.pen.endCap = context.pen.lineJoin = 3;
    const auto perFigure = static_cast<size_t>(state.range(2));
    // Figures times segments stays a million: 1000000 figures of one segment, or 10000 of 100.
    const AgePath all = Segments(sheet, 1000000 / static_cast<int>(perFigure), static_cast<int>(perFigure), 10);
    // Length of one figure in the path: three words for each point and one for its end. A figure
    // of 100 segments has 101 points, so 304 words; one of a single segment has 7.
    const size_t words = (perFigure + 1) * 3 + 1;
    // One word stands before the first figure, which is why the loop starts at 1 and the copies go
    // in behind it. The buffer is made once, so no allocation is timed.
    std::vector<AgeFixed> path(words + 1, 1);
    for (auto _ : state)
        for (size_t at = 1; at < all.size(); at += words) {
            // Cuts one figure out of the long path. This small copy is part of the measured time.
            std::copy_n(all.begin() + static_cast<ptrdiff_t>(at), words, path.begin() + 1);
            benchmark::DoNotOptimize(AgeStrokePath(path, context));
        }
    state.SetItemsProcessed(state.iterations() * 1000000);
}
// All combinations are run: two resolutions, three widths and two figure sizes make twelve.
BENCHMARK(StrokeMillion)->ArgNames({"dpi", "width10", "perFigure"})
    ->ArgsProduct({{400, 600}, {10, 30, 140}, {1, 100}})->Unit(benchmark::kMillisecond);

void DashedLines(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    context.rasterOperation = kRopCopy;
    // Lengths are in the engine's fixed-point units, so these are 40 and 20 pixels.
    context.dashes.lengths = {40 * kAgeOne, 20 * kAgeOne};
    // Segments move by up to 5000 pixels each way, so one takes many dashes, and many figures
    // leave the sheet.
    const AgePath path = Segments(sheet, 1000, 10, 5000);
    for (auto _ : state) benchmark::DoNotOptimize(AgeStrokePath(path, context));
}
BENCHMARK(DashedLines)->Arg(400)->Arg(600)->Unit(benchmark::kMillisecond);

/// The measure for fills: the sheet's memory written once.
void SheetMemset(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    const AgeBitmap& bitmap = sheet.Bitmap();
    for (auto _ : state) {
        // Writes whole rows at their step, any padding included, as the byte count below does.
        std::memset(bitmap.firstRow, 0xFF, static_cast<size_t>(bitmap.rowStep) * static_cast<size_t>(bitmap.Height()));
        // Makes the compiler treat the written memory as read, so it can't drop the memset.
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * bitmap.rowStep * bitmap.Height());
}
BENCHMARK(SheetMemset)->Arg(400)->Arg(600)->Unit(benchmark::kMillisecond);

void FillSheet(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    context.rasterOperation = static_cast<int32_t>(state.range(1));
    // Without "solid", groups of four pattern bytes alternate: bytes 0 to 3 are 0xAA, 4 to 7 are
    // 0x55. With "solid" the pattern stays as the context was made.
    if (state.range(2) == 0)
        for (size_t i = 0; i < 128; ++i) context.pattern[i] = i / 4 % 2 != 0 ? 0x55 : 0xAA;
    const AgePath path = Box(0, 0, sheet.Width(), sheet.Height());
    for (auto _ : state) benchmark::DoNotOptimize(AgeFillPath(path, context));
    // Counted like SheetMemset, so that the two rates can be set side by side.
    state.SetBytesProcessed(state.iterations() * sheet.Bitmap().rowStep * sheet.Height());
}
BENCHMARK(FillSheet)->ArgNames({"dpi", "operation", "solid"})
    ->ArgsProduct({{400, 600}, {7, 13, 15}, {0, 1}})->Unit(benchmark::kMillisecond);

/// Letters and symbols: small polygons all over the sheet.
void FillSmallPolygons(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    const AgePath all = Segments(sheet, 100000, 15, 20);
    // Fifteen segments have 16 points of three words each, plus the end: 49. The numbers here must
    // follow the 15 in the call above, or the copies would start in the middle of a figure.
    const size_t words = 16 * 3 + 1;
    std::vector<AgeFixed> path(words + 1, 1);
    for (auto _ : state)
        for (size_t at = 1; at < all.size(); at += words) {
            std::copy_n(all.begin() + static_cast<ptrdiff_t>(at), words, path.begin() + 1);
            benchmark::DoNotOptimize(AgeFillPath(path, context));
        }
    state.SetItemsProcessed(state.iterations() * 100000);
}
BENCHMARK(FillSmallPolygons)->Arg(400)->Arg(600)->Unit(benchmark::kMillisecond);

/// One outline of many corners over the whole sheet.
void FillManyCorners(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    AgePathBuilder builder;
    for (int i = 0; i < 100000; ++i) {
        // One full turn in 100000 steps. The radius swings 900 times between 0.25 and 0.45 of the
        // width, about 111 corners a wave, so the outline stays on the sheet, which is higher than
        // wide.
        const double angle = i * 6.283185307 / 100000, radius = sheet.Width() * (0.35 + 0.1 * std::sin(angle * 900));
        const double x = sheet.Width() / 2.0 + radius * std::cos(angle),
                     y = sheet.Height() / 2.0 + radius * std::sin(angle);
        // The first corner opens the figure; all later ones extend it.
        i == 0 ? builder.MoveTo(x, y) : builder.LineTo(x, y);
    }
    builder.CloseFigure();
    for (auto _ : state) benchmark::DoNotOptimize(AgeFillPath(builder.Path(), context));
}
BENCHMARK(FillManyCorners)->Arg(400)->Arg(600)->Unit(benchmark::kMillisecond);

void HatchSheet(benchmark::State& state) {
    const AgeSheet sheet = MakeA0(state.range(0));
    AgeContext context(sheet.Bitmap());
    context.fillMode = 3;
    context.rasterOperation = kRopCopy;
    context.hatches = {AgeHatch{}, {6433 + 12867, {20 * kAgeOne}}};
    // Whole pixels here, unlike the tenths in StrokeMillion.
    context.pen.width = state.range(1) * kAgeOne;
    const AgePath path = Box(0, 0, sheet.Width(), sheet.Height());
    for (auto _ : state) benchmark::DoNotOptimize(AgeFillPath(path, context));
}
BENCHMARK(HatchSheet)->ArgNames({"dpi", "width"})->ArgsProduct({{400, 600}, {1, 3}})->Unit(benchmark::kMillisecond);

void CombineRegions(benchmark::State& state) {
    std::mt19937 random(3);
    AgeRegion parts[2];
    for (AgeRegion& part : parts)
        for (int i = 0; i < 300; ++i) {
            // Both numbers are drawn in this order, top first; a change of the order would give
            // other regions from the same seed. The squares have sides of 300 and may overlap.
            const auto top = static_cast<int32_t>(random() % 28000), left = static_cast<int32_t>(random() % 19000);
            part = RegionCombine(part, AgeRegion({top, left, top + 300, left + 300}), 14);
        }
    for (auto _ : state) benchmark::DoNotOptimize(RegionCombine(parts[0], parts[1], kRegionWithout));
    // The number of rectangles in the two inputs, as the work depends on it and not on the 300
    // squares each was built from.
    state.counters["rectangles"] = static_cast<double>(parts[0].rects.size() + parts[1].rects.size());
}
BENCHMARK(CombineRegions)->Unit(benchmark::kMicrosecond);

void BlitSheet(benchmark::State& state) {
    const AgeSheet source = MakeA0(state.range(0)), target = MakeA0(state.range(0));
    const AgeRect place = target.Bitmap().Place();
    // The region covers the whole target, so nothing is cut away from the copy.
    const AgeRegion region(place);
    // The operation goes in the third byte of the code: 0xCC is passed as 0x00CC0000.
    for (auto _ : state)
        BlitRegion(source.Bitmap(), target.Bitmap(), static_cast<int32_t>(state.range(2)), 0, place, SolidAgeTile(),
                   static_cast<uint32_t>(state.range(1)) << 16, region);
    state.SetBytesProcessed(state.iterations() * source.Bitmap().rowStep * source.Height());
}
BENCHMARK(BlitSheet)->ArgNames({"dpi", "operation", "shift"})
    ->ArgsProduct({{600}, {0xCC, 0xEE, 0x5A}, {0, 3}})->Unit(benchmark::kMillisecond);

// The order is used below: the two quarter turns must come first for the test of "turned", and the
// labels and the range of the benchmark follow the same sequence.
enum Change { Quarter, QuarterBack, Half, Mirror, Reduce2, Reduce4, ScaleDown };
void ChangeSheet(benchmark::State& state) {
    const AgeSheet source = MakeA0(600);
    AgeContext context(source.Bitmap());
    context.rasterOperation = kRopCopy;
    // Draws a million segments on the source before the clock runs, so that the changes work on a
    // filled sheet and not on an empty one.
    benchmark::DoNotOptimize(AgeStrokePath(Segments(source, 100000, 10, 30), context));
    const auto change = static_cast<Change>(state.range(0));
    const bool turned = change <= QuarterBack;
    const int part = change == Reduce2 ? 2 : change == Reduce4 ? 4 : change == ScaleDown ? 3 : 1;
    // A quarter turn swaps the sides: 19866 x 28086 pixels become 28086 x 19866. The reductions
    // divide both sides and drop the remainder: a quarter of 19866 is 4966.
    auto target = AgeSheet::Create((turned ? source.Height() : source.Width()) / part,
                                   (turned ? source.Width() : source.Height()) / part);
    if (!target) std::abort();
    const AgeBitmap &from = source.Bitmap(), &to = target.Value().Bitmap();
    for (auto _ : state) switch (change) {
            case Quarter: RotateBitsQuarter(from, to); break;
            case QuarterBack: RotateBitsQuarterBack(from, to); break;
            case Half: RotateBitsHalf(from, to); break;
            // Gets the source alone; the target isn't used in this case.
            case Mirror: MirrorBitsHorizontally(from); break;
            case Reduce2: ReduceBits(from, to, 2); break;
            case Reduce4: ReduceBits(from, to, 4); break;
            case ScaleDown: ScaleMonoBitmap(from, to); break;
        }
    constexpr const char* kNames[] = {"quarter", "quarter back", "half", "mirror", "2:1", "4:1", "a third"};
    state.SetLabel(kNames[change]);
}
// Both ends belong to the range, so each of the seven changes gets a run.
BENCHMARK(ChangeSheet)->DenseRange(Quarter, ScaleDown)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
