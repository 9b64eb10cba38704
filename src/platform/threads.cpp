/*
 * Implements waits on a flag under a mutex, ended by the flag, a time limit or a stop, and a
 * process-wide registry of named events. Set raises the flag and notifies; a wait that sees it on
 * an automatic event lowers it before releasing the lock, so one waiter passes. The registry holds
 * weak pointers, so only callers keep an event alive.
 */
#include "platform/threads.h"

#include <map>

namespace {

struct NamedEvents {
    std::mutex mutex;
    std::map<std::string, std::weak_ptr<WaitEvent>> events;
};

NamedEvents& AllNamedEvents() {
    static NamedEvents& all = *new NamedEvents;  // threads may still ask while the process ends
    return all;
}

}  // namespace

std::shared_ptr<WaitEvent> WaitEvent::Named(const std::string& name, bool manualReset) {
    NamedEvents& all = AllNamedEvents();
    std::lock_guard lock(all.mutex);
    std::erase_if(all.events, [](const auto& entry) { return entry.second.expired(); });
    auto& known = all.events[name];
    auto event = known.lock();
    // The lock above can fail even after the sweep, as a last holder may let go without this
    // mutex.
    if (!event) known = event = std::make_shared<WaitEvent>(manualReset);
    return event;
}

void WaitEvent::Set() {
    // Notified under the lock: the waiter may delete the event as soon as it sees it.
    std::lock_guard lock(m_mutex);
    m_set = true;
    if (m_manual)
        m_wake.notify_all();
    else
        m_wake.notify_one();
}

void WaitEvent::Reset() {
    std::lock_guard lock(m_mutex);
    m_set = false;
}

bool WaitEvent::WaitFor(std::chrono::milliseconds time) {
    std::unique_lock lock(m_mutex);
    if (!m_set && (time.count() <= 0 || !m_wake.wait_for(lock, Addable(time), [this] { return m_set; }))) return false;
    if (!m_manual) m_set = false;
    return true;
}

bool WaitEvent::Wait(std::stop_token stop) {
    std::unique_lock lock(m_mutex);
    // A flag already set wins over a stop: the answer is then true even if the stop came first.
    if (!m_wake.wait(lock, stop, [this] { return m_set; })) return false;
    if (!m_manual) m_set = false;
    return true;
}

bool WaitEvent::WaitFor(std::chrono::milliseconds time, std::stop_token stop) {
    std::unique_lock lock(m_mutex);
    if (!m_wake.wait_for(lock, stop, Addable(time), [this] { return m_set; })) return false;
    if (!m_manual) m_set = false;
    return true;
}

bool SleepFor(std::chrono::milliseconds time, std::stop_token stop) {
    std::mutex mutex;
    std::condition_variable_any wake;
    std::unique_lock lock(mutex);
    // Nobody notifies this local condition, and the constant false keeps stray wakeups from ending
    // the sleep early.
    wake.wait_for(lock, stop, Addable(time), [] { return false; });
    return !stop.stop_requested();
}
