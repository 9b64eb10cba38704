/*
 * Measures the way of a print job from posting to its end: through the dispatch manager alone,
 * through the making of output files, and through a hot folder queue. The manager reports back by
 * messages, so the benchmarks that use it post their jobs and then turn the Qt event loop until
 * the listening window or the station has counted the results. Steps that aren't the subject come
 * from a fake shop. The application object must exist before a benchmark runs, which is why main
 * is written out here.
 */
#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

#include <malloc.h>

#include <filesystem>
#include <fstream>

#include "dispatch/print_to_file.h"
#include "dispatch/tests/fake_steps.h"
#include "jobs/file_record.h"
#include "jobs/job_ticket.h"
#include "platform/application.h"
#include "queues/queue_library.h"
#include "queues/queued_job.h"
#include "queues/tests/plain_job_list.h"
#include "site_plan.h"
#include "windows/monitor/dispatch_item.h"
#include "windows/monitor/queue_sending.h"

/// 500 jobs of ten files wait while their status window takes every message. The longest time between two turns of the
/// event loop is what the operator feels.
static void QueuedJobs(benchmark::State& state) {
    const CDeviceInfo oak = Printer("Oak");
    double longest = 0;
    // Heap bytes in use before the first pass. The difference at the end is what all the passes
    // together left allocated.
    const size_t before = mallinfo2().uordblks;
    for (auto _ : state) {
        // The order of declaration matters: the manager is destroyed first, while the window and
        // the shop that its jobs and steps refer to still exist.
        FakeShop shop;
        DispatchSteps steps = shop.Steps();
        // A plain copy of the file list stands in for the preparation, so the time goes to
        // dispatching and messages and not to drawing.
        steps.prepareFiles = [](CDispatchInfo& item, JobFileList& output, bool, const SendPreparedFile&) -> Status {
            output = CopyFiles(item.files);
            return {};
        };
        Listener window;
        CDispatchManager manager(std::move(steps));
        const std::vector<std::string> names(10, "plan.plt");
        for (int i = 0; i < 500; ++i) manager.PostJob(Job(kDispatchPrint, &oak, names, window.Status()));
        // The clock starts after the posting, so the 500 calls of PostJob don't count as a wait.
        auto last = std::chrono::steady_clock::now();
        while (window.finished.size() < 500) {
            // Returns at once when nothing is pending. The loop therefore spins, and a long gap
            // between two turns comes from work done in the event loop, not from sleeping.
            QCoreApplication::processEvents();
            const auto now = std::chrono::steady_clock::now();
            longest = std::max(longest, std::chrono::duration<double, std::milli>(now - last).count());
            last = now;
        }
    }
    state.counters["longest wait ms"] = longest;
    // Both numbers become double before the subtraction, because an unsigned difference would wrap
    // if less memory were in use than at the start.
    state.counters["bytes kept"] = double(mallinfo2().uordblks) - double(before);
    state.SetItemsProcessed(state.iterations() * 500);
}
BENCHMARK(QueuedJobs)->Unit(benchmark::kMillisecond)->UseRealTime();

