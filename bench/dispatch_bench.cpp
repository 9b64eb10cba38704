#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

#include <malloc.h>

#include "dispatch/print_to_file.h"
#include "dispatch/tests/fake_steps.h"
#include "jobs/file_record.h"
#include "platform/application.h"

/// 500 jobs of ten files wait while their status window takes every message. The longest time between two turns of the
/// event loop is what the operator feels.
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

/// A PDF file of many pages becomes one PDF file of black and white sheets.
static void PdfPagesToFile(benchmark::State& state) {
    const QTemporaryDir folder;
    const std::string source = folder.filePath("set.pdf").toStdString();
    {
        QPdfWriter pdf(QString::fromStdString(source));
        pdf.setPageSize(QPageSize(QPageSize::AnsiD));
        QPainter painter(&pdf);
        for (int page = 0; page < state.range(0); ++page) {
            if (page > 0) pdf.newPage();
            for (int i = 0; i < 500; ++i) painter.drawLine(i * 40, 0, 20000 - i * 40, 20000);
        }
    }
    for (auto _ : state) {
        JobFileList files;
        files.push_back(CreateJobFileDef("1.0"));
        InitJobFileFromPath(source, *files.back());
        CDispatchInfo item(kDispatchToFile, nullptr, {}, files);
        item.target.outputFolder = folder.path().toStdString();
        item.target.fileType = kFilePdf;
        item.target.multipage = true;
        if (const Status done = PrintToFile(item); !done) state.SkipWithError(done.Failure().text.c_str());
    }
    const std::string status = ReadWholeFile("/proc/self/status").Value();
    state.counters["peak MB"] = ToInt(status.substr(status.find("VmHWM:") + 6)) / 1024;
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PdfPagesToFile)->Arg(1)->Arg(30)->Arg(300)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    AfterApplicationMade();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
