/*
 * Plays both ends of a named link between program instances inside one process. The owner's
 * handler runs on the thread that turns the Qt event loop, while AskFromOutside calls HandOver on
 * a helper thread and keeps that loop turning until the answer is in. Ownership of a name is
 * expected to be exclusive for one DISPLAY value and to end with the owner, even when a signal
 * kills it.
 */
#include "platform/instance_link.h"

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <thread>
#include <utility>
#include <vector>

#include <QCoreApplication>
#include <gtest/gtest.h>

#include "platform/messages.h"

using namespace std::chrono_literals;

namespace {

/// Hands over on another thread while the event loop runs here, as another process would.
Result<int64_t> AskFromOutside(const std::string& name, uint32_t number, const std::string& bytes) {
    Result<int64_t> answer = Error{"none"};
    // Also guards the plain `answer`: it is written before `done` is set and read only after the
    // loop has seen `done`, so the two threads never touch it at once.
    std::atomic<bool> done = false;
    std::jthread other([&] {
        answer = HandOver(name, number, bytes);
        done = true;
    });
    // Joining straight away would hang, because the handler needs this thread's event loop before
    // HandOver can get its answer.
    while (!done) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        std::this_thread::sleep_for(100us);
    }
    return answer;
}

}  // namespace

TEST(InstanceLink, HandsOverNumberAndBytes) {
    std::vector<std::pair<uint32_t, std::string>> got;
    auto link = InstanceLink::Own("dravik test", [&](uint32_t number, std::string_view bytes) -> int64_t {
        EXPECT_TRUE(OnUiThread());
        got.emplace_back(number, bytes);
        // Lies outside the 32-bit range, so an answer cut short on its way would show: number 101
        // gives -101 - 1099511627776 = -1099511627877.
        return -int64_t{number} - (int64_t{1} << 40);
    });
    ASSERT_TRUE(link) << link.Failure().text;
    // Covers an empty text, a zero byte in the middle (hence the explicit length 3) and three
    // million bytes, which have to arrive whole.
    const std::vector<std::pair<uint32_t, std::string>> sent = {
        {0, "/plots/A 1.plt|/plots/b.pjt"}, {101, ""}, {100, std::string("a\0b", 3)}, {7, std::string(3'000'000, 'x')}};
    for (const auto& [number, bytes] : sent) {
        const auto answer = AskFromOutside("dravik test", number, bytes);
        ASSERT_TRUE(answer) << answer.Failure().text;
        EXPECT_EQ(answer.Value(), -int64_t{number} - (int64_t{1} << 40));
    }
    EXPECT_EQ(got, sent);
    EXPECT_FALSE(HandOver("dravik test", 1, std::string(InstanceLink::kMaxBytes + 1, 'x')));
    // Called on the loop's own thread, so the handler cannot run meanwhile and the wait has to end
    // by itself after 20 ms.
    EXPECT_FALSE(HandOver("dravik test", 1, "nobody listens now", 20ms));
}

TEST(InstanceLink, NameBelongsToOneUntilItEnds) {
    const auto answer = [](uint32_t, std::string_view) -> int64_t { return 1; };
    EXPECT_FALSE(InstanceRunning("first"));
    EXPECT_FALSE(HandOver("first", 0, "x"));
    {
        const auto link = InstanceLink::Own("first", answer);
        ASSERT_TRUE(link);
        EXPECT_TRUE(InstanceRunning("first"));
        EXPECT_FALSE(InstanceLink::Own("first", answer));
        EXPECT_TRUE(InstanceRunning("first"));  // the refused one left it alone
        EXPECT_TRUE(InstanceLink::Own("second", answer));
        const QByteArray display = qgetenv("DISPLAY");
        qputenv("DISPLAY", ":77");
        EXPECT_FALSE(InstanceRunning("first"));
        EXPECT_TRUE(InstanceLink::Own("first", answer));
        // A null QByteArray means the variable was not set at all, which differs from being set to
        // an empty value, so only then is it removed.
        display.isNull() ? qunsetenv("DISPLAY") : qputenv("DISPLAY", display);
    }
    EXPECT_FALSE(InstanceRunning("first"));
    EXPECT_TRUE(InstanceLink::Own("first", answer));
}

TEST(InstanceLink, CrashedInstanceIsTakenOver) {
    const pid_t child = fork();
    if (child == 0) {
        const auto link = InstanceLink::Own("crashed", [](uint32_t, std::string_view) -> int64_t { return 1; });
        if (!link) _exit(1);
        // SIGKILL runs no destructors, so whatever the link holds is left as a crash would leave
        // it.
        raise(SIGKILL);
    }
    int state = 0;
    ASSERT_EQ(waitpid(child, &state, 0), child);
    ASSERT_TRUE(WIFSIGNALED(state));
    EXPECT_FALSE(InstanceRunning("crashed"));
    const auto link = InstanceLink::Own("crashed", [](uint32_t, std::string_view) -> int64_t { return 2; });
    ASSERT_TRUE(link) << link.Failure().text;
    const auto answer = AskFromOutside("crashed", 0, "x");
    ASSERT_TRUE(answer) << answer.Failure().text;
    EXPECT_EQ(answer.Value(), 2);
}

TEST(InstanceLink, HandlerMayRunALoopOrEndTheLink) {
    std::unique_ptr<InstanceLink> link;
    auto owned = InstanceLink::Own("nested", [&](uint32_t number, std::string_view) -> int64_t {
        // Number 2 is answered with 10 while number 1 is still being handled, so the outer answer
        // is 10 + 1 = 11.
        if (number == 1) return AskFromOutside("nested", 2, "").Value() + 1;
        // Nothing captured is used after the reset, since the captures may go with the link; the
        // 10 still has to reach the asker.
        if (number == 3) link.reset();
        return 10;
    });
    ASSERT_TRUE(owned);
    link = std::move(owned.Value());
    EXPECT_EQ(AskFromOutside("nested", 1, "").Value(), 11);
    EXPECT_EQ(AskFromOutside("nested", 3, "").Value(), 10);
    EXPECT_FALSE(InstanceRunning("nested"));
}
