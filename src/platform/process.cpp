/*
 * Programs are started with posix_spawnp in sessions of their own and are then run to the end,
 * left to themselves, or kept as companions that talk over a socket and shared memory. These ways
 * meet in Spawn, which connects the three standard streams and returns a Child that owns the
 * process number. A Child kills its group and reaps when destroyed, unless Reap or Release has
 * cleared that number before. RunToEnd waits on the output pipe and the child's end together, then
 * passes on the rest, may end the group, and reaps, in this order. Idle companions lie in a pool
 * behind a mutex, and a thread-local pointer tells which pool the current thread uses.
 */
#include "platform/process.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QStandardPaths>
#include <algorithm>
#include <cerrno>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <system_error>
#include <thread>

#include "platform/descriptor.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr milliseconds kCancelSlice{100};  // how often the cancel event is looked at
constexpr milliseconds kExitSlice{10};     // and the child's end, where the kernel can't tell it by a descriptor

// Null until a SharesCompanions lives on this thread; that object sets it and puts the former
// value back.
thread_local WaitingCompanions* t_companions = nullptr;

std::string SystemText(int code) { return std::generic_category().message(code); }

/// A started child. One that was not waited for is ended with its whole group and reaped.
class Child {
public:
    // The descriptor becomes readable when the process ends, so poll can wait for it beside the
    // output. When the call fails it is negative, and RunToEnd looks at the child every kExitSlice
    // instead.
    explicit Child(pid_t id) : m_id(id), m_end(static_cast<int>(syscall(SYS_pidfd_open, id, 0))) {}
    ~Child() {
        // The number is 0 after a move, Reap or Release. Kill must not run then: kill with -0
        // would signal the caller's own group.
        if (m_id > 0) Kill();
    }
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;
    // The source is left with 0, so its destructor doesn't end the child that now belongs here.
    Child(Child&& other) noexcept : m_id(std::exchange(other.m_id, 0)), m_end(std::move(other.m_end)) {}

    int EndDescriptor() const { return m_end.Get(); }
    pid_t Id() const { return m_id; }
    /// The child stays unreaped here, so that its number still names its group.
    bool HasEnded() const {
        // With WNOHANG the call also succeeds when nothing has ended, and si_pid then stays 0;
        // that is why the structure is zeroed first. A failed call counts as ended, so that a loop
        // over this can't go on forever; Reap then reports the failure.
        siginfo_t facts{};
        return waitid(P_PID, static_cast<id_t>(m_id), &facts, WEXITED | WNOHANG | WNOWAIT) != 0 || facts.si_pid != 0;
    }
    /// Waits for the end; -1 when the exit code can't be told.
    int Reap() {
        // A child ended by SIGKILL, signal 9, gives 128 + 9 = 137. The number is cleared in either
        // case, because after reaping the system may give it to another process.
        int state = 0;
        pid_t reaped = 0;
        do reaped = waitpid(m_id, &state, 0);
        while (reaped < 0 && errno == EINTR);
        m_id = 0;
        if (reaped < 0) return -1;
        return WIFSIGNALED(state) ? 128 + WTERMSIG(state) : WEXITSTATUS(state);
    }
    // The signal has to come before Reap: as long as the child is unreaped its number can't be
    // reused, so the group is still the right one. Reap clears m_id, hence the copy for the loop.
    // Signal 0 only asks whether the group has members; the loop sleeps at most 100 times 2 ms,
    // 0.2 s in all.
    void Kill() {
        const pid_t group = m_id;
        EndGroup();
        Reap();
        // The grandchildren are reaped by the system; their end takes a moment.
        for (int i = 0; i < 100 && kill(-group, 0) == 0; ++i) std::this_thread::sleep_for(milliseconds(2));
    }
    // A negative number addresses the process group. It equals the child's number because Spawn
    // makes the child the leader of a new session.
    void EndGroup() const { kill(-m_id, SIGKILL); }
    // Ownership goes to the caller, who must reap; the destructor does nothing afterwards.
    pid_t Release() { return std::exchange(m_id, 0); }

private:
    pid_t m_id;
    Descriptor m_end;
};

