// Large rasters as plotter drivers send them. The counter "peak_per_buffer" compares the memory that the program ever
// took with the size of the picture; run one benchmark at a time for it.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstring>

#include "readers/raster/fax_rows.h"
#include "readers/raster/raster_buffer.h"

namespace {

constexpr int32_t kWidth = 20000, kHeight = 28000;  // a large sheet at 600 dots per inch

int64_t PeakBytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return int64_t{usage.ru_maxrss} * 1024;
}

/// A row of short runs and literals in pack bits.
std::vector<uint8_t> CodedRow(size_t bytes) {
    std::vector<uint8_t> row;
    for (size_t at = 0; at < bytes;) {
        const size_t run = std::min<size_t>(96, bytes - at);
        row.insert(row.end(), {static_cast<uint8_t>(1 - static_cast<int>(run)), static_cast<uint8_t>(at / 7)});
        at += run;
        const size_t literal = std::min<size_t>(32, bytes - at);
        if (literal == 0) break;
        row.push_back(static_cast<uint8_t>(literal - 1));
        for (size_t i = 0; i < literal; ++i) row.push_back(static_cast<uint8_t>(at + i));
        at += literal;
    }
    return row;
}

void DecodeSheet(benchmark::State& state, const RasterFormat& format) {
    size_t bytes = 0;
    for (auto _ : state) {
        RtlRasterBuffer buffer;
        if (!CreateRasterBuffer(buffer, format, kWidth, kHeight, {})) return state.SkipWithError("no buffer");
        const auto planes = static_cast<uint32_t>(format.Planes());
        const std::vector<uint8_t> row = CodedRow(buffer.planeBytes);
        for (uint32_t y = 0; y < kHeight; ++y)
            for (uint32_t plane = 0; plane < planes; ++plane) RtlRowPackBits(row, buffer.Rows(y, plane));
        const auto image = CompleteRasterBuffer(buffer);
        bytes = image->bits.size();
        benchmark::DoNotOptimize(image->bits.data());
    }
    state.counters["bytes"] = static_cast<double>(bytes);
    state.counters["peak_per_buffer"] = static_cast<double>(PeakBytes()) / static_cast<double>(bytes);
}

void ColourPixels(benchmark::State& state) { DecodeSheet(state, {.encoding = kDirectByPixel}); }
void FourPlanes(benchmark::State& state) { DecodeSheet(state, {.bitsPerIndex = 4}); }

/// A line drawing: vertical lines, and every 40th row a new one.
void FaxSheet(benchmark::State& state) {
    // Rows: horizontal 100 white, 4 black … built from code words by hand.
    std::vector<uint8_t> data;
    int used = 8;
    const auto put = [&](const char* word) {
        for (; *word; ++word, ++used) {
            if (used == 8) data.push_back(0), used = 0;
            if (*word == '1') data.back() |= static_cast<uint8_t>(0x80 >> used);
        }
    };
    constexpr int kLines = kWidth / 104;
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int i = 0; i < kLines; ++i)
            put(y % 40 == 0 ? (y == 0 ? "001"
                                        "11011"
                                        "00010101"
                                        "011"
                                      : "011"
                                        "011")
                            : "1"
                              "1");
        put("1");
    }
    const size_t stride = kWidth / 8;
    std::vector<uint8_t> bits(stride * kHeight);
    for (auto _ : state) {
        const auto decoded = DecodeFaxRows(FaxCoding::Group4, data, kWidth, {bits.data(), stride, kHeight, 0, stride});
        if (decoded.rows != kHeight) return state.SkipWithError("rows are missing");
    }
    state.SetBytesProcessed(static_cast<int64_t>(data.size()) * state.iterations());
}

BENCHMARK(ColourPixels)->Unit(benchmark::kMillisecond);
BENCHMARK(FourPlanes)->Unit(benchmark::kMillisecond);
BENCHMARK(FaxSheet)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
