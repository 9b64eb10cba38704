#pragma once

#include <algorithm>
#include <atomic>
#include <exception>
#include <functional>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/notice.h"

/// Runs the work on so many threads at once, this one among them, and waits for all. Where the system gives fewer,
/// fewer do it: the work has to share itself out. What one of them throws comes here.
inline void RunOnThreads(int threads, const std::function<void()>& work) {
    std::mutex mutex;
    std::exception_ptr thrown;
    Notices* const notices = NoticesTo::Current();
    const auto guarded = [&] {
        const NoticesTo same(notices);
        try {
            work();
        } catch (...) {
            std::lock_guard lock(mutex);
            thrown = std::current_exception();
        }
    };
    {
        std::vector<std::jthread> helpers;
        try {
            for (int i = 1; i < threads; ++i) helpers.emplace_back(guarded);
        } catch (const std::system_error&) {
        }
        guarded();
    }
    if (thrown) std::rethrow_exception(thrown);
}

/// Calls `part` for 0 to count - 1, in any order, on all processors.
inline void ForEachOnThreads(int count, const std::function<void(int)>& part) {
    std::atomic<int> next = 0;
    RunOnThreads(std::min(count, static_cast<int>(std::thread::hardware_concurrency())), [&] {
        for (int i; (i = next++) < count;) part(i);
    });
}
