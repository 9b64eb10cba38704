#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "platform/descriptor.h"
#include "platform/result.h"

struct MonitorName {
    std::string user, station;
};

/// The right to watch a hot folder, kept in a file in that folder so that stations on a share respect it. It is renewed
/// every few seconds; one that isn't renewed any more, or whose program on this machine has ended, is free.
class MonitorLock {
public:
    /// Who watches now; nobody when the file is missing or left behind.
    static std::optional<MonitorName> FindHolder(const std::string& file);
    /// With force it is taken from another one. onLost is called on a thread of the lock, once, when that happens to
    /// this one; it must not end the lock.
    static Result<std::unique_ptr<MonitorLock>> Acquire(const std::string& file, const MonitorName& name, bool force,
                                                        std::function<void(const MonitorName&)> onLost);
    ~MonitorLock();
    MonitorLock(const MonitorLock&) = delete;
    MonitorLock& operator=(const MonitorLock&) = delete;

private:
    MonitorLock() = default;
    void Keep(std::stop_token stop);

    std::string m_file, m_text;
    Descriptor m_held;
    std::function<void(const MonitorName&)> m_onLost;
    std::jthread m_keeper;
};
