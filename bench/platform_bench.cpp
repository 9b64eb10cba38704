/*
 * Times three platform services: log lines from one or twenty threads, a message sent from one
 * thread to another, and a setting read through a fresh key.
 */
#include <benchmark/benchmark.h>

#include <memory>
#include <thread>

#include <QTemporaryDir>

#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/registry.h"

namespace {

// All threads write one log; the time is that of one call.
void LogLine(benchmark::State& state) {
    // Static because every thread of a run enters this function and must see the same log.
    static std::unique_ptr<QTemporaryDir> folder;
    static std::unique_ptr<CLogFile> log;
    if (state.thread_index() == 0) {
        folder = std::make_unique<QTemporaryDir>();
        log = std::make_unique<CLogFile>();
        log->Open(folder->filePath("bench.log").toStdString());
        log->SetState(true);
    }
    // The threads wait for each other where the loop starts and ends, so thread 0 has opened the
    // log before the first call and closes it after the last.
    for (auto _ : state) log->Trace("%s: page %d of %d is sent", "A-101.plt", 3, 12);
    if (state.thread_index() == 0) log.reset();
}
BENCHMARK(LogLine)->Threads(1)->Threads(20)->UseRealTime();

// A worker sends and this thread answers while it joins.
void SendAndAnswer(benchmark::State& state) {
    MessageReceiver window([](WindowMessage&) -> intptr_t { return 1; });
    std::thread worker([&] {
        for (auto _ : state) benchmark::DoNotOptimize(SendMessage(window.Handle(), WindowMessage::With(1, 5)));
    });
    // The receiver belongs to this thread, so it has to serve messages until the worker has
    // finished its timed loop.
    JoinServingMessages(worker);
}
BENCHMARK(SendAndAnswer)->UseRealTime();

// One of 150 settings, as the getters read it.
void ReadSetting(benchmark::State& state) {
    const QTemporaryDir home;
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    CRegistryKey key;
    key.SetKey("Software\\Dravik", true);
    for (int i = 0; i < 150; ++i) key.WriteString("Setting" + std::to_string(i), "some text");
    // The key is made and opened in each pass, so the time covers that as well as the search for
    // the value.
    for (auto _ : state) {
        CRegistryKey own;
        own.SetKey("Software\\Dravik", false);
        benchmark::DoNotOptimize(own.ReadString("Setting140", ""));
    }
}
BENCHMARK(ReadSetting);

}  // namespace

BENCHMARK_MAIN();
