/*
 * Times the job ticket with very many files, written and read, and the check that tells what kind
 * of file a path holds. The ticket is built once per benchmark in a temporary folder that goes
 * away with it. The checks use two contents, a long plot and a text without a known sign, each
 * saved to disk before the clock starts.
 */
#include <benchmark/benchmark.h>

#include "jobs/file_checker.h"
#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

/// A job of 10,000 files beside which most of them don't exist.
struct LargeJob {
    // The folder, the path and the job are initialised before this body runs.
    LargeJob() {
        job.header = std::make_unique<_tagJobArchiveHeader>();
        job.address = std::make_unique<_tagAddressInfo>();
        job.settings = std::make_unique<_tagJobSettings>();
        job.appInfo = std::make_unique<_tagJobAppInfo>();
        for (int i = 0; i < 10000; ++i) {
            auto file = CreateJobFileDef("1.0");
            WriteField(file->record->folder, "plots");
            WriteField(file->record->name, "A-" + std::to_string(i) + ".plt");
            job.files.push_back(std::move(file));
        }
    }
    ~LargeJob() { DeleteFolder(folder); }
    // Must stay above the path, which is built from it: members are initialised in the order of
    // their declaration.
    std::string folder = MakeTempFolder(PrivateTempFolder(), "bench").Value();
    std::string path = JoinPath({folder, "large.pjt"});
    CJobDef job;
};

void WriteLargeJob(benchmark::State& state) {
    LargeJob large;
    for (auto _ : state) benchmark::DoNotOptimize(CJobTicketArchiveSave(large.path).WriteJob(large.job));
}

void ReadLargeJob(benchmark::State& state) {
    LargeJob large;
    // Reading needs a ticket on disk, so one is written before the clock starts.
    if (!CJobTicketArchiveSave(large.path).WriteJob(large.job)) state.SkipWithError("not written");
    for (auto _ : state) {
        CJobDef job;
        if (!CJobTicketArchiveRead(large.path, static_cast<int>(state.range(0))).ReadJob(job))
            state.SkipWithError("not read");
    }
}

/// One file looked at again and again, as when a folder of such files is added.
void CheckFile(benchmark::State& state, const char* name, const std::string& bytes) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "bench").Value(), path = JoinPath({folder, name});
    if (!SaveWholeFile(path, bytes)) state.SkipWithError("not written");
    for (auto _ : state) {
        // New for each pass, as is the checker, so no result is carried over from the file before.
        tagFileCheckInfo info;
        benchmark::DoNotOptimize(CFileChecker().CheckFile(path, info));
    }
    DeleteFolder(folder);
}

std::string LargePlot() {
    // The job language header and the switch to HP-GL/2 stand at the very start; the rest repeats
    // one pair of moves until 20 million bytes are reached.
    std::string plot = "\x1B%-12345X@PJL ENTER LANGUAGE=HPGL2\n\x1B%0BIN;PS36576,24384;";
    while (plot.size() < 20'000'000) plot += "PU100,100PD200,5000;";
    return plot;
}

/// What no test recognises is searched to the end for every sign.
std::string Unknown() {
    std::string text;
    // Each round adds three bytes: a control byte from 1 to 31, never zero, a space and an x.
    // Round 0 adds 1, round 30 adds 31, round 31 adds 1 again. The text ends at 100002 bytes.
    for (int i = 0; text.size() < 100'000; ++i) text += static_cast<char>(i % 31 + 1), text += " x";
    return text;
}

}  // namespace

// The content is built as an argument of the call, before CheckFile enters its loop, so it isn't
// timed.
BENCHMARK_CAPTURE(CheckFile, plot, "a.plt", LargePlot())->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CheckFile, unknown, "a.plt", Unknown())->Unit(benchmark::kMillisecond);
BENCHMARK(WriteLargeJob)->Unit(benchmark::kMillisecond);
// With 0 the reader also looks for each of the 10000 files; the difference to 1 is the price of
// that.
BENCHMARK(ReadLargeJob)->ArgName("skipExistenceCheck")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