// An own entry replaces the inherited one of the same name, so the child doesn't find two. With
// LANG=C given, an inherited LANG=de is dropped, while LANGUAGE stays because whole names are
// compared.
std::vector<std::string> EnvironmentWith(const std::vector<std::pair<std::string, std::string>>& own) {
    std::vector<std::string> all;
    for (char** entry = environ; entry && *entry; ++entry) {
        const std::string_view text = *entry;
        const auto name = text.substr(0, text.find('='));
        if (std::ranges::none_of(own, [&](const auto& pair) { return pair.first == name; })) all.emplace_back(text);
    }
    for (const auto& [name, value] : own) all.push_back(name + '=' + value);
    return all;
}

// The null-terminated array that exec wants. It points into the strings, so these have to outlive
// it and must not be changed or moved meanwhile.
std::vector<char*> Pointers(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// Frees the spawn structures on the early returns of Spawn too.
struct SpawnSettings {
    SpawnSettings() {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
    }
    ~SpawnSettings() {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }
    SpawnSettings(const SpawnSettings&) = delete;
    SpawnSettings& operator=(const SpawnSettings&) = delete;
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

/// Starts the program with nothing inherited but its three standard streams; `input` and `output` go before the
/// request's.
Result<Child> Spawn(const ProcessRequest& request, int pipe, int input = -1, int output = -1) {
    if (request.arguments.empty() || request.arguments[0].empty()) return Error{"No program is given."};
    const std::string& name = request.arguments[0];
    std::string program = name;
    std::error_code code;
    if (!request.folder.empty()) {
        // With an error code given, a folder that can't be examined yields false here instead of
        // an exception.
        if (!std::filesystem::is_directory(request.folder, code))
            return Error{name + " can't be started: the folder " + request.folder + " is missing."};
        // A relative program counts from the caller's folder, not from the child's.
        if (name.find('/') != std::string::npos) program = std::filesystem::absolute(name, code).string();
    }
    // Stands in for the streams that nobody gave. The child's copies made by dup2 lose the
    // close-on-exec flag; the originals keep it.
    const Descriptor nothing(open("/dev/null", O_RDWR | O_CLOEXEC));
    if (nothing.Get() < 0) return Error{name + " can't be started: " + SystemText(errno)};
    Descriptor file;
    if (!request.outputFile.empty()) {
        // The file is emptied here, before the program starts, and stays empty when the start
        // fails later.
        file = Descriptor(open(request.outputFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
        if (file.Get() < 0) return Error{request.outputFile + " can't be written: " + SystemText(errno)};
    }
    // Standard error goes here, to the pipe if there is one, even when standard output goes to a
    // file.
    const int talk = pipe >= 0 ? pipe : nothing.Get();

    SpawnSettings settings;
    posix_spawn_file_actions_adddup2(&settings.actions, input >= 0 ? input : nothing.Get(), STDIN_FILENO);
    // The first that exists is taken: the given descriptor, the output file, then the pipe or
    // /dev/null.
    posix_spawn_file_actions_adddup2(&settings.actions, output >= 0 ? output : file.Get() >= 0 ? file.Get() : talk,
                                     STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&settings.actions, talk, STDERR_FILENO);
    // The actions run in the order they were added. Closing from 3 upwards has to follow the
    // copies, since it closes their sources along with whatever was opened without close-on-exec.
    posix_spawn_file_actions_addclosefrom_np(&settings.actions, STDERR_FILENO + 1);
    if (!request.folder.empty()) posix_spawn_file_actions_addchdir_np(&settings.actions, request.folder.c_str());
    sigset_t noSignals;
    sigemptyset(&noSignals);
    // Signals blocked in the calling thread would otherwise stay blocked in the child. The
    // attributes keep a copy of the set, so the variable can be filled again for the defaults
    // below.
    posix_spawnattr_setsigmask(&settings.attributes, &noSignals);
    // An ignored signal stays ignored across exec, so these are put back to their default action.
    for (const int number : {SIGPIPE, SIGINT, SIGQUIT, SIGTERM, SIGHUP, SIGCHLD}) sigaddset(&noSignals, number);
    posix_spawnattr_setsigdefault(&settings.attributes, &noSignals);
    // The mask and the defaults have no effect without their flags. SETSID is what lets EndGroup
    // reach the child's descendants by the child's number.
    posix_spawnattr_setflags(&settings.attributes,
                             POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    auto arguments = request.arguments;
    if (request.endsWithCaller || request.memory > 0) {
        // The helper programs below would start well even if the wanted program didn't exist, and
        // posix_spawnp would report success. So it is looked for beforehand.
        if (QStandardPaths::findExecutable(QString::fromStdString(program)).isEmpty())
            return Error{name + " can't be started: " + SystemText(ENOENT)};
        arguments[0] = program;
        // Nothing else sets these from outside the child before it begins.
        if (request.memory > 0)
            arguments.insert(arguments.begin(), {"prlimit", "--as=" + std::to_string(request.memory), "--"});
        // Being inserted last, setpriv comes first: with both settings the line reads setpriv
        // --pdeathsig KILL -- prlimit --as=N -- program. Each helper replaces itself with the
        // next, so the process number stays that of the child.
        if (request.endsWithCaller) arguments.insert(arguments.begin(), {"setpriv", "--pdeathsig", "KILL", "--"});
        program = arguments[0];
    }
    auto environment = EnvironmentWith(request.environment);
    pid_t id = 0;
    // The error number is the return value, not errno. The two pointer arrays are temporaries that
    // last until this call is over.
    const int failure = posix_spawnp(&id, program.c_str(), &settings.actions, &settings.attributes,
                                     Pointers(arguments).data(), Pointers(environment).data());
    if (failure != 0) return Error{name + " can't be started: " + SystemText(failure)};
    return Child(id);
}

/// Hands over one piece of output and gives its length; 0 at the end.
size_t PassOutput(int pipe, const ProcessRequest& request, size_t most = SIZE_MAX) {
    char piece[16384];
    ssize_t length = 0;
    do length = read(pipe, piece, std::min(most, sizeof piece));
    while (length < 0 && errno == EINTR);
    if (length <= 0) return 0;
    request.onOutput(std::string_view(piece, static_cast<size_t>(length)));
    return static_cast<size_t>(length);
}

/// What the ended child left in the pipe. Its end is not waited for: a grandchild may hold it open.
void PassRest(int pipe, const ProcessRequest& request) {
    // No more is read than the pipe holds now, so read can't block. With 20000 bytes left, 16384
    // go over first and then 3616.
    int left = 0;
    if (ioctl(pipe, FIONREAD, &left) != 0) return;
    for (auto rest = static_cast<size_t>(std::max(left, 0)); rest > 0;) {
        const size_t passed = PassOutput(pipe, request, rest);
        if (passed == 0) return;
        rest -= passed;
    }
}

}  // namespace

uint64_t MemoryForFiles() {
    constexpr uint64_t kMost = uint64_t{4} << 30;
    const uint64_t installed =
        static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    // The limits are 1 GiB and 4 GiB: a machine with 8 GiB gives 2, one with 2 GiB gives 1, one
    // with 64 GiB gives 4.
    return std::clamp(installed / 4, kMost / 4, kMost);
}

Result<int> RunToEnd(const ProcessRequest& request) {
    const auto start = Clock::now();
    const auto cancelled = [&] { return request.cancel && request.cancel->Test(); };
    const std::string name = request.arguments.empty() ? std::string() : request.arguments[0];
    // A request cancelled beforehand starts nothing.
    if (cancelled()) return Error{name + " was cancelled."};

    Descriptor output;
    Descriptor childsEnd;
    if (request.onOutput) {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0) return Error{name + " can't be started: " + SystemText(errno)};
        output = Descriptor(ends[0]);
        childsEnd = Descriptor(ends[1]);
    }
    auto started = Spawn(request, childsEnd.Get());
    if (!started) return started.Failure();
    // Were this writing end kept open here, the end of the output would never be seen.
    childsEnd.Close();
    Child child = std::move(started.Value());

    while (!child.HasEnded()) {
        if (cancelled()) {
            child.Kill();
            return Error{name + " was cancelled."};
        }
        // The maximum stands for no limit. It remains only if the child's end has a descriptor and
        // there is neither a cancel event nor a time limit; poll then waits until something
        // happens.
        milliseconds slice = milliseconds::max();
        if (child.EndDescriptor() < 0) slice = kExitSlice;
        if (request.cancel) slice = std::min(slice, kCancelSlice);
        if (request.timeLimit) {
            // The elapsed time is rounded down, so what is left is rounded up: with a limit of 50
            // ms and 49.6 ms gone, 1 ms remains, and poll isn't called over and over with a wait
            // of 0.
            const auto left = *request.timeLimit - std::chrono::duration_cast<milliseconds>(Clock::now() - start);
            if (left.count() <= 0) {
                child.Kill();
                return Error{name + " took too long and was ended."};
            }
            slice = std::min(slice, left);
        }
        // poll passes over negative descriptors, so a closed output or a missing end descriptor
        // needs no case of its own.
        pollfd waits[] = {{output.Get(), POLLIN, 0}, {child.EndDescriptor(), POLLIN, 0}};
        const int wait = slice == milliseconds::max() ? -1 : static_cast<int>(std::min<int64_t>(slice.count(), 60000));
        // At the end of the output the pipe would be reported ready at once each time. Closing it
        // lets the loop sleep while the child goes on without output.
        if (poll(waits, 2, wait) > 0 && waits[0].revents != 0 && PassOutput(output.Get(), request) == 0)
            output.Close();
    }
    if (output.Get() >= 0) PassRest(output.Get(), request);
    // Has to come before Reap, while the unreaped child still holds the group's number.
    if (request.leavesNothing) child.EndGroup();
    const int code = child.Reap();
    if (code < 0) return Error{name + ": how it ended can't be told."};
    return code;
}

Status StartProcess(const ProcessRequest& request) {
    auto started = Spawn(request, -1);
    if (!started) return started.Failure();
    // Without Release the Child would kill the program on leaving this function.
    const pid_t id = started.Value().Release();
    try {
        std::thread([id] {
            while (waitpid(id, nullptr, 0) < 0 && errno == EINTR) {
            }
        }).detach();
    } catch (const std::system_error&) {  // no thread to be had: the child runs all the same
    }
    return {};
}

// On destruction the memory is unmapped first, then the members go in reverse order: the socket is
// closed, and last the child is killed and reaped.
struct Companion::State {
    Child child;
    Descriptor socket;
    std::span<uint8_t> shared;
    ~State() { munmap(shared.data(), shared.size()); }
};

Companion::Companion(std::unique_ptr<State> state) : m_state(std::move(state)) {}
Companion::~Companion() = default;

Result<std::unique_ptr<Companion>> Companion::Start(const std::string& program, size_t sharedBytes) {
    // Reads errno, so it has to be called directly after the call that failed.
    const auto failure = [&] { return Error{program + " can't be started: " + SystemText(errno)}; };
    const Descriptor memory(memfd_create("companion", MFD_CLOEXEC));
    if (memory.Get() < 0 || ftruncate(memory.Get(), static_cast<off_t>(sharedBytes)) != 0) return failure();
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return failure();
    Descriptor own(ends[0]);
    const Descriptor childsEnd(ends[1]);
    // Shared mapping lets both sides see each other's writes. It stays valid after the descriptor
    // is closed at the end of this function.
    void* const shared = mmap(nullptr, sharedBytes, PROT_READ | PROT_WRITE, MAP_SHARED, memory.Get(), 0);
    if (shared == MAP_FAILED) return failure();
    ProcessRequest request;
    request.arguments = {program};
    // The copy of the child's end held here is closed on return. From then on the child holds the
    // other end, and its exit shows on the socket.
    auto started = Spawn(request, -1, childsEnd.Get(), memory.Get());
    if (!started) {
        munmap(shared, sharedBytes);
        return started.Failure();
    }
    return std::unique_ptr<Companion>(new Companion(std::unique_ptr<State>(
        new State{std::move(started.Value()), std::move(own), {static_cast<uint8_t*>(shared), sharedBytes}})));
}

std::span<uint8_t> Companion::Shared() const { return m_state->shared; }

// With MSG_NOSIGNAL a companion that has ended gives false here instead of a SIGPIPE for the
// caller.
bool Companion::Send(std::span<const uint8_t> message) {
    return send(m_state->socket.Get(), message.data(), message.size(), MSG_NOSIGNAL) ==
           static_cast<ssize_t>(message.size());
}

Companion::News Companion::Receive(std::span<uint8_t> message, milliseconds time) {
    pollfd wait{m_state->socket.Get(), POLLIN, 0};
    const int ready = poll(&wait, 1, static_cast<int>(time.count()));
    // An interrupting signal counts as no news, so None may come before the time is over.
    if (ready == 0 || (ready < 0 && errno == EINTR)) return News::None;
    // After the other side has closed, recv gives 0, and on an error -1; neither fits the expected
    // length, so both mean Ended.
    const ssize_t length = recv(m_state->socket.Get(), message.data(), message.size(), MSG_DONTWAIT);
    return length == static_cast<ssize_t>(message.size()) ? News::Message : News::Ended;
}

uint64_t Companion::Memory() const {
    uint64_t all = 0, resident = 0;  // pages
    // The numbers stay 0 when the file can't be read, and an ended child that isn't reaped yet
    // shows 0 too. 2560 resident pages of 4096 bytes make 10 MiB.
    std::ifstream("/proc/" + std::to_string(m_state->child.Id()) + "/statm") >> all >> resident;
    return resident * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
}

// The pool holds one kind at a time, the one m_start names. The companion kept last is handed out
// first, and it then belongs to the caller.
std::unique_ptr<Companion> WaitingCompanions::Take(const std::string& start) {
    std::lock_guard lock(m_mutex);
    if (m_waiting.empty() || start != m_start) return nullptr;
    auto companion = std::move(m_waiting.back());
    m_waiting.pop_back();
    return companion;
}

void WaitingCompanions::Keep(const std::string& start, std::unique_ptr<Companion> companion) {
    constexpr uint64_t kMostMemory = 128 << 20;  // it doesn't give back what large work took
    // Measured before the lock is taken. A companion that has ended or holds more than 128 MiB is
    // destroyed on return, without making other threads wait.
    const uint64_t memory = companion->Memory();
    if (memory == 0 || memory > kMostMemory) return;
    std::vector<std::unique_ptr<Companion>> others;  // end when the lock is free again
    std::lock_guard lock(m_mutex);
    // Locals are destroyed in reverse order, so the lock is released before the others end, which
    // may take a while. The swap keeps the rule that whatever waits was started with m_start.
    if (start != m_start) std::swap(others, m_waiting);
    m_start = start;
    m_waiting.push_back(std::move(companion));
}

// Objects may be nested on a thread: each remembers the pool before it, so they have to be
// destroyed in reverse order, on the thread that made them.
SharesCompanions::SharesCompanions(WaitingCompanions& companions)
    : m_before(std::exchange(t_companions, &companions)) {}
SharesCompanions::~SharesCompanions() { t_companions = m_before; }
WaitingCompanions* SharesCompanions::Current() { return t_companions; }

bool RunProcess(const std::vector<std::string>& arguments, uint32_t expectedExitCode, bool wait, bool /*newConsole*/,
                const std::string* cancelEventName) {
    ProcessRequest request;
    request.arguments = arguments;
    // Without waiting, the expected code and the cancel event play no part.
    if (!wait) return bool(StartProcess(request));
    if (cancelEventName) {
        request.cancel = WaitEvent::Named(*cancelEventName, true);
        // Has to come before RunToEnd, which looks at the event first of all and would take an old
        // signal for a cancellation.
        request.cancel->Reset();
    }
    const auto code = RunToEnd(request);
    return code && static_cast<uint32_t>(code.Value()) == expectedExitCode;
}
