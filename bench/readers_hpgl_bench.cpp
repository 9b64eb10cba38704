/*
 * Times the HP-GL/2 reader on three forms of plot data: absolute polylines, relative polylines and
 * encoded ones. Each text of about 32 MB comes from a generator with a fixed start value, so it is
 * the same in every run. Load writes it to a temporary file and reads that in each pass, reporting
 * bytes per second and the memory of the plot for each byte of text.
 */
#include <benchmark/benchmark.h>

#include <charconv>
#include <filesystem>
#include <fstream>
#include <string>

#include "readers/hpgl/hpgl2_reader.h"

namespace {

constexpr size_t kBytes = 32 << 20;

void Append(std::string& text, int value) {
    // Sixteen characters hold any int, as the longest, -2147483648, takes eleven.
    char digits[16];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

/// Like what drawing programs write: polylines of a few to a few hundred points, now and then another pen.
std::string Polylines(bool relative) {
    std::string text = "IN;SP1;";
    uint32_t random = 1;
    const auto next = [&](uint32_t below) {
        return static_cast<int>((random = random * 1664525 + 1013904223) >> 8) % static_cast<int>(below);
    };
    while (text.size() < kBytes) {
        if (next(50) == 0) text += "SP", Append(text, next(8) + 1), text += ';';
        // PR stays in force after a polyline, so the relative form needs PA before the next start
        // point.
        text += relative ? "PU;PA" : "PU";
        Append(text, next(36000)), text += ',', Append(text, next(24000));
        text += relative ? ";PD;PR" : ";PD";
        // Gives 1 to 362 points, with short polylines more frequent than long ones.
        for (int points = 1 + next(20) * next(20); points > 0; --points) {
            Append(text, relative ? next(200) - 100 : next(36000)), text += ',';
            Append(text, relative ? next(200) - 100 : next(24000)), text += points > 1 ? "," : ";";
        }
    }
    return text + "PU;SP0;";
}

/// The same in encoded polylines.
std::string Encoded() {
    std::string text = "IN;SP1;";
    uint32_t random = 1;
    const auto next = [&](uint32_t below) {
        return static_cast<int>((random = random * 1664525 + 1013904223) >> 8) % static_cast<int>(below);
    };
    const auto number = [&](int value) {
        // The sign goes into the lowest bit and the rest is written in base 64, lowest digit
        // first. The last digit has an offset of 191 instead of 63, which marks the end: -100
        // becomes 201, that is 9 and 3, written as bytes 72 and 194.
        uint32_t left = value < 0 ? static_cast<uint32_t>(-value) * 2 + 1 : static_cast<uint32_t>(value) * 2;
        for (; left >= 64; left /= 64) text += static_cast<char>(63 + left % 64);
        text += static_cast<char>(191 + left);
    };
    while (text.size() < kBytes) {
        // The two flags mean pen up and absolute, and hold for the next pair only; the pairs after
        // it are relative with the pen down.
        text += "PE<=", number(next(36000)), number(next(24000));
        for (int points = 1 + next(300); points > 0; --points) number(next(200) - 100), number(next(200) - 100);
        text += ';';
    }
    return text;
}

void Load(benchmark::State& state, const std::string& text) {
    const std::string path = std::filesystem::temp_directory_path() / "readers_hpgl_bench.plt";
    std::ofstream(path, std::ios::binary) << text;
    size_t memory = 0;
    for (auto _ : state) {
        CHPGL2 reader;
        loadParamBlk_t params;
        if (!reader.LoadFile(path, params)) state.SkipWithError(reader.Failure().c_str());
        // Read while the reader still exists; the counter shows the value of the last pass.
        memory = reader.Plot().MemoryUsed();
    }
    std::filesystem::remove(path);
    state.SetBytesProcessed(static_cast<int64_t>(text.size()) * state.iterations());
    state.counters["memory per byte"] = static_cast<double>(memory) / static_cast<double>(text.size());
}

void LoadAbsolute(benchmark::State& state) { Load(state, Polylines(false)); }
void LoadRelative(benchmark::State& state) { Load(state, Polylines(true)); }
void LoadEncoded(benchmark::State& state) { Load(state, Encoded()); }
BENCHMARK(LoadAbsolute)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadRelative)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadEncoded)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
