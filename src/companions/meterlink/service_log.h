#pragma once

#include <mutex>
#include <string>

/// The log of the service, written by all its threads and by the programs that it starts. Above 4 MiB it becomes
/// "<name>.backup" and a new one begins. A log that can't be written never stops anything.
class ServiceLog {
public:
    explicit ServiceLog(std::string path) : m_path(std::move(path)) {}
    void Open();
    void Close();
    /// At most 511 bytes, after the thread and the time. Every line begins with its line break.
    [[gnu::format(printf, 2, 3)]] void LogLine(const char* format, ...);
    /// As it comes.
    void LogText(const std::string& text);

private:
    std::timed_mutex m_mutex;
    const std::string m_path;
};