/// A PDF file of many pages becomes one PDF file of black and white sheets.
static void PdfPagesToFile(benchmark::State& state) {
    const QTemporaryDir folder;
    const std::string source = folder.filePath("set.pdf").toStdString();
    {
        // The painter and the writer live only in this block. Their destruction completes the file
        // before PrintToFile opens it.
        QPdfWriter pdf(QString::fromStdString(source));
        pdf.setPageSize(QPageSize(QPageSize::AnsiD));
        QPainter painter(&pdf);
        for (int page = 0; page < state.range(0); ++page) {
            // The writer starts with a first page of its own, so only later ones are asked for:
            // one page needs no call, 30 pages need 29.
            if (page > 0) pdf.newPage();
            // The lines cross like a fan: the first goes from x 0 to 20000, the last from 19960 to
            // 40.
            for (int i = 0; i < 500; ++i) painter.drawLine(i * 40, 0, 20000 - i * 40, 20000);
        }
    }
    for (auto _ : state) {
        JobFileList files;
        // The list and the item are built anew in each pass, so no pass gets records that an
        // earlier one has worked on.
        files.push_back(CreateJobFileDef("1.0"));
        InitJobFileFromPath(source, *files.back());
        CDispatchInfo item(kDispatchToFile, nullptr, {}, files);
        item.target.outputFolder = folder.path().toStdString();
        item.target.fileType = kFilePdf;
        item.target.multipage = true;
        if (const Status done = PrintToFile(item); !done) state.SkipWithError(done.Failure().text.c_str());
    }
    // Linux gives the peak of resident memory there in kB; the 6 skips the label "VmHWM:". The
    // mark belongs to the whole process and doesn't fall between benchmarks, so a run shows a
    // higher figure only if it needs more than everything before it. The page counts rise for that
    // reason to be readable.
    const std::string status = ReadWholeFile("/proc/self/status").Value();
    state.counters["peak MB"] = ToInt(status.substr(status.find("VmHWM:") + 6)) / 1024;
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PdfPagesToFile)->Arg(1)->Arg(30)->Arg(300)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

/// Sends the jobs of its queue as the print monitor does.
class QueueStation : public IQueueStation {
public:
    // The callback keeps a pointer to this station, so the station must stay where it was made. It
    // counts a job when the work reports it as filed, whether it succeeded or not.
    explicit QueueStation(const CQueueInfo& queue) : m_work(QueueWork::Make(queue)) {
        m_sending = std::make_shared<QueueSending>(m_work);
        m_work->onFiled = [this](const std::string&, bool success, const EndedJob&) { ++(success ? printed : failed); };
    }
    // Stops the work before the members go, since it was started with references to this object
    // and to its list.
    ~QueueStation() override { m_work->Stop(); }
    Status Start() { return m_work->Start(*this, m_list, true); }
    int printed = 0, failed = 0;

private:
    bool WantsToPrint(const std::string&) override { return false; }
    // Takes a waiting job from its path to the dispatcher. A ticket that can't be read is given up
    // with the reason, and nothing is posted for it.
    void Send(const std::string& path, SendCause) override {
        auto job = ReadQueuedJob(path);
        if (!job) return m_work->GiveUp(path, job.Failure().text);
        auto item = BuildQueueDispatch(path, std::move(job.Value()), m_work->Queue(), nullptr, nullptr);
        // The status has to be there first, because the owner is taken from it, and both must be
        // set before the item is moved to the dispatcher.
        item->status = m_sending->Begin(path);
        item->owner = item->status.window;
        m_dispatcher.PostJob(std::move(item));
    }
    void Tell(const std::string& text) override { std::fprintf(stderr, "%s\n", text.c_str()); }
    void QueueLost(const std::string&) override {}

    PlainJobList m_list;
    CDispatchManager m_dispatcher;
    const std::shared_ptr<QueueWork> m_work;
    std::shared_ptr<QueueSending> m_sending;
};

