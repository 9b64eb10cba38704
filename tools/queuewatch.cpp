// Watches a hot folder and takes its jobs as the print monitor does, without printing: each line is one job.
//   queuewatch create FOLDER NAME     makes the queue FOLDER/NAME
//   queuewatch QUEUE.dvq [force]      until it is interrupted

#include <csignal>
#include <cstdio>
#include <mutex>
#include <string>

#include <QCoreApplication>

#include "jobs/job_ticket.h"
#include "platform/application.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/package.h"
#include "queues/queue_handler.h"
#include "queues/queue_job_reader.h"
#include "queues/tests/plain_job_list.h"

namespace {

void Take(const std::string& path) {
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    CJobDef job;
    if (SameNoCase(GetFilePart(path, FilePart::Extension), "pjt")) {
        const Status read = ReadTicket(path, job);
        if (!read) return (void)std::printf("damaged %s: %s\n", path.c_str(), read.Failure().text.c_str());
        // In one write: it is received, and how often.
        job.settings->status = kJobReceived;
        ++job.settings->printedCount;
        CJobTicketArchiveSave ticket(path);
        if (!ticket.WriteJob(job))
            return (void)std::printf("failed %s: %s\n", path.c_str(), ticket.LastError().c_str());
    }
    std::printf("job %s\n", path.c_str());
}

class Jobs : public IQueueMonitorCallBack {
public:
    void OnNewJObArraived(std::string folder, std::string name) override {
        const std::string path = JoinPath({folder, name});
        if (!CQueueHandler::HasWorkOrder(path) && TakeQueueJob(path)) Take(path);
    }
    void OnFileArraived(std::string folder, std::string name) override {
        if (!SameNoCase(GetFilePart(name, FilePart::Extension), "zip")) return OnNewJObArraived(folder, name);
        const std::string package = JoinPath({folder, name});
        if (const auto kind = UnpackPackage(folder, package); kind)
            RetirePackage(folder, package, PackageEnd::Keep);
        else if (TakeQueueJob(package))
            std::printf("damaged %s: %s\n", package.c_str(), kind.Failure().text.c_str());
    }
    void OnFileDeleted(std::string, std::string name) override { std::printf("gone %s\n", name.c_str()); }
    void OnError(std::string, std::string text) override { std::printf("%s\n", text.c_str()); }
};

int Fail() {
    std::fprintf(stderr, "%s\n", GetLastQueueError().c_str());
    return EXIT_FAILURE;
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    AfterApplicationMade();
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    CQueueInfo queue;
    if (arguments.size() == 3 && arguments[0] == "create") {
        queue.SetQueuePath(arguments[1]);
        queue.SetQueueName(arguments[2]);
        queue.options.instantMonitoring = true;
        return CreateQueue(queue) ? EXIT_SUCCESS : Fail();
    }
    if (arguments.empty() || !GetQueueInfo(arguments[0], queue)) return Fail();

    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);
    Jobs jobs;
    _tagQueueMonitorInfo info;
    info.userName = GetCurrentUserName();
    info.computerName = GetComputerNameString();
    info.queue = &queue;
    info.force = arguments.size() > 1;
    info.callback = &jobs;

    PlainJobList list;  // the waiting jobs are taken from it, as at the start of a print monitor
    CQueueJobReader reader(arguments[0], list);
    reader.Refresh();
    std::vector<std::string> waiting;
    if (std::string other; info.force || !DoesQueueIsMonitoringByAnyOne(arguments[0], other))
        reader.CollectByStatus(waiting, kJobPending);
    for (const std::string& path : waiting) Take(path);
    if (!MonitorQueue(info)) return Fail();
    int signal = 0;
    sigwait(&ends, &signal);
    StopMonitoringQueue(queue.GetQueuePath(), queue.GetQueuName());
    return EXIT_SUCCESS;
}
