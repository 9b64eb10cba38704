/*
 * Appends lines from any thread to one text file that the process holds through flock. A line
 * passes from TraceLog or Trace to TraceList, which formats it, then to WriteString, which adds
 * thread and time, and on to OpenLog::Append. State has two locks: a timed one that orders the
 * lines and may be given up, and a short one around the file pointer, so that a writer without the
 * first still holds an open file. A failed write clears enabled, and lines stop until SetState
 * sets it again.
 */
#include "platform/log_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <shared_mutex>
#include <string_view>

#include "platform/files.h"
#include "platform/text.h"

namespace {

using namespace std::chrono_literals;

constexpr off_t kMaxBytes = 4194304;  // a longer log starts anew; the last one stays beside it as ".old"
constexpr char kLineBreak[] = "\r\n";

/// Every line break of the file is CR LF, those inside a text too.
void AppendWithLineBreaks(std::string& line, std::string_view text) {
    // A line feed that already follows a CR gets no second one: both "a\nb" and "a\r\nb" come out
    // as "a\r\nb". A text without a final break gets none here.
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        line.append(text, at, end - at);
        if (end == text.size()) return;
        line += line.ends_with('\r') ? "\n" : kLineBreak;
        at = end + 1;
    }
}

std::string FormatList(const char* format, va_list arguments) {
    va_list again;
    // The first vsnprintf uses up the arguments, so a second pass needs this copy.
    va_copy(again, arguments);
    char brief[512];
    const int length = vsnprintf(brief, sizeof brief, format, arguments);
    std::string text;
    // The length leaves out the closing zero: 511 characters fit in brief, 512 take the second
    // pass. A format error gives an empty text.
    if (length >= 0 && static_cast<size_t>(length) < sizeof brief) {
        text.assign(brief, static_cast<size_t>(length));
    } else if (length > 0) {
        text.resize(static_cast<size_t>(length));
        vsnprintf(text.data(), text.size() + 1, format, again);
    }
    va_end(again);
    return text;
}

/// The held file. A writer that gave up waiting for the mutex keeps it open while it writes.
class OpenLog {
public:
    /// Null when the file can't be opened or another one writes it.
    static std::shared_ptr<OpenLog> Open(const std::string& path) {
        const int handle = open(path.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC | O_NOCTTY, 0644);
        if (handle < 0) return nullptr;
        auto file = std::make_shared<OpenLog>(handle);
        ShareWithGroup(handle, path);
        if (flock(handle, LOCK_EX | LOCK_NB) != 0) return nullptr;
        // Renamed only under the lock, so a log that another process holds is not moved. The call
        // then starts over with a new file under the name; when the rename fails, the file is
        // emptied instead.
        if (file->IsLong() && rename(path.c_str(), (path + ".old").c_str()) == 0) return Open(path);
        return file->Shorten() ? file : nullptr;
    }
    explicit OpenLog(int handle) : m_handle(handle) {}
    ~OpenLog() { close(m_handle); }
    OpenLog(const OpenLog&) = delete;
    OpenLog& operator=(const OpenLog&) = delete;

    bool IsLong() const {
        struct stat facts {};
        return fstat(m_handle, &facts) == 0 && facts.st_size > kMaxBytes;
    }
    /// Empties a log that is too long.
    bool Shorten() { return !IsLong() || ftruncate(m_handle, 0) == 0; }

    /// One write per text, so that lines stay whole without any lock; on a full disk no half line stays.
    bool Append(std::string_view text) {
        off_t done = 0;
        while (!text.empty()) {
            const ssize_t written = write(m_handle, text.data(), text.size());
            if (written < 0 && errno == EINTR) continue;
            if (written <= 0) {
                struct stat facts {};
                // Takes back the part of this text that got in: with 60 of 100 bytes written and
                // the log now at 5060, it is cut to 5000.
                if (done > 0 && fstat(m_handle, &facts) == 0 && ftruncate(m_handle, facts.st_size - done) != 0)
                    done = 0;
                return false;
            }
            text.remove_prefix(static_cast<size_t>(written));
            done += written;
        }
        return true;
    }

private:
    const int m_handle;
};

}  // namespace

struct CLogFile::State {
    LogStyle style;
    // Recursive, since Open calls Close, which traces a last line, and each step takes the lock
    // again.
    mutable std::recursive_timed_mutex mutex;  // opening, state changes and lines
    mutable std::mutex pointers;               // the members below; never held while writing
    std::shared_ptr<OpenLog> file;
    std::string dateFormat;
    std::atomic<bool> enabled = false;
    // Stays true after Close; from then on the null file stops the lines.
    std::atomic<bool> opened = false;

