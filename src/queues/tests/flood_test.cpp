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

constexpr int kJobs = 2000;

void WriteSlowly(const fs::path& path, std::string_view bytes) {
    std::ofstream file(path, std::ios::binary);
    file << bytes.substr(0, bytes.size() / 2) << std::flush;
    std::this_thread::sleep_for(5ms);
    file << bytes.substr(bytes.size() / 2);
}

/// The program beside the tests that takes jobs as the print monitor does.
class Watcher {
public:
    Watcher(const std::string& queueFile, const fs::path& log) {
        m_process.setStandardOutputFile(QString::fromStdString(log), QIODevice::Append);
        m_process.start(QUEUEWATCH, {QString::fromStdString(queueFile)});
    }
    ~Watcher() {
        m_process.kill();  // -9
        m_process.waitForFinished();
    }

private:
    QProcess m_process;
};

}  // namespace

TEST_F(TestQueue, EveryJobIsTakenOnceWhileTheWatcherIsKilled) {
    const fs::path log = root / "log", outside = root / "outside";
    const std::string ticket = Read(PutTicket(root / "sample.pjt"));
    fs::create_directory(outside);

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
                    fs::rename(outside / name, folder / name);
                    tickets.push_back(own);
                    break;
                case 2:  // rewritten, at once and later
                    WriteSlowly(list, "plan.tif\r\n");
                    std::ofstream(list) << "plan.tif\r\nplan2.tif\r\n";
                    if (lists.size() > 100) std::ofstream(lists[lists.size() - 100]) << "later.tif\r\n";
                    lists.push_back(list);
                    break;
                case 3:  // taken back half-way
                    fs::create_directory(folder / name);
                    std::ofstream(own, std::ios::binary) << ticket.substr(0, 1000);
                    fs::remove_all(folder / name);
                    break;
            }
        }
        done = true;
    });
    int kills = 0;
    const std::string queueFile = QueueFile(queue);
    for (; !done || kills < 5; ++kills) {
        const Watcher watcher(queueFile, log);
        std::this_thread::sleep_for(700ms + 130ms * (kills % 5));
    }
    sender.join();

    const auto countOf = [](const fs::path& path) {
        CJobDef job;
        return ReadTicket(path, job) ? int(job.settings->printedCount) : -1;
    };
    const auto taken = [&] {
        std::map<std::string, int> lines;
        std::ifstream file(log);
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("job ")) ++lines[line.substr(4)];
        return lines;
    };
    {
        const Watcher last(queueFile, log);
        const auto end = std::chrono::steady_clock::now() + 120s;
        const auto missing = [&] {
            return std::ranges::any_of(tickets, [&](const fs::path& path) { return countOf(path) != 1; }) ||
                   taken().size() + static_cast<size_t>(kills) < tickets.size() + lists.size();
        };
        while (missing() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(200ms);
        std::this_thread::sleep_for(1s);  // for what would come twice
    }
    for (const fs::path& path : tickets) EXPECT_EQ(countOf(path), 1) << path;
    // A list can't hold that it was taken; the line may be lost between the queue's memory and the log, once a kill.
    const auto lines = taken();
    int withoutLine = 0;
    for (const fs::path& path : lists) {
        const auto line = lines.find(path.string());
        withoutLine += line == lines.end();
        EXPECT_LE(line == lines.end() ? 0 : line->second, 1) << path;
        EXPECT_FALSE(TakeQueueJob(path)) << path;
    }
    EXPECT_LE(withoutLine, kills);
    std::printf("%zu tickets, %zu lists, %d kills, %d without a line\n", tickets.size(), lists.size(), kills,
                withoutLine);
}
