/*
 * Floods a queue with jobs while station processes take it from each other and are killed, and
 * checks that no ticket is printed twice and that no more jobs are lost than there were kills. A
 * sender thread writes the jobs, the test's own thread starts and kills Watchers, and their common
 * log is counted afterwards. In between, settle lets a last station finish the rest. Then the
 * tickets are overwritten under the same names and everything is checked again.
 */
#include <QProcess>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <map>
#include <thread>

#include "platform/text.h"
#include "queues/queue_job_reader.h"
#include "queues/tests/test_queue.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// Split by i % 4 into 250 of each sort: 500 tickets, 250 lists and 250 that are taken back.
constexpr int kJobs = 1000;

void WriteSlowly(const fs::path& path, std::string_view bytes) {
    std::ofstream file(path, std::ios::binary);
    // The flush puts the first half on disk, so that a station can come upon an incomplete file
    // during the pause.
    file << bytes.substr(0, bytes.size() / 2) << std::flush;
    std::this_thread::sleep_for(5ms);
    file << bytes.substr(bytes.size() / 2);
}

/// A station: the program beside the tests that works queues off as the print monitor does. It takes the queue from the
/// one before.
class Watcher {
public:
    Watcher(const std::string& queueFile, const fs::path& log) {
        // Appending keeps the lines of earlier stations; the counts need the log of them all.
        m_process.setStandardOutputFile(QString::fromStdString(log), QIODevice::Append);
        m_process.start(QUEUEWATCH, {QString::fromStdString(queueFile), "force"});
    }
    ~Watcher() {
        m_process.kill();  // -9
        // Once this returns after the kill, the station prints nothing more.
        m_process.waitForFinished();
    }

private:
    QProcess m_process;
};

}  // namespace

