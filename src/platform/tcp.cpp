#include "platform/tcp.h"

#include <linux/sockios.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <future>
#include <memory>
#include <thread>

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

namespace {

/// Between two looks at a stop.
constexpr milliseconds kSlice{100};
constexpr milliseconds kGlance{10};
/// For the peer's own end, after it has received everything.
constexpr milliseconds kFarewell{2000};

int SocketErrorOf(int error) {
    static constexpr struct {
        int own, known;
    } kErrors[] = {{EINTR, 10004},        {EACCES, 10013},       {EPERM, 10013},        {EFAULT, 10014},
                   {EINVAL, 10022},       {EMFILE, 10024},       {ENFILE, 10024},       {EAGAIN, 10035},
                   {ENOTSOCK, 10038},     {EADDRINUSE, 10048},   {EADDRNOTAVAIL, 10049}, {ENETDOWN, 10050},
                   {ENETUNREACH, 10051},  {ENETRESET, 10052},    {ECONNABORTED, 10053}, {ECONNRESET, 10054},
                   {EPIPE, 10054},        {ENOBUFS, 10055},      {ENOMEM, 10055},       {EISCONN, 10056},
                   {ENOTCONN, 10057},     {ETIMEDOUT, 10060},    {ECONNREFUSED, 10061}, {EHOSTDOWN, 10064},
                   {EHOSTUNREACH, 10065}};
    const auto* found = std::ranges::find(kErrors, error, [](const auto& entry) { return entry.own; });
    return found == std::end(kErrors) ? error : found->known;
}

using Addresses = std::shared_ptr<addrinfo>;
struct Lookup {
    int code = 0;
    Addresses addresses;
};

Lookup FindHost(const std::string& host, int port, int flags) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = flags | AI_NUMERICSERV;
    addrinfo* found = nullptr;
    const int code = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found);
    return {code, code == 0 ? Addresses(found, freeaddrinfo) : nullptr};
}

/// Nothing when it was stopped.
std::optional<Lookup> FindHost(const std::string& host, int port, const std::function<bool()>& stopped) {
    Lookup found = FindHost(host, port, AI_NUMERICHOST);
    if (found.code == 0) return found;
    // The system's look-up can't be interrupted: a thread that is left behind ends by itself.
    auto promise = std::make_shared<std::promise<Lookup>>();
    auto answer = promise->get_future();
    std::thread([promise, host, port] { promise->set_value(FindHost(host, port, 0)); }).detach();
    while (answer.wait_for(kSlice) != std::future_status::ready)
        if (stopped && stopped()) return std::nullopt;
    return answer.get();
}

}  // namespace

