/*
 * Receives raw data over TCP and turns each connection into a file of the job store.
 * SaveIncomingJob reads the store's settings anew, opens an IncomingJob, writes the chunks as they
 * come and finally calls Store. Until then the file is called ".part", and renaming it to ".tmp"
 * is what makes it a job. Returning earlier drops the file through the destructor of IncomingJob.
 */
#include "companions/meterlink/job_receiver.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "companions/meterlink/service_log.h"
#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"

namespace {

constexpr int kLinePrinterPort = 515;
constexpr int kDefaultChunk = 4096, kLargestChunk = 1 << 20;
/// A sender may pause; this only ends connections whose sender is gone without a word.
constexpr auto kLongestPause = std::chrono::hours(1);
constexpr auto kTimeToBegin = std::chrono::minutes(10);

struct JobStore {
    std::string folder;
    size_t chunk;
};

std::string ReadTrackerSetting(const char* name) {
    CRegistryKey key;
    const bool exists =
        key.SetRootKey(RegistryRoot::LocalMachine) && key.SetKey(R"(SOFTWARE\Tellox\Tellox Tracking)", false);
    return exists ? key.ReadString(name, "") : std::string();
}

JobStore ReadJobStoreSettings() {
    const int chunk = ToInt(ReadTrackerSetting("LPRBufferSize"));
    // A size below 1 gives 4096 and one above 1048576 is cut to that, as the value decides how
    // much memory each connection takes.
    return {MeterJobFolder(), static_cast<size_t>(chunk < 1 ? kDefaultChunk : std::min(chunk, kLargestChunk))};
}

/// A file of the store that has no name as a job yet; removed unless it gets one.
class IncomingJob {
public:
    /// The number, or the next one that is free.
    IncomingJob(const std::string& folder, int64_t number) : m_folder(folder), m_number(number) {
        // O_EXCL makes creating the ".part" file the claim to a number, so two connections can't
        // share one. With 5.tmp and 6.part present, a start at 5 ends with 7. Any error other than
        // EEXIST ends the loop without a file, which IsOpen shows.
        do {
            while (FileExists(JobPath())) ++m_number;
            m_path = Path(".part");
            m_file = Descriptor(open(m_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
        } while (m_file.Get() < 0 && errno == EEXIST && ++m_number);
        if (m_file.Get() >= 0) ShareWithGroup(m_file.Get(), m_path);
    }
    ~IncomingJob() {
        // Without an open file the path may be that of another connection's job, which must not be
        // deleted.
        if (m_file.Get() >= 0 && !m_stored) unlink(m_path.c_str());
    }
    IncomingJob(const IncomingJob&) = delete;
    IncomingJob& operator=(const IncomingJob&) = delete;

    bool IsOpen() const { return m_file.Get() >= 0; }
    std::string JobPath() const { return Path(".tmp"); }
    bool Write(std::span<const char> bytes) {
        while (!bytes.empty()) {
            // write may take less than it is given: after 1000 of 4096 bytes the next round offers
            // the remaining 3096. An interruption by a signal is no failure.
            const ssize_t written = write(m_file.Get(), bytes.data(), bytes.size());
            if (written < 0 && errno == EINTR) continue;
            if (written <= 0) return false;
            bytes = bytes.subspan(static_cast<size_t>(written));
        }
        return true;
    }
    Status Store() {
        // Never replaces an existing job. Only the target's number moves on, while m_path keeps
        // the name the file was opened with: 5.part can become 6.tmp. The loop ends on failures
        // that have another cause than a taken name.
        Status renamed = RenameNoReplace(m_path, JobPath());
        while (!renamed && FileExists(JobPath())) {  // another job took the number meanwhile
            ++m_number;
            renamed = RenameNoReplace(m_path, JobPath());
        }
        m_stored = bool(renamed);
        return renamed;
    }

private:
    std::string Path(const char* ending) const { return JoinPath({m_folder, std::to_string(m_number) + ending}); }

    const std::string m_folder;
    int64_t m_number;
    // Kept apart from Path(), whose result changes with m_number.
    std::string m_path;
    Descriptor m_file;
    bool m_stored = false;
};

}  // namespace

std::string MeterJobFolder() {
    const std::string root = ToNativePath(ReadTrackerSetting("JobStorePath"));
    return JoinPath({root.empty() ? JoinPath({SiteFolder(), "Store"}) : root, "ZAZAR"});
}

bool TcpJobReceiver::Start(int port) {
    if (port == -1) port = kLinePrinterPort;
    const int error =
        m_server.Start(port, [this](TcpSocket& socket, const auto& stopped) { SaveIncomingJob(socket, stopped); });
    if (error == kSocketNoError) {
        m_log.LogLine("Started TCP server successfully on port %d", Port());
    } else {
        m_log.LogLine("FAILED to Start TCP Server On Port =%d HTTPERROR=%d, WINSOCKERR=%d", port, error, error);
    }
    return error == kSocketNoError;
}

void TcpJobReceiver::SaveIncomingJob(TcpSocket& socket, const ConnectionServer::StopTest& stopped) {
    m_log.LogLine("Client Connecting...");
    // Milliseconds since this receiver was made. They start from 0 again with each run, so numbers
    // of older jobs can come up, and IncomingJob steps over them.
    const auto clock =
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - m_begin);
    const JobStore store = ReadJobStoreSettings();
    IncomingJob job(store.folder, clock.count());
    m_log.LogLine("saving as %s", job.JobPath().c_str());
    if (!job.IsOpen()) return m_log.LogLine("failed to write to file");

    // The first bytes have ten minutes to come; after each chunk the longer limit for pauses
    // applies.
    socket.SetSilenceLimit(kTimeToBegin);
    std::vector<char> chunk(store.chunk);
    int64_t total = 0, received = 0;
    while ((received = socket.Receive(chunk)) > 0) {
        if (!job.Write(std::span(chunk).first(static_cast<size_t>(received))))
            return m_log.LogLine("failed to write to file: %s, job dropped", strerror(errno));
        total += received;
        socket.SetSilenceLimit(kLongestPause);
    }
    // A connection that times out before its first byte leaves no job.
    if (received < 0 && total == 0 && socket.LastError() == kSocketTimedOut)
        return m_log.LogLine("nothing came, no job");
    if (received < 0 && stopped()) return m_log.LogLine("service stop, job dropped");
    // Other errors are only logged: what came until then is still stored as a job.
    if (received < 0) m_log.LogLine("--I: On error tcp = %d WinSock(%d)", socket.LastError(), socket.LastError());
    if (const Status stored = job.Store(); !stored)
        return m_log.LogLine("failed to write to file: %s", stored.Failure().text.c_str());
    m_log.LogLine("save done bytes: %lld", static_cast<long long>(total));
}
