#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

/// An event that threads wait for. Automatic events let one waiter pass and reset themselves.
class WaitEvent {
public:
    explicit WaitEvent(bool manualReset) : m_manual(manualReset) {}
    /// The one event of this name in this process, made when nobody holds it; it ends with its last holder.
    /// An existing one keeps its kind.
    static std::shared_ptr<WaitEvent> Named(const std::string& name, bool manualReset);
    void Set();
    void Reset();
    /// Tests without waiting; resets an automatic event that was set.
    bool Test() { return WaitFor(std::chrono::milliseconds(0)); }
    bool WaitFor(std::chrono::milliseconds time);
    /// False when the stop came first.
    bool Wait(std::stop_token stop);
    /// False when the time was up or the stop came first.
    bool WaitFor(std::chrono::milliseconds time, std::stop_token stop);

private:
    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    const bool m_manual;
    bool m_set = false;
};

/// A time limit that the clock can add: longer ones mean "for ever" anyway.
inline std::chrono::milliseconds Addable(std::chrono::milliseconds time) {
    return std::min<std::chrono::milliseconds>(time, std::chrono::hours(24 * 365));
}

/// Sleeps, but not beyond a stop; false when stopped.
bool SleepFor(std::chrono::milliseconds time, std::stop_token stop);

/// Many senders, one receiver, strictly in order. What is posted belongs to the receiver.
template <class Item>
class Mailbox {
public:
    void Post(Item item) {
        {
            std::lock_guard lock(m_mutex);
            m_items.push_back(std::move(item));
        }
        m_wake.notify_one();
    }
    /// Waits for the next item; nothing when the thread was asked to stop. What is left stays, for saving.
    std::optional<Item> Take(std::stop_token stop) {
        std::unique_lock lock(m_mutex);
        m_wake.wait(lock, stop, [this] { return !m_items.empty(); });
        if (stop.stop_requested() || m_items.empty()) return std::nullopt;
        return Pop();
    }
    /// Nothing also when the time was up.
    std::optional<Item> TakeWithin(std::chrono::milliseconds time, std::stop_token stop) {
        std::unique_lock lock(m_mutex);
        m_wake.wait_for(lock, stop, Addable(time), [this] { return !m_items.empty(); });
        if (stop.stop_requested() || m_items.empty()) return std::nullopt;
        return Pop();
    }
    std::optional<Item> TakeNow() {
        std::lock_guard lock(m_mutex);
        if (m_items.empty()) return std::nullopt;
        return Pop();
    }

private:
    std::optional<Item> Pop() {
        std::optional<Item> item(std::move(m_items.front()));
        m_items.pop_front();
        return item;
    }
    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::deque<Item> m_items;
};

/// What a completion port carries: the derived packet owns its job.
struct PortPacket {
    virtual ~PortPacket() = default;
};

/// The port of a background worker: packets with a key, first in, first out. It outlives its thread, so a restarted one
/// goes on with what waits.
class CompletionPort {
public:
    struct Entry {
        int key = 0;
        std::unique_ptr<PortPacket> packet;
    };
    void Post(int key, std::unique_ptr<PortPacket> packet) { m_entries.Post({key, std::move(packet)}); }
    std::optional<Entry> Take(std::stop_token stop) { return m_entries.Take(stop); }
    std::optional<Entry> TakeWithin(std::chrono::milliseconds time, std::stop_token stop) {
        return m_entries.TakeWithin(time, stop);
    }
    std::optional<Entry> TakeNow() { return m_entries.TakeNow(); }

private:
    Mailbox<Entry> m_entries;
};
