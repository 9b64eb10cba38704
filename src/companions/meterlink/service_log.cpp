/*
 * Appends text to a log file and moves the file aside once it has grown too large. LogLine puts
 * thread and time before a message and passes it to LogText, which does the locking, the writing
 * and the check of the size.
 */
#include "companions/meterlink/service_log.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "platform/files.h"
#include "platform/text.h"

namespace {
constexpr uintmax_t kMaxBytes = 4194304;
constexpr char kStarted[] = "------Log Started------";
}  // namespace

void ServiceLog::Open() {
    const Status opened = AppendToFile(m_path, kStarted);
    if (!opened) std::fprintf(stderr, "%s\n", opened.Failure().text.c_str());
}

void ServiceLog::Close() { LogText("\r\n------Log Closed------"); }

void ServiceLog::LogLine(const char* format, ...) {
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    // Longer messages are cut to 511 bytes; the closing zero is written in any case, and strlen
    // below needs it.
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // What clients send can't begin a line of its own.
    std::replace_if(text, text + strlen(text), [](char c) { return c > 0 && c < ' '; }, ' ');
    const std::tm now = LocalTimeNow();
    LogText(Format("\r\n%d %d-%d %d:%d:%d> %s", gettid(), now.tm_mon + 1, now.tm_mday, now.tm_hour, now.tm_min,
                   now.tm_sec, text));
}

void ServiceLog::LogText(const std::string& text) {
    // After a second without the lock the text is dropped, so a slow disk can't hold up a thread
    // here for long.
    const std::unique_lock lock(m_mutex, std::chrono::seconds(1));
    if (!lock || !AppendToFile(m_path, text, kStarted)) return;
    std::error_code error;
    // On failure file_size returns the largest number there is, so the size alone would look like
    // a full log. A new backup replaces the one before.
    if (std::filesystem::file_size(m_path, error) > kMaxBytes && !error)
        std::filesystem::rename(m_path, m_path + ".backup", error);
}
