/*
 * Puts real threads on WaitEvent, CompletionPort and SleepFor and checks who wakes, in what order,
 * and what a stop does. Plain variables that a thread writes are read by the test body only after
 * that thread was joined; counters read earlier are atomic. The waits of an hour can end in time
 * only by a stop, so a stop that fails to wake shows as a hanging test.
 */
#include "platform/threads.h"

#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(WaitEvent, AutomaticLetsOnePassManualStays) {
    WaitEvent automatic(false), manual(true);
    automatic.Set();
    manual.Set();
    EXPECT_TRUE(automatic.Test());
    EXPECT_FALSE(automatic.Test());
    EXPECT_TRUE(manual.Test());
    EXPECT_TRUE(manual.WaitFor(std::chrono::milliseconds::max()));
    manual.Reset();
    EXPECT_FALSE(manual.WaitFor(1ms));
}

TEST(WaitEvent, EverySetWakesOneWaiter) {
    WaitEvent event(false);
    std::atomic<int> passed = 0;
    std::vector<std::jthread> waiters;
    for (int i = 0; i < 8; ++i)
        waiters.emplace_back([&](std::stop_token stop) {
            while (event.Wait(stop)) ++passed;
        });
    // An automatic event holds one flag and no count: two calls of Set with no waiter between them
    // would merge, and passed would stay behind i for ever. So the next Set waits until the last
    // one was counted.
    for (int i = 1; i <= 200; ++i) {
        event.Set();
        while (passed < i) std::this_thread::yield();
    }
    waiters.clear();  // the stop wakes them all
    EXPECT_EQ(passed, 200);
}

TEST(WaitEvent, NamedOneLivesAsLongAsItsHolders) {
    auto first = WaitEvent::Named("_cancel_", true);
    auto second = WaitEvent::Named("_cancel_", false);
    EXPECT_EQ(first, second);
    EXPECT_NE(first, WaitEvent::Named("_other_", true));
    first->Set();
    EXPECT_TRUE(second->Test());
    EXPECT_TRUE(second->Test());  // it kept its kind
    const std::weak_ptr<WaitEvent> watched = first;
    first.reset();
    EXPECT_FALSE(watched.expired());
    second.reset();
    // The old event was manual and still set, so a false answer proves that a new one was made.
    EXPECT_FALSE(WaitEvent::Named("_cancel_", true)->Test());
}

TEST(Waits, EndWithTheTimeOrTheStop) {
    WaitEvent event(false);
    CompletionPort port;
    EXPECT_FALSE(event.WaitFor(1ms, {}));
    EXPECT_FALSE(port.TakeWithin(1ms, {}));
    // The temporary jthread is joined at the end of this statement, so both waits are over before
    // Set and Post below.
    std::jthread([&](std::stop_token stop) {
        EXPECT_FALSE(event.WaitFor(std::chrono::hours(1), stop));
        EXPECT_FALSE(port.TakeWithin(std::chrono::hours(1), stop));
    }).request_stop();
    event.Set();
    port.Post(7, nullptr);
    // Addable cuts this time to 365 days; added to the clock as it is, it would overflow.
    EXPECT_TRUE(event.WaitFor(std::chrono::milliseconds::max(), {}));
    EXPECT_FALSE(event.Test());
    EXPECT_EQ(port.TakeWithin(std::chrono::milliseconds::max(), {})->key, 7);
}

TEST(SleepFor, EndsWithTheStop) {
    EXPECT_TRUE(SleepFor(1ms, {}));
    bool whole = true;
    {
        std::jthread sleeper([&](std::stop_token stop) { whole = SleepFor(std::chrono::hours(1), stop); });
    }
    EXPECT_FALSE(whole);
}

namespace {
struct Number : PortPacket {
    Number(int v, std::atomic<int>& l) : value(v), living(l) { ++living; }
    ~Number() override { --living; }
    int value;
    std::atomic<int>& living;
};
}  // namespace

TEST(CompletionPort, RestartedWorkerGoesOnInOrder) {
    constexpr int kCount = 1000;
    std::atomic<int> living = 0;
    std::vector<int> seen;
    {
        CompletionPort port;
        const auto work = [&](std::stop_token stop) {
            while (auto entry = port.Take(stop)) {
                EXPECT_EQ(entry->key, 1234);
                seen.push_back(static_cast<Number&>(*entry->packet).value);
                // Ends at 50, 150 and so on up to 950, where the loop below stops. The last fifty
                // entries are left for the stopped worker or the destructor of the port.
                if (seen.size() % 100 == 50) return;  // the worker ends and is started again
            }
        };
        std::jthread sender([&] {
            for (int i = 0; i < kCount; ++i) port.Post(1234, std::make_unique<Number>(i, living));
        });
        while (seen.size() < kCount - 50) {
            std::jthread worker(work);
            worker.join();
        }
        sender.join();
        std::jthread stopped(work);
        stopped.request_stop();
        stopped.join();
    }
    EXPECT_EQ(living, 0);
    for (size_t i = 0; i < seen.size(); ++i) ASSERT_EQ(seen[i], static_cast<int>(i));
}
