#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"
#include "platform/threads.h"

/// A child process: arguments as a vector, never through a shell. It gets a process group of its own and no terminal.
struct ProcessRequest {
    std::vector<std::string> arguments;  // the first is the program: a path, or a name looked up in PATH
    std::string folder;                  // empty: the caller's
    std::string outputFile;              // standard output goes there; empty: to onOutput or nowhere
    std::function<void(std::string_view)> onOutput;  // standard output and error in pieces, on the calling thread
    std::vector<std::pair<std::string, std::string>> environment;  // beside the caller's own
    std::shared_ptr<WaitEvent> cancel;                             // seen within a second
    std::optional<std::chrono::milliseconds> timeLimit;
    bool endsWithCaller = false;  // with the thread that starts it, even when that is killed
    bool leavesNothing = false;   // what it started itself ends with it
    uint64_t memory = 0;          // that each of its processes may take; 0: as much as there is
};

/// For a program that works on a file from outside, which may ask for any amount: a quarter of the machine's, within
/// limits.
uint64_t MemoryForFiles();

/// Runs to the end and gives the exit code (128 + signal for a killed one). Fails when the program can't be started,
/// was cancelled or took too long; the whole group has then ended and is reaped.
Result<int> RunToEnd(const ProcessRequest& request);
/// Starts and forgets; the child is reaped in the background. Its output goes to the file or nowhere; cancel and time
/// limit have no meaning.
Status StartProcess(const ProcessRequest& request);

/// A program of ours that works for this one: it gets a socket that keeps the borders of messages as its standard input
/// and the shared memory as its standard output. It is ended with the object.
class Companion {
public:
    static Result<std::unique_ptr<Companion>> Start(const std::string& program, size_t sharedBytes);
    ~Companion();
    std::span<uint8_t> Shared() const;  // zeros at first, takes memory only where it is written
    bool Send(std::span<const uint8_t> message);
    enum class News { None, Message, Ended };
    /// Waits for a message of exactly this length; one of another length counts as the program's end.
    News Receive(std::span<uint8_t> message, std::chrono::milliseconds time);
    /// Bytes that it takes at present; 0: it has ended.
    uint64_t Memory() const;

private:
    struct State;
    explicit Companion(std::unique_ptr<State> state);
    std::unique_ptr<State> m_state;
};

/// Companions that wait for the next work of their kind: starting one may take longer than the work. Any thread may
/// call.
class WaitingCompanions {
public:
    /// Null: none waits that was told the same when it started.
    std::unique_ptr<Companion> Take(const std::string& start);
    /// Ends those that were told something else, and this one when it takes much memory.
    void Keep(const std::string& start, std::unique_ptr<Companion> companion);

private:
    std::mutex m_mutex;
    std::string m_start;
    std::vector<std::unique_ptr<Companion>> m_waiting;
};

/// As long as the object lives this thread takes its companions from there, and leaves them there.
class SharesCompanions {
public:
    explicit SharesCompanions(WaitingCompanions& companions);
    ~SharesCompanions();
    SharesCompanions(const SharesCompanions&) = delete;
    SharesCompanions& operator=(const SharesCompanions&) = delete;

    static WaitingCompanions* Current();

private:
    WaitingCompanions* const m_before;
};

/// True when the program started and, when waited for, ended with the expected code. A set event of the given name ends
/// it; the event is reset at the start. newConsole has no meaning here.
bool RunProcess(const std::vector<std::string>& arguments, uint32_t expectedExitCode, bool wait,
                bool newConsole = false, const std::string* cancelEventName = nullptr);
