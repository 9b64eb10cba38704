#pragma once

#include <deque>
#include <memory>

#include "windows/controls/busy_work.h"

/// `slow` runs for the items on other threads, up to so many at a time; `then` follows for each on this thread, in
/// their order. It may add items at the end of a deque. False when the work was stopped; no `slow` runs any more then.
template <class Items, class Slow, class Then>
bool WorkAhead(BusyWork& busy, Items& items, size_t atOnce, const Slow& slow, const Then& then,
               Progress* progress = nullptr) {
    std::deque<std::shared_ptr<WaitEvent>> running;
    size_t started = 0;
    for (size_t at = 0; at < items.size(); ++at) {
        for (; started < items.size() && running.size() < atOnce && !busy.IsStopped(); ++started)
            running.push_back(BusyWork::Start([&slow, &item = items[started]] { slow(item); }));
        if (running.empty()) return false;
        busy.Await(*running.front());
        running.pop_front();
        if (!busy.IsStopped()) then(items[at]);
        busy.GoOn(progress, static_cast<int>(at) + 1);
    }
    return !busy.IsStopped();
}
