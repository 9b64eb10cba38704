/*
 * Chooses between running the service, installing it, removing it and printing the usage, by the
 * first argument and by whether systemd started the process. MeterServiceWorker starts the job
 * receiver or the HTTP server, as the mode in the settings says, and then waits in the main thread
 * for SIGTERM or SIGINT. For this to work main blocks both signals before it does anything that
 * could start a thread, because new threads inherit the mask.
 */
#include <csignal>
#include <cstdio>
#include <memory>
#include <string>
#include <thread>

#include "companions/meterlink/http_server.h"
#include "companions/meterlink/installation.h"
#include "companions/meterlink/job_receiver.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/application.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/process.h"
#include "platform/text.h"
#include "platform/threads.h"

namespace {

using namespace std::chrono_literals;

constexpr char kUsage[] = R"(The meter service. The machine starts it once it is installed.
meterlink -r        runs it by hand, until Ctrl+C
meterlink /install  makes it a service of this machine, or renews that after it was moved; for the administrator
meterlink /remove   takes it away
)";
constexpr int kDefaultPort = 8090;
enum Mode { kReceiver = 1, kMeters = 2, kSimulator = 3 };

/// A program of its own reads the databases: a damaged one can't stop the service then.
std::string CounterRequestReader(ServiceLog& log, const std::shared_ptr<WaitEvent>& cancel) {
    std::string document;
    ProcessRequest request;
    request.arguments = {JoinPath({ExecutableFolder(), "metercounts"})};
    request.onOutput = [&](std::string_view piece) { document += piece; };
    request.timeLimit = 60s;
    request.cancel = cancel;
    const auto code = RunToEnd(request);
    // Output counts only with exit code 0. Otherwise whatever was read so far is dropped and an
    // empty document returned, so that the client still gets XML.
    if (code && code.Value() == 0) return document;
    log.LogLine("the counters can't be read: %s",
                code ? ("ended with " + std::to_string(code.Value())).c_str() : code.Failure().text.c_str());
    return "<meterusage></meterusage>";
}

// One set for both blocking and waiting: a signal that is waited for but not blocked would end the
// process in its usual way.
sigset_t StopSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    return signals;
}

/// Runs the network service of the settings until the process is asked to stop.
void MeterServiceWorker(ServiceLog& log) {
    log.LogText("\r\n" + std::string(48, '*') + "\r\n");
    log.LogLine("service start");
    // Without an entry in the settings the service runs as the simulator.
    const int mode = ReadIniInt(MeterSettingsFile(), "Settings", "Mode", kSimulator);
    const int port = ReadIniInt(MeterSettingsFile(), "Settings", "Port", kDefaultPort);
    // Shared by all runs of the counter reader, so setting it once reaches each of them.
    const auto cancel = std::make_shared<WaitEvent>(true);
    {
        std::unique_ptr<TcpJobReceiver> receiver;
        std::unique_ptr<MeterHttpServer> server;
        if (mode == kReceiver) {
            log.LogLine("running mode tcp %d", port);
            receiver = std::make_unique<TcpJobReceiver>(log);
            // The port goes on unchanged, since -1 has a meaning of its own there; for the HTTP
            // server 0 stands for 8090.
            receiver->Start(port);
        } else if (mode == kMeters || mode == kSimulator) {
            log.LogLine("running mode %s %d", mode == kMeters ? "oce" : "sim", port);
            server = std::make_unique<MeterHttpServer>(
                log, MeterHttpServer::Kind{mode == kSimulator, [&] { return CounterRequestReader(log, cancel); }});
            server->Start(port == 0 ? kDefaultPort : port);
        } else {
            // The process stays all the same and waits for a signal like in the other modes.
            log.LogLine("no service has the mode %d", mode);
        }
        const sigset_t signals = StopSignals();
        int received = 0;
        // Takes a blocked signal, also one that came before this call and is pending.
        sigwait(&signals, &received);
        log.LogLine("service stop");
        // A share that is away would hold the reader of the counters: it ends after the time that connections have to
        // finish.
        const std::jthread patience([&](std::stop_token ended) {
            if (SleepFor(6s, ended)) cancel->Set();
        });
        // Must happen while patience is alive. Left to the end of the block, the server would go
        // after patience, which was declared later and is destroyed first, and nothing would
        // cancel a reader that hangs. If the server is done sooner, the destructor of patience
        // asks the thread to stop and joins it.
        server.reset();
    }
    log.LogLine("service deleted");
}

bool BeginsWith(const std::string& argument, const std::string& word) {
    // Compares only the beginning and ignores case: "/INSTALL" and "/install-now" both fit
    // "/install", while "/inst" doesn't.
    return SameNoCase(argument.substr(0, word.size()), word);
}

int Install(ServiceLog& log) {
    log.LogLine("installing service %s", kServiceName);
    // Built from the folder of the running program and a fixed name, so installing again after a
    // move writes the new place into the unit.
    const Status installed = InstallService(JoinPath({ExecutableFolder(), "meterlink"}));
    if (installed) {
        log.LogLine("install service successfull");
        return 0;
    }
    log.LogLine("failed to install service %s", installed.Failure().text.c_str());
    std::fprintf(stderr, "%s\n", installed.Failure().text.c_str());
    return 1;
}

int Remove() {
    const Status removed = RemoveService();
    if (!removed) std::fprintf(stderr, "%s\n", removed.Failure().text.c_str());
    return removed ? 0 : 1;
}

}  // namespace

int main(int count, char** words) {
    if (HelpWasAsked(count, words, kUsage)) return 0;
    // Before the first thread: all others leave these signals to the one that waits for them.
    const sigset_t signals = StopSignals();
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    // Writing to a connection that the client has closed then fails with an error instead of
    // ending the whole process.
    std::signal(SIGPIPE, SIG_IGN);

    const std::string argument = count > 1 ? words[1] : "";
    ServiceLog log(MeterLogFile());
    log.Open();
    int result = 0;
    // Returns only after a stop signal, and the exit code is then 0.
    if (argument == "-r" || IsRunningAsService()) {
        if (argument == "-r") log.LogLine("not a service");
        MeterServiceWorker(log);
    } else {
        log.LogLine("not a service ex");
        if (BeginsWith(argument, "/install")) {
            result = Install(log);
        } else if (BeginsWith(argument, "/remove")) {
            result = Remove();
        } else {
            std::puts("This is a service executable! Couldn't start directly.");
            std::fputs(kUsage, stderr);
            result = 1;
        }
    }
    log.Close();
    return result;
}