TEST_F(TestQueue, EveryJobIsPrintedOnceWhateverStationsDo) {
    const fs::path log = root / "log", outside = root / "outside";
    const std::string ticket = Read(PutTicket(root / "sample.pjt"));
    fs::create_directory(outside);
    for (const char* name : {"plan.tif", "plan2.tif", "later.tif"}) Put(folder / name, "II");

    // The sender fills these, and they are read only after it has been joined. Until then the
    // threads share just the atomic flag.
    std::vector<fs::path> tickets, lists;
    std::atomic<bool> done = false;
    std::thread sender([&] {
        for (int i = 0; i < kJobs; ++i) {
            const std::string name = Format("%08d", i);
            const fs::path own = folder / name / (name + ".pjt"), list = folder / (name + ".txt");
            switch (i % 4) {
                case 0:  // copied slowly into its place
                    fs::create_directory(folder / name);
                    WriteSlowly(own, ticket);
                    tickets.push_back(own);
                    break;
                case 1:  // the whole folder renamed in
                    fs::create_directory(outside / name);
                    std::ofstream(outside / name / (name + ".pjt"), std::ios::binary) << ticket;
                    // The folder appears under its final name with its ticket already complete.
                    fs::rename(outside / name, folder / name);
                    tickets.push_back(own);
                    break;
                case 2:  // written in two steps
                    WriteSlowly(list, "plan.tif\r\n");
                    // Opening the list again empties it and writes it anew with both drawings. A
                    // station may have taken the first version by then, which is why two prints
                    // are allowed below.
                    std::ofstream(list) << "plan.tif\r\nplan2.tif\r\n";
                    lists.push_back(list);
                    break;
                // Entered in neither tickets nor lists, since no result is expected of it.
                case 3:  // taken back half-way
                    fs::create_directory(folder / name);
                    std::ofstream(own, std::ios::binary) << ticket.substr(0, 1000);
                    fs::remove_all(folder / name);
                    break;
            }
        }
        done = true;
    });
    // Stations take the queue from each other and are killed, before or after the next one begins.
    int kills = 0;
    const std::string queueFile = QueueFile(queue);
    std::unique_ptr<Watcher> station;
    const auto killStations = [&](int least) {
        // Runs at least the given number of rounds, and longer while the sender is still writing.
        // The count of kills goes on from one call to the next.
        for (const int end = kills + least; !done || kills < end; ++kills) {
            // In odd rounds the old station dies before the next one starts. In even rounds both
            // run together until the assignment below kills the old one.
            if (kills % 2) station.reset();
            auto next = std::make_unique<Watcher>(queueFile, log);
            // Pauses of 700, 830, 960, 1090 and 1220 ms in turn let the kills strike at different
            // moments of the work.
            std::this_thread::sleep_for(700ms + 130ms * (kills % 5));
            station = std::move(next);
        }
    };
    killStations(5);
    sender.join();

    // Gives the number of "job " lines for each path. A path that was never printed is absent, so
    // callers ask with contains first.
    const auto printed = [&] {
        std::map<std::string, int> lines;
        std::ifstream file(log);
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("job ")) ++lines[line.substr(4)];
        return lines;
    };
    const auto statusOf = [](const fs::path& path) {
        CJobDef job;
        // -100 stands for a ticket that can't be read, and appears as such in the failure
        // messages.
        return ReadTicket(path, job) ? int{job.settings->status} : -100;
    };
    const auto isSettled = [&](const fs::path& path) {
        const int status = statusOf(path);
        return status == kJobPrinted || status == kJobError;
    };
    // What a killed station had printed, but not yet written into its ticket, is written at the next start.
    const auto settle = [&] {
        // Waits until the tickets have a final status and enough different paths are in the log,
        // allowing one lost job for each kill: with 500 tickets, 250 lists and 9 kills, 741 will
        // do. If tickets are still open when the time is up, a new station takes over, which
        // counts as another kill.
        for (const auto time : {20s, 100s}) {
            const auto end = std::chrono::steady_clock::now() + time;
            while (std::chrono::steady_clock::now() < end &&
                   !(std::ranges::all_of(tickets, isSettled) &&
                     printed().size() + static_cast<size_t>(kills) >= tickets.size() + lists.size()))
                std::this_thread::sleep_for(200ms);
            if (std::ranges::all_of(tickets, isSettled)) break;
            ++kills;
            station.reset();
            station = std::make_unique<Watcher>(queueFile, log);
        }
        std::this_thread::sleep_for(2s);  // for what would come twice
        // Ends the last station, so that the log no longer grows while it is counted.
        station.reset();
    };
    settle();

    // One that was being printed when its station was killed is marked, and left to the operator.
    const auto lines = printed();
    // Jobs without a line in the log. A station killed while printing may leave one such job
    // behind, hence the comparison with kills.
    int interrupted = 0;
    for (const fs::path& path : tickets) {
        const int count = lines.contains(path) ? lines.at(path) : 0;
        EXPECT_LE(count, 1) << path;
        EXPECT_TRUE(isSettled(path)) << path << statusOf(path);
        interrupted += count == 0;
    }
    for (const fs::path& path : lists) {
        const int count = lines.contains(path) ? lines.at(path) : 0;
        EXPECT_LE(count, 2) << path;  // once for each step at the most
        interrupted += count == 0;
    }
    EXPECT_LE(interrupted, kills);

    // The same names bring new jobs.
    const std::string other = Read(PutTicket(root / "other.pjt", kJobPending, "b.tif"));
    // Has to be false before killStations begins, or that could stop after five rounds while
    // tickets are still being written.
    done = false;
    std::thread again([&] {
        for (const fs::path& path : tickets) WriteSlowly(path, other);
        done = true;
    });
    killStations(5);
    again.join();
    settle();
    const auto all = printed();
    int left = 0;
    for (const fs::path& path : tickets) {
        // The log holds both parts of the test, so the earlier lines are subtracted: 1 before and
        // 2 now make 1 new print.
        const int count = (all.contains(path) ? all.at(path) : 0) - (lines.contains(path) ? lines.at(path) : 0);
        EXPECT_LE(count, 1) << path;
        EXPECT_TRUE(isSettled(path)) << path << statusOf(path);
        // A ticket with no new line has to be marked as an error. If it said printed, the earlier
        // job's result would have been taken for the new one.
        EXPECT_TRUE(count == 1 || statusOf(path) == kJobError) << path << " counts as printed";
        left += count == 0;
    }
    EXPECT_LE(left, kills);
    std::printf("%zu tickets twice, %zu lists, %d kills, %d interrupted\n", tickets.size(), lists.size(), kills,
                interrupted + left);
}
