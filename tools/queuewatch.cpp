/*
 * Creates a hot folder queue, or works one off and prints the path of each job in place of
 * printing it. The queue work hands paths to Station, which keeps them in a list and lets a timer
 * play the printer: each job is begun, waits its time and is ended before the next one. main
 * blocks the ending signals before other threads exist; a thread of its own waits for them and
 * asks the event loop to quit. The station then stops the work as it is destroyed.
 */
#include <csignal>
#include <cstdio>
#include <string>
#include <thread>

#include <QCoreApplication>

#include "core/typed_number.h"
#include "platform/application.h"
#include "platform/notice.h"
#include "platform/text.h"
#include "queues/queue_library.h"
#include "queues/queue_work.h"
#include "queues/tests/plain_job_list.h"

namespace {

constexpr char kUsage[] = R"(queuewatch create FOLDER NAME            makes the queue FOLDER/NAME
queuewatch QUEUE.dvq [force] [SECONDS]   works it off until it is interrupted; "force" takes it from another station
Works off a hot folder as the print monitor does, without printing: each line is one job, and a print takes SECONDS.
)";

/// A printer that only writes down what it gets, one job after the other.
class Station : public IQueueStation {
public:
    Station(const CQueueInfo& queue, double seconds)
        : m_work(QueueWork::Make(queue)), m_milliseconds(static_cast<int>(seconds * 1000)) {
        m_printing.setSingleShot(true);
        QObject::connect(&m_printing, &QTimer::timeout, [this] { PrintNext(); });
    }
    // The work was started with references to this station and its list, so it is stopped before
    // those members go.
    ~Station() override { m_work->Stop(); }
    Status Start(bool force) { return m_work->Start(*this, m_list, force); }

    bool WantsToPrint(const std::string&) override { return false; }
    void Send(const std::string& path, SendCause) override {
        m_jobs.push_back(path);
        // The timer is started only when idle, so a new job can't cut short the running one. The
        // delay of 0 makes PrintNext run from the event loop and not inside this call.
        if (m_current.empty() && !m_printing.isActive()) m_printing.start(0);
    }
    void Tell(const std::string& text) override { std::printf("%s\n", text.c_str()); }
    void QueueLost(const std::string& text) override {
        Tell(text);
        QCoreApplication::quit();
    }

private:
    // Runs when the timer ends. With jobs a and b waiting, the first run begins a; the second
    // reports and ends a, then begins b; the third ends b and leaves the timer off.
    void PrintNext() {
        if (!m_current.empty()) {
            std::printf("job %s\n", m_current.c_str());
            // The exchange empties m_current before End is entered, so the station already counts
            // as idle there.
            m_work->End(std::exchange(m_current, {}), true);
        }
        while (m_current.empty() && !m_jobs.empty()) {
            const std::string path = m_jobs.front();
            m_jobs.pop_front();
            // A job that can't be begun is ended as failed at once, and the loop tries the next
            // one without waiting.
            if (m_work->Begin(path)) m_current = path;
            else m_work->End(path, false);
        }
        if (!m_current.empty()) m_printing.start(m_milliseconds);
    }

    PlainJobList m_list;
    const std::shared_ptr<QueueWork> m_work;
    const int m_milliseconds;
    std::deque<std::string> m_jobs;
    // Empty while no job is being printed.
    std::string m_current;
    QTimer m_printing;
};

int Fail(const std::string& reason) {
    std::fprintf(stderr, "queuewatch: %s\n", reason.c_str());
    return EXIT_FAILURE;
}

}  // namespace

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return EXIT_SUCCESS;
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    // Threads inherit the mask, so this stands before anything that may start one. sigwait also
    // needs the signals to be blocked.
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);
    QCoreApplication application(argc, argv);
    AfterApplicationMade();
    // Lines appear at once even when the output goes to a pipe or a file.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    CQueueInfo queue;
    const bool force = arguments.size() > 1 && arguments[1] == "force";
    // The seconds come after "force" when it is given: "a.dvq 5" has them at index 1, "a.dvq force
    // 5" at index 2.
    const size_t time = force ? 2 : 1;
    const auto seconds = arguments.size() > time ? ReadTypedNumber(arguments[time]) : Result<double>(0.0);
    const bool usable = arguments.size() <= time + 1 && seconds && seconds.Value() >= 0;
    // This stands before the test of `usable`, because the name of a new queue needn't be a
    // number.
    if (arguments.size() == 3 && arguments[0] == "create") {
        queue.SetQueuePath(arguments[1]);
        queue.SetQueueName(arguments[2]);
        queue.options.instantMonitoring = true;
        return CreateQueue(queue) ? EXIT_SUCCESS : Fail(GetLastQueueError());
    }
    if (arguments.empty() || arguments[0] == "create" || !usable) return std::fputs(kUsage, stderr), EXIT_FAILURE;
    if (!GetQueueInfo(arguments[0], queue)) return Fail(GetLastQueueError());

    Station station(queue, seconds.Value());
    if (const Status started = station.Start(force); !started) return Fail(started.Failure().text);
    // Only this thread takes the signal, and it posts the quit to the UI thread. It is detached
    // because the program can also end without a signal.
    std::thread([ends] {
        int signal = 0;
        sigwait(&ends, &signal);
        PostToUi([] { QCoreApplication::quit(); });
    }).detach();
    return QCoreApplication::exec();
}
