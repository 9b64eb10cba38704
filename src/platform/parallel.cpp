#include "platform/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/notice.h"

namespace {

std::atomic<int> busy = 0;  // threads of the process that are at such work

struct Busy {
    Busy() { ++busy; }
    ~Busy() { --busy; }
};

int Processors() { return static_cast<int>(std::thread::hardware_concurrency()); }

}  // namespace

void RunOnThreads(int threads, const std::function<void()>& work) {
    std::mutex mutex;
    std::exception_ptr thrown;
    Notices* const notices = NoticesTo::Current();
    const auto guarded = [&] {
        const Busy one;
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
            for (int more = std::min(threads, Processors() - busy) - 1; more > 0; --more) helpers.emplace_back(guarded);
        } catch (const std::system_error&) {}
        guarded();
    }
    if (thrown) std::rethrow_exception(thrown);
}

void ForEachOnThreads(int count, const std::function<void(int)>& part) {
    std::atomic<int> next = 0;
    RunOnThreads(std::min(count, Processors()), [&] {
        for (int i; (i = next++) < count;) part(i);
    });
}
