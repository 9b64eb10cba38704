/*
 * Writes one table of 2.4 million rows into a temporary database file, then times how long reading
 * three of its columns back takes, row by row through a callback.
 */
#include <benchmark/benchmark.h>

#include "companions/meterlink/mdb_table.h"
#include "companions/meterlink/tests/mdb_file.h"
#include "platform/files.h"
#include "platform/paths.h"

/// The readings of some years, 50 MB.
static void ReadUsageCounters(benchmark::State& state) {
    using Maker = MdbFileMaker;
    std::vector<Maker::Row> rows;
    // The division is between integers, so forty rows share one DateTime: rows 0 to 39 get
    // 40000.0, row 40 gets 40001.0.
    for (int i = 0; i < 2'400'000; ++i) rows.push_back({i % 40, 40000.0 + i / 40, i});
    Maker maker;
    maker.AddTable("UsageCounters",
                   {{"CounterNumber", Maker::kInteger}, {"DateTime", Maker::kDate}, {"Value", Maker::kInteger}}, rows);
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "meter").Value(),
                      path = JoinPath({folder, "log.mdb"});
    if (!SaveWholeFile(path, maker.Bytes())) return state.SkipWithError("no file");
    // The values add up to about 2.88e12 in each pass, too much for 32 bits.
    int64_t sum = 0;
    for (auto _ : state) {
        if (!ReadMdbTable(path, "UsageCounters", {{"CounterNumber", 0}, {"DateTime", 0.0}, {"Value", 0}},
                          [&](std::span<const MdbValue> row) { sum += std::get<int>(row[2]); }))
            state.SkipWithError("not read");
    }
    benchmark::DoNotOptimize(sum);
    DeleteFolder(folder);
}
BENCHMARK(ReadUsageCounters)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