std::string FindHostAddress(const std::string& host, const std::function<bool()>& stopped) {
    const auto found = FindHost(host, 0, stopped);
    if (!found || found->code != 0) return {};
    const addrinfo* chosen = found->addresses.get();
    while (chosen && chosen->ai_family != AF_INET) chosen = chosen->ai_next;
    if (!chosen) chosen = found->addresses.get();
    char text[NI_MAXHOST] = {};
    getnameinfo(chosen->ai_addr, chosen->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

TcpSocket::TcpSocket(Descriptor connected) : m_socket(std::move(connected)) {}

bool TcpSocket::Fail(int error) {
    m_error = error;
    return false;
}

bool TcpSocket::Wait(short events, Clock::time_point until) {
    for (;;) {
        if (m_stopped && m_stopped()) return Fail(kSocketInterrupted);
        pollfd entry{m_socket.Get(), events, 0};
        const auto left = std::chrono::ceil<milliseconds>(until - Clock::now());
        const int ready = poll(&entry, 1, static_cast<int>(std::clamp(left, milliseconds(0), kSlice).count()));
        if (ready > 0) return true;
        if (ready < 0 && errno != EINTR) return Fail(SocketErrorOf(errno));
        if (Clock::now() >= until) return Fail(kSocketTimedOut);
    }
}

bool TcpSocket::Connect(const std::string& host, int port, milliseconds limit) {
    Close();
    m_error = kSocketNoError;
    const auto found = FindHost(host, port, m_stopped);
    if (!found) return Fail(kSocketInterrupted);
    if (found->code != 0) return Fail(found->code == EAI_AGAIN ? kSocketTryAgain : kSocketHostNotFound);
    for (const addrinfo* address = found->addresses.get(); address; address = address->ai_next) {
        if (ConnectTo(*address, limit)) return true;
        Close();
        if (m_error == kSocketInterrupted) break;
    }
    return false;
}

bool TcpSocket::ConnectTo(const addrinfo& address, milliseconds limit) {
    m_socket = Descriptor(socket(address.ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (m_socket.Get() < 0) return Fail(SocketErrorOf(errno));
    if (connect(m_socket.Get(), address.ai_addr, address.ai_addrlen) == 0) return true;
    if (errno != EINPROGRESS) return Fail(SocketErrorOf(errno));
    if (!Wait(POLLOUT, Clock::now() + limit)) return false;
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(m_socket.Get(), SOL_SOCKET, SO_ERROR, &error, &size);
    return error == 0 || Fail(SocketErrorOf(error));
}

bool TcpSocket::Send(std::string_view bytes) {
    while (!bytes.empty()) {
        if (m_stopped && m_stopped()) return Fail(kSocketInterrupted);
        const ssize_t sent = send(m_socket.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent > 0) {
            bytes.remove_prefix(static_cast<size_t>(sent));
        } else if (errno == EAGAIN) {
            if (!Wait(POLLOUT, Clock::now() + m_silence)) return false;
        } else if (errno != EINTR) {
            return Fail(SocketErrorOf(errno));
        }
    }
    return true;
}

int64_t TcpSocket::Receive(std::span<char> buffer) {
    for (;;) {
        if (!Wait(POLLIN, Clock::now() + m_silence)) return -1;
        const ssize_t count = recv(m_socket.Get(), buffer.data(), buffer.size(), MSG_DONTWAIT);
        if (count >= 0) return count;
        if (errno == EAGAIN || errno == EINTR) continue;
        Fail(SocketErrorOf(errno));
        return -1;
    }
}

bool TcpSocket::IsDataAvailable() const {
    int count = 0;
    return ioctl(m_socket.Get(), FIONREAD, &count) == 0 && count > 0;
}

std::string TcpSocket::PeerAddress() const {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    char text[NI_MAXHOST] = {};
    if (getpeername(m_socket.Get(), generic, &size) == 0)
        getnameinfo(generic, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

bool TcpSocket::Finish() {
    // A connection that the peer has reset is "not connected" to the system by now.
    if (shutdown(m_socket.Get(), SHUT_WR) != 0) return Fail(errno == ENOTCONN ? kSocketReset : SocketErrorOf(errno));
    // Unread answers would turn the close into a reset, and that can cost the peer data which it hasn't read yet.
    char dropped[4096];
    bool ended = false;
    int before = -1;
    auto moved = Clock::now();
    for (;;) {
        if (m_stopped && m_stopped()) return Fail(kSocketInterrupted);
        const ssize_t count = ended ? -1 : recv(m_socket.Get(), dropped, sizeof dropped, MSG_DONTWAIT);
        if (count > 0) continue;
        if (count == 0) ended = true;
        int error = 0, waiting = 0;
        socklen_t size = sizeof error;
        if (count < 0 && !ended && errno != EAGAIN && errno != EINTR) return Fail(SocketErrorOf(errno));
        if (getsockopt(m_socket.Get(), SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error != 0)
            return Fail(SocketErrorOf(error));
        if (ioctl(m_socket.Get(), SIOCOUTQ, &waiting) != 0) return Fail(SocketErrorOf(errno));
        if (waiting != before) moved = Clock::now();
        before = waiting;
        const auto silence = Clock::now() - moved;
        if (waiting == 0 && (ended || silence >= kFarewell)) return true;
        if (waiting != 0 && silence >= m_silence) return Fail(kSocketTimedOut);
        pollfd entry{m_socket.Get(), POLLIN, 0};
        if (ended) std::this_thread::sleep_for(kGlance);
        else poll(&entry, 1, static_cast<int>(kGlance.count()));
    }
}

Result<TcpListener> TcpListener::Listen(int port, bool localOnly, int backlog, int* socketError) {
    TcpListener listener;
    listener.m_socket = Descriptor(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    const int handle = listener.m_socket.Get(), on = 1;
    setsockopt(handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(localOnly ? INADDR_LOOPBACK : INADDR_ANY);
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    const bool exists = port == ntohs(address.sin_port);
    if (!exists || handle < 0 || bind(handle, generic, size) != 0 || listen(handle, backlog) != 0 ||
        getsockname(handle, generic, &size) != 0) {
        const int error = exists ? errno : EADDRNOTAVAIL;
        if (socketError) *socketError = SocketErrorOf(error);
        return Error{"Port " + std::to_string(port) + " can't be used: " + std::strerror(error)};
    }
    listener.m_port = ntohs(address.sin_port);
    return listener;
}

std::optional<TcpSocket> TcpListener::Accept(std::stop_token stop) {
    while (!stop.stop_requested()) {
        pollfd entry{m_socket.Get(), POLLIN, 0};
        if (poll(&entry, 1, static_cast<int>(kSlice.count())) <= 0) continue;
        Descriptor connection(accept4(m_socket.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (connection.Get() < 0) continue;
        for (const auto& [level, option, value] : {std::array{SOL_SOCKET, SO_KEEPALIVE, 1},
                                                   {IPPROTO_TCP, TCP_KEEPIDLE, 60},
                                                   {IPPROTO_TCP, TCP_KEEPINTVL, 15},
                                                   {IPPROTO_TCP, TCP_KEEPCNT, 4}})
            setsockopt(connection.Get(), level, option, &value, sizeof value);
        return TcpSocket(std::move(connection));
    }
    return std::nullopt;
}
