/*
 * Tests three parts of the service: the program run as a child process, the change from a full log
 * file to a backup, and the text of the unit file. The first test learns from the log when the
 * child serves and on which port, then stops it by a signal and checks the exit status and the
 * closing log lines.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <thread>

#include "companions/meterlink/installation.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/files.h"
#include "platform/tcp.h"
#include "platform/text.h"

using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

std::string Log() {
    const auto log = ReadWholeFile(MeterLogFile());
    return log ? log.Value() : "";
}

}  // namespace

TEST(ServiceProgram, ServesUntilItIsAskedToStop) {
    ASSERT_TRUE(SaveWholeFile(MeterSettingsFile(), "[Settings]\nMode=1\nPort=0\n"));
    for (const int signal : {SIGTERM, SIGINT}) {
        SCOPED_TRACE(signal);
        // An old start message would end the wait below too early and give a wrong port.
        std::filesystem::remove(MeterLogFile());
        const pid_t id = fork();
        if (id == 0) {
            execl(METERLINK, METERLINK, "-r", nullptr);
            // Reached only when execl fails; the child must not go on running the tests.
            _exit(127);
        }
        constexpr std::string_view kStarted = "successfully on port ";
        size_t at = std::string::npos;
        // Waits up to about 20 seconds: 1000 rounds of 20 ms.
        for (int i = 0; i < 1000 && at == std::string::npos; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            at = Log().find(kStarted);
        }
        TcpSocket socket;
        EXPECT_TRUE(at != std::string::npos && socket.Connect("127.0.0.1", ToInt(Log().substr(at + kStarted.size()))));
        socket.Close();
        kill(id, signal);
        // Zero means a normal exit with code 0; a child killed by the signal would give another
        // value.
        int status = -1;
        waitpid(id, &status, 0);
        EXPECT_EQ(status, 0);
        EXPECT_THAT(Log(), HasSubstr("service deleted\r\n------Log Closed------"));
    }
}

TEST(ServiceLog, ALongLogBecomesTheBackup) {
    ASSERT_TRUE(SaveWholeFile(MeterLogFile(), std::string(4194304 - 10, 'x')));
    ServiceLog log(MeterLogFile());
    // The line break becomes two spaces and the text is cut at 511 characters: 3 for the word, 2
    // spaces and 506 of the 600 letters.
    log.LogLine("one\r\n%s", std::string(600, 'a').c_str());
    log.LogLine("two");
    EXPECT_THAT(ReadWholeFile(MeterLogFile() + ".backup").Value().substr(4194304 - 10),
                MatchesRegex("\r\n[0-9]+ [0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+> one  a{506}"));
    EXPECT_THAT(Log(), MatchesRegex("------Log Started------\r\n[0-9 :-]+> two"));
}

TEST(Installation, TheDescriptionQuotesWhatItNames) {
    // In a unit file a percent sign is doubled to stand for itself, and a minus before a path lets
    // that path be absent.
    EXPECT_THAT(
        ServiceUnit("/opt/100% a \"b\"/meterlink", "/srv/my site/", "/srv/my site/Store/ZAZAR", 7),
        testing::AllOf(HasSubstr("ExecStart=\"/opt/100%% a \\\"b\\\"/meterlink\"\n"),
                       HasSubstr("Environment=\"DRAVIK_SITE=/srv/my site/\"\n"), HasSubstr("User=meterlink\nGroup=7\n"),
                       HasSubstr("ReadOnlyPaths=\"/srv/my site/\"\nReadWritePaths=\"-/srv/my site/Store/ZAZAR\"\n"),
                       HasSubstr("InaccessiblePaths=\"-/srv/my site/secrets.key\"\n")));
}
