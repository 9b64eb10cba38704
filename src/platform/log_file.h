#pragma once

#include <cstdarg>
#include <memory>
#include <string>

/// How a log writes its lines, and when a long one starts anew.
struct LogStyle {
    const char* thread = "T%4i> ";
    const char* time = "%m%d%y%H%M%S";  // of FormatTime
    bool restartsWhileOpen = false;     // else only when it is opened
};

/// The application log: whole lines from any thread, appended to one text file. A second process finds the file held
/// and stays silent. Nothing here ever fails towards its caller.
class CLogFile {
public:
    explicit CLogFile(const LogStyle& style = {});
    virtual ~CLogFile();
    CLogFile(const CLogFile&) = delete;
    CLogFile& operator=(const CLogFile&) = delete;

    void Open(const std::string& path);
    /// Lines are written only while enabled; closing keeps the state.
    void SetState(bool enabled);
    void SetDateFormat(const std::string& format);
    /// The date format of the whole system: "%m/%d/%y" when none is set.
    std::string GetDateFormat() const;
    [[gnu::format(printf, 2, 3)]] void Trace(const char* format, ...);
    void TraceList(const char* format, va_list arguments);
    void WriteString(const std::string& text);
    void Close();

private:
    struct State;
    std::unique_ptr<State> m_state;
};

/// The log of this process; null before start-up and after shut-down. The object stays its maker's.
CLogFile* ApplicationLog();
/// Waits for lines of TraceLog that are being written: a log that was taken back (null) can be deleted.
void SetApplicationLog(CLogFile* log);
/// Writes to the application's log, if there is one.
[[gnu::format(printf, 1, 2)]] void TraceLog(const char* format, ...);
