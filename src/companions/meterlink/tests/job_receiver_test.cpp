/*
 * Tests the receiver that stores what comes over a TCP connection as a file of its own. The
 * fixture writes the folder to the registry and then starts a receiver on a free port. Tests send
 * jobs and compare the files in the store, or look for lines in the log.
 */
#include "companions/meterlink/job_receiver.h"

#include <gmock/gmock.h>

#include <set>
#include <thread>

#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/files.h"
#include "platform/registry.h"

using testing::HasSubstr;

namespace {

class JobReceiver : public testing::Test {
protected:
    JobReceiver() {
        // Clears what an earlier test left. The store below the root is not made here; a test that
        // needs it makes it before sending.
        DeleteFolder(root);
        CRegistryKey key;
        EXPECT_TRUE(key.SetRootKey(RegistryRoot::LocalMachine) &&
                    key.SetKey(R"(SOFTWARE\Tellox\Tellox Tracking)", true) && key.WriteString("JobStorePath", root) &&
                    key.WriteString("LPRBufferSize", "100"));
        EXPECT_TRUE(receiver.Start(0));
    }
    /// Returns when the receiver is done with it.
    void Send(const std::string& job) const {
        TcpSocket socket;
        EXPECT_TRUE(socket.Connect("127.0.0.1", receiver.Port()) && socket.Send(job));
        socket.Finish();
    }
    std::multiset<std::string> Stored() const {
        std::vector<std::string> files;
        FindFiles(store, "*.*", kFileNormal, files);
        std::multiset<std::string> jobs;
        // A file with another ending adds its path instead of its content, so that it shows up as
        // a difference.
        for (const std::string& file : files) jobs.insert(file.ends_with(".tmp") ? ReadWholeFile(file).Value() : file);
        return jobs;
    }
    std::string Log() const { return ReadWholeFile(MeterLogFile()).Value(); }

    const std::string root = JoinPath({SiteFolder(), "tracker"}), store = JoinPath({root, "ZAZAR"});
    ServiceLog log{MeterLogFile()};
    TcpJobReceiver receiver{log};
};

}  // namespace

TEST_F(JobReceiver, EachConnectionIsOneJobByteForByte) {
    ASSERT_TRUE(MakeFolder(store));
    // One empty job is expected from the start: a connection that sends nothing leaves a file too.
    std::multiset<std::string> sent{""};
    Send("");
    {
        std::vector<std::jthread> senders;
        for (int i = 0; i < 50; ++i) {
            // The length keeps the zero byte in the job. The largest job has these 4 bytes and
            // 1000 * 49 more, which makes the 49004 in the log.
            std::string job("\n\r\0\x1b", 4);
            for (int k = 0; k < 1000 * i; ++k) job += static_cast<char>(k * i);
            sent.insert(job);
            senders.emplace_back([this, job] { Send(job); });
        }
    }
    EXPECT_TRUE(Stored() == sent);
    EXPECT_THAT(Log(), HasSubstr("save done bytes: 49004"));

    // Started again, it counts from the beginning.
    TcpJobReceiver next(log);
    // Takes the names 0.tmp to 2999.tmp, so the new receiver has to find a free one. Had it
    // written to a file that exists, the number of files would not grow.
    for (int i = 0; i < 3000; ++i) ASSERT_TRUE(AppendToFile(JoinPath({store, std::to_string(i) + ".tmp"}), ""));
    ASSERT_TRUE(next.Start(0));
    const size_t before = Stored().size();
    TcpSocket socket;
    ASSERT_TRUE(socket.Connect("127.0.0.1", next.Port()) && socket.Send("new"));
    socket.Finish();
    EXPECT_EQ(Stored().size(), before + 1);
}

TEST_F(JobReceiver, WithoutTheStoreNothingIsTaken) {
    Send("job");
    EXPECT_THAT(Log(), HasSubstr("failed to write to file"));
    EXPECT_FALSE(FileExists(store));
}

TEST_F(JobReceiver, WhileItStopsItFinishesButTakesNothingNew) {
    ASSERT_TRUE(MakeFolder(store));
    auto stopping = std::make_unique<TcpJobReceiver>(log);
    ASSERT_TRUE(stopping->Start(0));
    const int port = stopping->Port();
    TcpSocket sender;
    // The log ending in ".tmp" is the sign that the receiver has begun this job; stopping earlier
    // could miss it.
    ASSERT_TRUE(sender.Connect("127.0.0.1", port) && sender.Send("first "));
    while (!Log().ends_with(".tmp")) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Stops on a thread of its own, because this one must still finish the job. Once the port
    // refuses connections, the rest is sent.
    std::jthread stop([&] { stopping.reset(); });
    while (TcpSocket().Connect("127.0.0.1", port)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(sender.Send("last") && sender.Finish());
    stop.join();
    EXPECT_TRUE(Stored().contains("first last"));
}

TEST_F(JobReceiver, APortInUseIsLogged) {
    TcpJobReceiver other(log);
    EXPECT_FALSE(other.Start(receiver.Port()));
    // The lower 16 bits of this number are the port in use; it must be refused, not cut down.
    EXPECT_FALSE(other.Start(65536 + receiver.Port()));
    EXPECT_THAT(Log(), HasSubstr("FAILED to Start TCP Server On Port =" + std::to_string(receiver.Port()) +
                                 " HTTPERROR=10048, WINSOCKERR=10048"));
}
