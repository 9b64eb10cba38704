/*
 * Times the reader on about 32 MB of made-up text, built once before the loop and handed over in
 * memory; each pass loads it into a new reader.
 */
#include <benchmark/benchmark.h>

#include "readers/calcomp/calcomp_reader.h"

namespace {

/// Lines of two hundred short moves in blocks of some hundred bytes.
std::string Lines() {
    constexpr size_t kBytes = 32 << 20;
    std::string text;
    uint32_t random = 1;
    while (text.size() < kBytes) {
        text += "\x02 $!\"";
        for (int i = 0; i < 200; ++i) {
            random = random * 1664525 + 1013904223;
            // Each move takes three characters from separate bits of one random number: the first
            // from '8' to ';', the other two from space to '_'.
            text += {static_cast<char>('8' + (random >> 8) % 4), static_cast<char>(' ' + (random >> 10) % 64),
                     static_cast<char>(' ' + (random >> 16) % 64)};
        }
        text += "@\r\n";
    }
    return text;
}

void Load(benchmark::State& state) {
    const std::string text = Lines();
    for (auto _ : state) {
        CCalcomFile reader;
        loadParamBlk_t params;
        if (!reader.LoadData(text, "bench", params)) state.SkipWithError(reader.Failure().c_str());
    }
    state.SetBytesProcessed(static_cast<int64_t>(text.size()) * state.iterations());
}
BENCHMARK(Load)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
