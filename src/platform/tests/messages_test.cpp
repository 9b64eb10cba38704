/*
 * Sends and posts messages between worker threads and receivers whose handlers run on the thread
 * that created them. A posted message waits for the event loop, while a sent one blocks its sender
 * until the handler has answered, the window is gone or a time limit has passed. The tests
 * therefore turn the loop themselves with RunLoopUntil or one of the joining functions, and leave
 * it still where a sender must come free without help. The fixture compares g_living before and
 * after each test, so a payload lost or freed twice on some path is noticed.
 */
#include "platform/messages.h"

#include <atomic>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <QCoreApplication>
#include <QEventLoop>
#include <gtest/gtest.h>

#include "platform/threads.h"

using namespace std::chrono_literals;

namespace {

// Atomic because payloads are made on workers and may be freed on another thread.
std::atomic<int> g_living = 0;

/// Counts its lives, so that a payload freed never or twice shows.
struct Cargo {
    explicit Cargo(int v) : value(v) { ++g_living; }
    // The emptied source still runs its destructor, so a move counts as one more life. Declaring
    // this constructor also rules out copies.
    Cargo(Cargo&& other) noexcept : value(other.value) { ++g_living; }
    ~Cargo() { --g_living; }
    int value;
};

/// Runs the event loop until the condition holds; false after a minute.
template <class Condition>
bool RunLoopUntil(Condition holds) {
    const auto end = std::chrono::steady_clock::now() + 60s;
    while (!holds()) {
        if (std::chrono::steady_clock::now() > end) return false;
        // Comes back when nothing is pending or after about 10 ms, so a steady flow of events
        // cannot keep the condition and the time limit from being looked at.
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        std::this_thread::sleep_for(100us);
    }
    return true;
}

class Messages : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(g_living, 0); }
    // Runs after the locals of the test body are gone, so receivers and threads declared there
    // have already ended when the count is taken.
    void TearDown() override { EXPECT_EQ(g_living, 0); }
};

}  // namespace

TEST_F(Messages, ArriveOnTheReceiversThreadInOrder) {
    std::vector<int> numbers;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        EXPECT_TRUE(OnUiThread());
        // Asking for a type other than the stored one gives null instead of a wrongly read
        // payload.
        EXPECT_EQ(message.Value<std::string>(), nullptr);
        numbers.push_back(message.Value<Cargo>()->value);
        return message.wParam + message.lParam;
    });
    intptr_t answer = 0;
    std::atomic<bool> done = false;
    std::jthread worker([&] {
        EXPECT_FALSE(OnUiThread());
        for (int i = 0; i < 100; ++i) EXPECT_TRUE(PostMessage(window.Handle(), WindowMessage::With(1034, Cargo(i))));
        // wParam is 40 here and lParam is set to 2 below, so the handler answers 42. Sent after
        // the hundred posted messages, it must also be handled after them, as number 100 in the
        // list.
        auto message = WindowMessage::With(1126, Cargo(100), 40);
        message.lParam = 2;
        answer = SendMessage(window.Handle(), std::move(message));
        done = true;
    });
    ASSERT_TRUE(RunLoopUntil([&] { return done.load(); }));
    EXPECT_EQ(answer, 42);
    ASSERT_EQ(numbers.size(), 101u);
    for (int i = 0; i <= 100; ++i) EXPECT_EQ(numbers[static_cast<size_t>(i)], i);
    // On the receiver's own thread no loop is needed; the handler is called directly and answers 5
    // + 0.
    EXPECT_EQ(SendMessage(window.Handle(), WindowMessage::With(1, Cargo(7), 5)), 5);  // a plain call
    EXPECT_EQ(numbers.back(), 7);
}

TEST_F(Messages, ReceiverMayKeepThePayload) {
    std::unique_ptr<MessagePayload> kept;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        kept = std::move(message.payload);
        return 0;
    });
    PostMessage(window.Handle(), WindowMessage::With(1, Cargo(5)));
    ASSERT_TRUE(RunLoopUntil([&] { return kept != nullptr; }));
    // Exactly one life is left: the copies emptied by moving are gone, and the payload has
    // outlived its message because the handler took it.
    EXPECT_EQ(g_living, 1);
    kept.reset();
}

