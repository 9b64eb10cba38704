#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QTemporaryDir>

#include <malloc.h>

#include "dispatch/tests/fake_steps.h"
#include "platform/application.h"

/// 500 jobs of ten files wait while their status window takes every message. The longest time between two turns of the event
/// loop is what the operator feels.
static void QueuedJobs(benchmark::State& state) {
    const CDeviceInfo oak = Printer("Oak");
    double longest = 0;
    const size_t before = mallinfo2().uordblks;
    for (auto _ : state) {
        FakeShop shop;
        DispatchSteps steps = shop.Steps();
        steps.prepareFiles = [](CDispatchInfo& item, JobFileList& output, bool, const SendPreparedFile&) -> Status {
            output = CopyFiles(item.files);
            return {};
        };
        Listener window;
        CDispatchManager manager(std::move(steps));
        const std::vector<std::string> names(10, "plan.plt");
        for (int i = 0; i < 500; ++i) manager.PostJob(Job(kDispatchPrint, &oak, names, window.Status()));
        auto last = std::chrono::steady_clock::now();
        while (window.finished.size() < 500) {
            QCoreApplication::processEvents();
            const auto now = std::chrono::steady_clock::now();
            longest = std::max(longest, std::chrono::duration<double, std::milli>(now - last).count());
            last = now;
        }
    }
    state.counters["longest wait ms"] = longest;
    state.counters["bytes kept"] = double(mallinfo2().uordblks) - double(before);
    state.SetItemsProcessed(state.iterations() * 500);
}
BENCHMARK(QueuedJobs)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    AfterApplicationMade();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