/// Jobs with one plan each wait in a hot folder and become TIFF files of 600 dpi.
static void QueueToFiles(benchmark::State& state) {
    namespace fs = std::filesystem;
    const std::string plan = MakeSitePlan(0.005);
    for (auto _ : state) {
        // Making the folders, drawings and tickets stays outside the measured time.
        state.PauseTiming();
        const QTemporaryDir place;
        const fs::path root = place.path().toStdString(), output = root / "output";
        fs::create_directory(output);
        CQueueInfo queue;
        queue.SetQueuePath(root);
        queue.SetQueueName("Plots");
        queue.options.instantMonitoring = true;
        queue.options.destinationKind = kDispatchToFile;
        queue.options.outputFolder = output;
        queue.options.fileType = kFileTiff;
        queue.options.resolution = 600;
        queue.options.deleteJob = true;
        // Must come before the loop below: create_directory makes one level only, so root/Plots
        // has to exist when the job folders are added.
        if (!CreateQueue(queue)) return state.SkipWithError(GetLastQueueError().c_str());
        for (int i = 0; i < state.range(0); ++i) {
            // Job 1 becomes Plots/00000001 with plan00000001.plt and 00000001.pjt in it.
            const std::string name = Format("%08d", i + 1);
            const fs::path folder = root / "Plots" / name, drawing = folder / ("plan" + name + ".plt");
            fs::create_directory(folder);
            // The temporary stream closes at the end of this statement, so the drawing is complete
            // on disk when InitJobFileFromPath gets its path.
            std::ofstream(drawing, std::ios::binary) << plan;
            CJobDef job;
            job.header = std::make_unique<_tagJobArchiveHeader>();
            job.appInfo = std::make_unique<_tagJobAppInfo>();
            job.address = std::make_unique<_tagAddressInfo>();
            job.settings = std::make_unique<_tagJobSettings>();
            WriteField(job.settings->jobName, "Site " + name);
            job.files.push_back(CreateJobFileDef("1.0"));
            InitJobFileFromPath(drawing, *job.files.back());
            if (!CJobTicketArchiveSave(folder / (name + ".pjt")).WriteJob(job)) return state.SkipWithError("no ticket");
        }
        // Made with the clock stopped; only Start and what follows are measured.
        QueueStation station(queue);
        state.ResumeTiming();
        if (const Status started = station.Start(); !started)
            return state.SkipWithError(started.Failure().text.c_str());
        // Failed jobs count too, otherwise one failure would keep this loop waiting for ever.
        // Between events the thread sleeps.
        while (station.printed + station.failed < state.range(0))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        state.PauseTiming();
        if (station.failed > 0) state.SkipWithError("jobs failed");
        state.ResumeTiming();
    }
    // The library multiplies this by the passes and divides by the seconds: 300 jobs in 90 seconds
    // give 18000 / 90 = 200 a minute.
    state.counters["jobs a minute"] =
        benchmark::Counter(60.0 * static_cast<double>(state.range(0)), benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(QueueToFiles)->Arg(300)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

/// Ten coloured plots go to a printer: from "Send" until it gets the first byte.
static void ColorPlotsToPrinter(benchmark::State& state) {
    const QTemporaryDir place;
    const std::string plan = MakeSitePlan(0.005);
    JobFileList files;
    for (int i = 0; i < 10; ++i) {
        const std::string path = place.filePath(QString("plan%1.plt").arg(i)).toStdString();
        std::ofstream(path, std::ios::binary) << plan;
        files.push_back(CreateJobFileDef("1.0"));
        InitJobFileFromPath(path, *files.back());
        // Set after InitJobFileFromPath, so that the choice of colour is the last word on the
        // record.
        files.back()->record->colorMode = kJobColorColor;
    }
    CDeviceInfo device = Printer("Oak", kPrinterOce);
    device.MaxResolution = 400;
    for (auto _ : state) {
        FakeShop shop;
        DispatchSteps steps = shop.Steps();
        // Here the real preparation replaces the one of the fake shop, because its time is what is
        // measured; the other steps stay as the shop gives them.
        steps.prepareFiles = ProcessJobFiles;
        Listener window;
        CDispatchManager manager(std::move(steps));
        manager.PostJob(
            std::make_unique<CDispatchInfo>(kDispatchPrint, &device, _tagJobSettings(), files, window.Status()));
        while (window.finished.empty()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // A job may finish without anything having been sent. The window's first message then
        // becomes the error text; the loop above guarantees that there is one.
        if (shop.sent.empty()) state.SkipWithError(window.finished[0].c_str());
    }
}
BENCHMARK(ColorPlotsToPrinter)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    // Qt chooses its platform plugin while the application is constructed, so this must be set
    // earlier. With "offscreen" the benchmarks run without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    AfterApplicationMade();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