TEST_F(Messages, GoneWindowAnswersAtOnce) {
    WindowHandle handle;
    EXPECT_FALSE(handle.IsWindow());
    int handled = 0;
    {
        MessageReceiver window([&](WindowMessage&) -> intptr_t { return ++handled; });
        handle = window.Handle();
        EXPECT_TRUE(handle.IsWindow());
        PostMessage(handle, WindowMessage::With(1, Cargo(1)));  // never delivered
    }
    // The message was still queued when the window ended, and its payload had to be freed with it.
    EXPECT_EQ(g_living, 0);
    EXPECT_FALSE(handle.IsWindow());
    EXPECT_FALSE(PostMessage(handle, WindowMessage::With(1, Cargo(1))));
    // The thread is joined without turning the loop, so SendMessage has to notice by itself that
    // the window is gone and return 0.
    std::jthread([&] { EXPECT_EQ(SendMessage(handle, WindowMessage::With(1, Cargo(1))), 0); }).join();
    QCoreApplication::processEvents();
    EXPECT_EQ(handled, 0);
}

TEST_F(Messages, WindowDiesWhileManyWait) {
    for (int round = 0; round < 50; ++round) {
        std::optional<MessageReceiver> window(std::in_place, [](WindowMessage&) -> intptr_t { return 1; });
        const WindowHandle handle = window->Handle();
        std::atomic<int> ended = 0;
        std::vector<std::jthread> workers;
        for (int i = 0; i < 4; ++i)
            workers.emplace_back([&] {
                // Goes on as long as the handler answers 1; the 0 for a vanished window ends it.
                while (SendMessage(handle, WindowMessage::With(1, Cargo(1))) == 1) {
                }
                ++ended;
            });
        // Between none and four turns of the loop, depending on the round, so that the window ends
        // with the senders at different stages of waiting.
        for (int i = 0; i < round % 5; ++i) QCoreApplication::processEvents();
        window.reset();
        for (auto& worker : workers) worker.join();  // plainly: nobody waits for us any more
        EXPECT_EQ(ended, 4);
    }
}

TEST_F(Messages, WindowMayEndInItsOwnHandler) {
    std::optional<MessageReceiver> window;
    std::atomic<intptr_t> answer = 0;
    window.emplace([&](WindowMessage&) -> intptr_t {
        // Destroys the receiver whose handler is running, and the captures may go with it, so only
        // the constant is used afterwards. The sender still has to get the 9.
        window.reset();
        return 9;
    });
    std::jthread worker(
        [&, handle = window->Handle()] { answer = SendMessage(handle, WindowMessage::With(1, Cargo(1))); });
    ASSERT_TRUE(RunLoopUntil([&] { return answer != 0; }));
    EXPECT_EQ(answer, 9);
    // Carries out pending deleteLater requests, which processEvents leaves waiting as long as no
    // exec() loop is running.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST_F(Messages, NestedLoopsAnswerOthers) {
    std::atomic<int> inner = 0;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        if (message.number == 1) {  // a box that is closed by the other worker's message
            // The handler turns the loop itself, so message 2 must be delivered and answered while
            // message 1 is still open.
            EXPECT_TRUE(RunLoopUntil([&] { return inner == 1; }));
            return 10;
        }
        ++inner;
        return 20;
    });
    std::atomic<int> answers = 0;
    std::jthread first(
        [&] { answers += static_cast<int>(SendMessage(window.Handle(), {.number = 1, .payload = {}})); });
    std::jthread second([&] {
        // Lets message 1 go first as a rule, but the result does not depend on it: had message 2
        // come earlier, `inner` would already be 1 and the nested loop would end at once. Either
        // way the answers add up to 10 + 20 = 30.
        std::this_thread::sleep_for(20ms);
        answers += static_cast<int>(SendMessage(window.Handle(), {.number = 2, .payload = {}}));
    });
    EXPECT_TRUE(RunLoopUntil([&] { return answers == 30; }));
}