    std::shared_ptr<OpenLog> File() const {
        std::lock_guard lock(pointers);
        return file;
    }
    void SetFile(std::shared_ptr<OpenLog> next) {
        std::lock_guard lock(pointers);
        // The old file moves into next, which outlives the guard, so that closing it doesn't block
        // the readers of the pointer.
        file.swap(next);
    }
    bool Writes() const { return opened && enabled; }
    /// The lock may be missing afterwards: a blocked disk must not stop the program for ever.
    std::unique_lock<std::recursive_timed_mutex> Wait(std::chrono::milliseconds time) const {
        std::unique_lock lock(mutex, std::try_to_lock);
        if (!lock) static_cast<void>(lock.try_lock_for(time));
        return lock;
    }
};

CLogFile::CLogFile(const LogStyle& style) : m_state(std::make_unique<State>()) { m_state->style = style; }

CLogFile::~CLogFile() { Close(); }

void CLogFile::Open(const std::string& path) {
    try {
        const auto lock = m_state->Wait(60000ms);
        // Comes first: a lock held through the old descriptor would make flock refuse the same
        // path even to this process.
        Close();
        auto file = OpenLog::Open(path);
        if (!file) {
            m_state->enabled = false;
            return;
        }
        m_state->SetFile(file);
        m_state->opened = true;
        // Goes straight to the file, so that it is written even while the log isn't enabled.
        if (!file->Append(FormatTime(LocalTimeNow(), "%A, %B %d, %Y %H:%M:%S") + " Application Started" +
                          std::string(49, '.') + kLineBreak))
            m_state->enabled = false;
    } catch (...) {
        m_state->enabled = false;
    }
}

void CLogFile::SetState(bool enabled) {
    const auto lock = m_state->Wait(60000ms);
    m_state->enabled = enabled;
}

void CLogFile::SetDateFormat(const std::string& format) {
    std::lock_guard lock(m_state->pointers);
    m_state->dateFormat = format;
}

std::string CLogFile::GetDateFormat() const {
    std::lock_guard lock(m_state->pointers);
    return m_state->dateFormat.empty() ? "%m/%d/%y" : m_state->dateFormat;
}

void CLogFile::Trace(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    TraceList(format, arguments);
    va_end(arguments);
}

void CLogFile::TraceList(const char* format, va_list arguments) {
    if (!m_state->Writes()) return;
    try {
        const std::string text = FormatList(format, arguments);
        // Held through WriteString, which then gets the lock at once. After ten seconds a note
        // takes the text's place, and WriteString tries for one second more.
        const auto lock = m_state->Wait(10000ms);
        WriteString(lock ? text : std::string("CLogFile::Trace -- Mutex Timed out .......\n"));
    } catch (...) {  // the log never fails towards its caller
    }
}

void CLogFile::WriteString(const std::string& text) {
    if (!m_state->Writes()) return;
    try {
        const auto lock = m_state->Wait(1000ms);
        const auto file = m_state->File();
        if (!file) return;
        const LogStyle& style = m_state->style;
        if (lock && style.restartsWhileOpen && !file->Shorten()) m_state->enabled = false;
        std::string line;
        line.reserve(text.size() + 64);
        if (lock)
            line = Format(style.thread, gettid()) + FormatTime(LocalTimeNow(), style.time) + ' ';
        else
            line = std::string("CLogFile::WriteString -- Mutex Timed out .......") + kLineBreak;
        AppendWithLineBreaks(line, text);
        // Added to every text, so one that ends with a line break leaves an empty line after it.
        line += kLineBreak;
        if (!file->Append(line)) m_state->enabled = false;
    } catch (...) {
        m_state->enabled = false;
    }
}

void CLogFile::Close() {
    const auto lock = m_state->Wait(60000ms);
    if (!m_state->File()) return;
    // Must come while the file is still set, or WriteString would drop the line.
    Trace("CLogFile::Close - INFORMATION- Closing the LOG file ..");
    m_state->SetFile(nullptr);
}

namespace {
std::shared_mutex g_logMutex;  // held shared while a line is written: the log can't be deleted meanwhile
CLogFile* g_log = nullptr;
}  // namespace

CLogFile* ApplicationLog() {
    std::shared_lock lock(g_logMutex);
    return g_log;
}

void SetApplicationLog(CLogFile* log) {
    std::unique_lock lock(g_logMutex);
    g_log = log;
}

void TraceLog(const char* format, ...) {
    // Shared, so that writing threads don't shut each other out here; CLogFile puts their lines in
    // order.
    std::shared_lock lock(g_logMutex);
    if (!g_log) return;
    va_list arguments;
    va_start(arguments, format);
    g_log->TraceList(format, arguments);
    va_end(arguments);
}
