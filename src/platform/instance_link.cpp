/*
 * Lets one process own a name through a file lock and a Unix socket, and lets others send it a
 * question and wait for the answer. Own takes the lock, binds the socket and hooks it to Qt's
 * event loop; Accept then gathers connections, and Read collects a question, calls the handler and
 * writes the reply. HandOver is the sender's side of the same exchange. The notifiers reach the
 * shared State through weak pointers and hold it during a call, so that the handler may delete the
 * link while Read still runs.
 */
#include "platform/instance_link.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <map>
#include <optional>
#include <thread>
#include <utility>

#include <QSocketNotifier>

#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/paths.h"

// One question per connection: number and length (32 bits each, in the machine's order), the bytes; the answer has 64
// bits.

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr size_t kHeadSize = 8;

/// The socket's file; it differs by display, as each display has its own first instance.
std::string SocketName(const std::string& name) {
    const char* x11 = std::getenv("DISPLAY");
    const char* wayland = std::getenv("WAYLAND_DISPLAY");
    // An empty DISPLAY counts as unset. The dot is sought only after the last colon, so
    // "host.lan:10.0" becomes "host.lan:10", while a name without a colon stays whole.
    std::string display = x11 && *x11 ? x11 : wayland ? wayland : "";
    // ":0.0" is a screen of the display ":0".
    if (const size_t colon = display.rfind(':'); colon != std::string::npos)
        display.resize(std::min(display.find('.', colon), display.size()));
    return SafeComponent(name + "-" + display + ".link");
}