TEST_F(Messages, NestedLoopHandlesWhatWasPostedBefore) {
    bool closed = false, ended = false;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        if (message.number == 1)
            ended = RunLoopUntil([&] { return closed; });
        else
            closed = true;
        return 0;
    });
    for (const int number : {1, 2}) PostMessage(window.Handle(), {.number = number, .payload = {}});
    // Both messages are already queued when this one call starts. The nested loop inside message 1
    // has to fetch message 2 itself, or it would wait out its minute and return false.
    QCoreApplication::processEvents();
    EXPECT_TRUE(ended);
}

TEST_F(Messages, LimitedWaitWithdrawsWhatHasNotBegun) {
    int handled = 0;
    MessageReceiver window([&](WindowMessage&) -> intptr_t { return ++handled; });
    std::jthread([&] {
        // No loop is turned while this thread is joined, so the handler cannot begin. After 5 ms
        // the message is taken back and its payload freed before the call returns.
        EXPECT_FALSE(SendMessageWithin(window.Handle(), WindowMessage::With(1, Cargo(1)), 5ms));
        EXPECT_EQ(g_living, 0);
    }).join();
    QCoreApplication::processEvents();
    EXPECT_EQ(handled, 0);

    std::atomic<bool> done = false;
    std::jthread worker([&] {
        intptr_t answer = 0;
        EXPECT_TRUE(
            SendMessageWithin(window.Handle(), WindowMessage::With(1, Cargo(1)), std::chrono::hours(1), &answer));
        // The counter starts from zero, so an answer of 1 also shows that the withdrawn message
        // was never handled.
        EXPECT_EQ(answer, 1);
        done = true;
    });
    ASSERT_TRUE(RunLoopUntil([&] { return done.load(); }));
}

TEST_F(Messages, JoinAnswersTheWorkerAndKeepsPostedOnes) {
    std::vector<int> seen;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        seen.push_back(message.number);
        return 1;
    });
    int calls = 0;
    std::jthread worker([&](std::stop_token stop) {
        PostMessage(window.Handle(), WindowMessage::With(7, Cargo(1)));
        // Runs at least once, even when the stop request comes before the first test.
        do {
            EXPECT_EQ(SendMessage(window.Handle(), WindowMessage::With(8, Cargo(1))), 1);
            EXPECT_TRUE(CallOnUi([&] { ++calls; }));
        } while (!stop.stop_requested());
    });
    worker.request_stop();
    JoinServingMessages(worker);
    EXPECT_FALSE(worker.joinable());
    EXPECT_GT(calls, 0);
    // Each round sends one message 8 and makes one call, so there are as many of one as of the
    // other. The posted 7 is missing here, because the join serves waiting senders only and leaves
    // posted messages queued.
    EXPECT_EQ(seen, std::vector<int>(static_cast<size_t>(calls), 8));
    QCoreApplication::processEvents();
    EXPECT_EQ(seen.back(), 7);
    JoinServingMessages(worker);  // nothing left to join
}

TEST_F(Messages, TheWindowLivesWhileASlowWorkerIsJoined) {
    int beats = 0;
    MessageReceiver window([&](WindowMessage&) -> intptr_t { return ++beats; });
    std::atomic<bool> finish = false;
    std::jthread worker([&] {
        while (!finish) {
            PostMessage(window.Handle(), {.number = 1, .payload = {}});
            std::this_thread::sleep_for(1ms);
        }
        // Needs an answer before the worker can end, so the second join has to serve the window as
        // well.
        SendMessage(window.Handle(), {.number = 1, .payload = {}});
    });
    // The worker cannot end before `finish` is set, so this runs out of time and leaves the thread
    // joinable. Unlike JoinServingMessages, it delivers posted messages too, which is why the
    // beats go on.
    EXPECT_FALSE(JoinServingWindow(worker, 100ms));
    EXPECT_GT(beats, 0);
    ASSERT_TRUE(worker.joinable());
    finish = true;
    EXPECT_TRUE(JoinServingWindow(worker, 60s));
    EXPECT_FALSE(worker.joinable());
    EXPECT_TRUE(JoinServingWindow(worker, 0ms));
}

TEST_F(Messages, HandlerMayJoinTheThreadThatSentTheMessage) {
    std::thread worker;
    intptr_t answer = -1;
    MessageReceiver window([&](WindowMessage& message) -> intptr_t {
        // The sender is waiting for this very handler, so the join has to release it first, with 0
        // instead of the 5 returned later. The payload stays with the handler all the same.
        JoinServingMessages(worker);
        EXPECT_EQ(message.Value<Cargo>()->value, 3);  // still ours
        return 5;
    });
    WaitEvent start(true);
    worker = std::thread([&] {
        start.WaitFor(60s);
        answer = SendMessage(window.Handle(), WindowMessage::With(1, Cargo(3)));
    });
    start.Set();
    // `answer` is a plain variable; it may be read once the worker has been joined.
    ASSERT_TRUE(RunLoopUntil([&] { return !worker.joinable(); }));
    EXPECT_EQ(answer, 0);
}

TEST_F(Messages, MessageMeanwhileMayAskForTheSameJoin) {
    std::thread worker;
    std::atomic<bool> stop = false;
    MessageReceiver window([&](WindowMessage&) -> intptr_t {
        // The worker ends only after this message, so the outer join is certainly under way or
        // still to come when the handler asks for the same one. The outer join must then cope with
        // a thread that is already joined.
        stop = true;
        JoinServingMessages(worker);
        return 1;
    });
    worker = std::thread([&] {
        while (!stop) std::this_thread::sleep_for(1ms);
    });
    std::jthread other([&] { SendMessage(window.Handle(), {.number = 1, .payload = {}}); });
    JoinServingMessages(worker);
    EXPECT_FALSE(worker.joinable());
    JoinServingMessages(other);
}

TEST_F(Messages, TwoThreadsMaySendToEachOther) {
    std::optional<MessageReceiver> far;
    WindowHandle farHandle;
    MessageReceiver near([](WindowMessage&) -> intptr_t { return 2; });
    WaitEvent ready(true);
    int rounds = 0;
    std::jthread worker([&] {
        // Created on the worker, so its handler runs there. While the main thread waits for that
        // handler, it must itself answer `near`: 3 * 2 = 6.
        far.emplace(
            [&](WindowMessage&) -> intptr_t { return 3 * SendMessage(near.Handle(), {.number = 1, .payload = {}}); });
        farHandle = far->Handle();
        ready.Set();
        // Up to 200 rounds serve `far` only while waiting inside SendMessage. The rounds up to 400
        // use CallOnUi and turn the worker's own loop in between.
        while (SendMessage(near.Handle(), {.number = 1, .payload = {}}) == 2 && ++rounds < 200) {
        }
        QEventLoop loop;
        while (CallOnUi([] {}) && ++rounds < 400) loop.processEvents();
        // Ended on the thread that created it. From then on sending to `farHandle` no longer gives
        // 6, which stops the loop below.
        far.reset();
    });
    ready.WaitFor(60s);
    int answered = 0;
    while (SendMessage(farHandle, WindowMessage::With(1, Cargo(1))) == 6) ++answered;
    EXPECT_GT(answered, 0);
    JoinServingMessages(worker);
}

TEST_F(Messages, PostedWorkRunsOnTheUiThread) {
    bool ran = false;
    std::jthread([&] {
        // A Cargo cannot be copied, so it is held through a shared_ptr, which keeps the lambda
        // copyable; its count shows whether the posted work is freed after running.
        PostToUi([&ran, cargo = std::make_shared<Cargo>(1)] { ran = OnUiThread(); });
    }).join();
    // The thread has ended, but the work waits until the loop is turned here.
    EXPECT_FALSE(ran);
    EXPECT_TRUE(RunLoopUntil([&] { return ran; }));
    int plain = 0;
    EXPECT_TRUE(CallOnUi([&] { ++plain; }));
    EXPECT_EQ(plain, 1);
}