/// Binds or connects a socket in the runtime folder. Going through the folder's descriptor keeps any path short enough.
template <class Call>
int WithAddress(const std::string& socketName, Call call) {
    const Descriptor folder(open(RuntimeFolder().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    const std::string path = "/proc/self/fd/" + std::to_string(folder.Get()) + "/" + socketName;
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (folder.Get() < 0) return -1;
    // A path as long as the field is refused too: a zeroed byte must remain after the copy to end
    // it.
    if (path.size() >= sizeof address.sun_path) {
        errno = ENAMETOOLONG;
        return -1;
    }
    std::memcpy(address.sun_path, path.c_str(), path.size());
    return call(reinterpret_cast<const sockaddr*>(&address), static_cast<socklen_t>(sizeof address));
}

Descriptor NewSocket() { return Descriptor(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)); }

bool Connect(const Descriptor& link, const std::string& name) {
    return WithAddress(SocketName(name), [&](const sockaddr* address, socklen_t size) {
               return connect(link.Get(), address, size);
           }) == 0;
}

// The kernel records the peer's user, so the other side has no say in it. Accept asks this about
// senders, HandOver about the owner.
bool IsOfThisUser(int handle) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(handle, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

// True also when the peer hung up or the socket failed, as poll reports these unasked; the next
// send or recv then tells.
bool WaitUntil(int handle, short events, Clock::time_point end) {
    for (;;) {
        // Rounded up, so that 0.4 ms left still waits 1 ms instead of counting as over.
        const auto left = std::chrono::ceil<milliseconds>(end - Clock::now()).count();
        if (left <= 0) return false;
        pollfd wait{handle, events, 0};
        // A wait of 150 seconds becomes polls of about 60, 60 and 30; the cap also keeps the count
        // within an int.
        const int ready = poll(&wait, 1, static_cast<int>(std::min<int64_t>(left, 60000)));
        if (ready > 0) return true;
        if (ready < 0 && errno != EINTR) return false;
    }
}

// The end limits the waiting only: what the socket's buffer takes at once is sent even when the
// time is over.
bool WriteAll(int handle, std::string_view bytes, Clock::time_point end) {
    while (!bytes.empty()) {
        // A peer that is gone gives EPIPE here instead of a SIGPIPE, which would end the process
        // by default.
        const ssize_t sent = send(handle, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent >= 0)
            bytes.remove_prefix(static_cast<size_t>(sent));
        else if (errno == EAGAIN ? !WaitUntil(handle, POLLOUT, end) : errno != EINTR)
            return false;
    }
    return true;
}

struct Connection {
    Descriptor socket;
    QSocketNotifier* notifier = nullptr;
    std::string bytes;
};

/// A notifier may be told to go from inside its own signal.
void Remove(QSocketNotifier*& notifier) {
    if (!notifier) return;
    notifier->setEnabled(false);
    notifier->deleteLater();
    notifier = nullptr;
}

}  // namespace

struct InstanceLink::State : std::enable_shared_from_this<State> {
    Handler handler;
    std::optional<FileLock> lock;  // it says who owns the name: it goes with the process, however that ends
    std::string path;
    Descriptor socket;
    QSocketNotifier* notifier = nullptr;
    std::map<int, std::shared_ptr<Connection>> connections;

    void Accept() {
        for (;;) {
            Descriptor next(accept4(socket.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
            if (next.Get() < 0) return;
            if (!IsOfThisUser(next.Get())) continue;
            const int handle = next.Get();
            const auto connection = std::make_shared<Connection>();
            connection->socket = std::move(next);
            connection->notifier = new QSocketNotifier(handle, QSocketNotifier::Read);
            connections[handle] = connection;
            QObject::connect(connection->notifier, &QSocketNotifier::activated, connection->notifier,
                             [weak = weak_from_this(), handle] {
                                 if (const auto self = weak.lock()) self->Read(handle);
                             });
        }
    }

    // Takes one piece for each signal and returns, as the notifier fires again while more bytes
    // are waiting.
    void Read(int handle) {
        const auto found = connections.find(handle);
        if (found == connections.end()) return;
        // This copy keeps the socket open after the entry is erased, until the answer is sent.
        const auto connection = found->second;
        char piece[16384];
        const ssize_t length = recv(handle, piece, sizeof piece, 0);
        if (length < 0 && (errno == EAGAIN || errno == EINTR)) return;
        if (length > 0) {
            connection->bytes.append(piece, static_cast<size_t>(length));
            if (connection->bytes.size() < kHeadSize) return;
            uint32_t head[2];
            std::memcpy(head, connection->bytes.data(), kHeadSize);
            // With a length of 5 the question is whole at 13 bytes: 12 wait for more, 13 are
            // answered, 14 end the connection. A length above kMaxBytes isn't waited for, so the
            // bytes held stay bounded.
            if (head[1] <= kMaxBytes && connection->bytes.size() < kHeadSize + head[1]) return;
            if (connection->bytes.size() == kHeadSize + head[1]) {
                // Out of the list first: the handler may run an event loop or end the link.
                connections.erase(found);
                Remove(connection->notifier);
                const int64_t answer = handler(head[0], std::string_view(connection->bytes).substr(kHeadSize));
                char text[sizeof answer];
                std::memcpy(text, &answer, sizeof answer);
                // The end is now: eight bytes normally go at once, and a full buffer must not hold
                // up the UI thread.
                WriteAll(handle, {text, sizeof text}, Clock::now());
                return;
            }
        }
        connections.erase(found);  // gone, or it doesn't speak our language
        Remove(connection->notifier);
    }

    void Close() {
        Remove(notifier);
        for (auto& [handle, connection] : connections) Remove(connection->notifier);
        connections.clear();
        // Without a socket of our own, as when Own didn't get the lock, the file belongs to the
        // running instance and must stay.
        if (socket.Get() >= 0) unlink(path.c_str());
        socket = Descriptor();
        // Last, so that no new owner can bind its file before ours is unlinked and then lose it.
        lock.reset();
    }
};

Result<std::unique_ptr<InstanceLink>> InstanceLink::Own(const std::string& name, Handler handler) {
    std::unique_ptr<InstanceLink> link(new InstanceLink);
    link->m_state = std::make_shared<State>();
    State& state = *link->m_state;
    const std::string socketName = SocketName(name);
    state.path = JoinPath({RuntimeFolder(), socketName});
    state.lock.emplace(state.path, 0);
    if (!*state.lock) return Error{name + " is running already."};
    state.handler = std::move(handler);
    unlink(state.path.c_str());  // of an instance that ended badly: the lock is ours
    state.socket = NewSocket();
    const int bound = WithAddress(socketName, [&](const sockaddr* address, socklen_t size) {
        return bind(state.socket.Get(), address, size);
    });
    // An early return destroys the link, and so runs Close on what was set up so far. When the
    // queue of waiting connections is full, a connect gets EAGAIN.
    if (bound != 0 || listen(state.socket.Get(), 64) != 0)
        return Error{name + " can't be reached by later instances: " + std::strerror(errno)};
    state.notifier = new QSocketNotifier(state.socket.Get(), QSocketNotifier::Read);
    QObject::connect(state.notifier, &QSocketNotifier::activated, state.notifier,
                     [weak = std::weak_ptr(link->m_state)] {
                         if (const auto self = weak.lock()) self->Accept();
                     });
    return link;
}

InstanceLink::~InstanceLink() { m_state->Close(); }

// Sends nothing: the owner's Read meets the end of the stream and drops the connection without
// calling the handler.
bool InstanceRunning(const std::string& name) {
    const Descriptor link = NewSocket();
    return Connect(link, name) || errno == EAGAIN;  // busy is running too
}

Result<int64_t> HandOver(const std::string& name, uint32_t number, std::string_view bytes, milliseconds time) {
    if (bytes.size() > InstanceLink::kMaxBytes) return Error{"This is too much to hand over to " + name + "."};
    // One end covers connecting, sending and the answer. The cap keeps a huge time from
    // overflowing the clock's range.
    const auto end = Clock::now() + std::min<milliseconds>(time, std::chrono::hours(24));
    const Descriptor link = NewSocket();
    // Tried at least once, even with no time left; only a full queue is worth another try.
    while (!Connect(link, name)) {
        if (errno != EAGAIN) return Error{name + " is not running."};
        if (Clock::now() >= end) return Error{name + " doesn't answer."};
        std::this_thread::sleep_for(milliseconds(10));
    }
    if (!IsOfThisUser(link.Get())) return Error{name + " runs for another user."};
    const uint32_t head[] = {number, static_cast<uint32_t>(bytes.size())};
    std::string question(kHeadSize, '\0');
    std::memcpy(question.data(), head, kHeadSize);
    question += bytes;
    if (!WriteAll(link.Get(), question, end)) return Error{name + " doesn't take the data."};
    int64_t answer = 0;
    char text[sizeof answer];
    for (size_t have = 0; have < sizeof text;) {
        if (!WaitUntil(link.Get(), POLLIN, end)) return Error{name + " doesn't answer."};
        const ssize_t length = recv(link.Get(), text + have, sizeof text - have, 0);
        // Zero bytes mean that the owner closed the connection, because it ended or refused the
        // question; EAGAIN and EINTR go back to waiting.
        if (length == 0 || (length < 0 && errno != EAGAIN && errno != EINTR))
            return Error{name + " ended before it answered."};
        if (length > 0) have += static_cast<size_t>(length);
    }
    std::memcpy(&answer, text, sizeof answer);
    return answer;
}
