#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/descriptor.h"
#include "platform/result.h"

/// Why a socket call failed, by the numbers under which operators and older stations know these errors. Others occur.
enum SocketError : int {
    kSocketNoError = 0,
    kSocketInterrupted = 10004,
    kSocketWouldBlock = 10035,
    kSocketReset = 10054,
    kSocketTimedOut = 10060,
    kSocketRefused = 10061,
    kSocketHostNotFound = 11001,
    kSocketTryAgain = 11002
};

/// An address of the host in figures, IPv4 where it has one; empty when it has none or the test, asked meanwhile, ends
/// it.
std::string FindHostAddress(const std::string& host, const std::function<bool()>& stopped);

/// A TCP connection, for one thread at a time. Nothing waits longer than the silence limit without a byte moving, and a
/// stop is seen within a fraction of a second in every call, the look-up of the name included.
class TcpSocket {
public:
    TcpSocket() = default;
    explicit TcpSocket(Descriptor connected);

    /// Asked during every wait, on the calling thread; true ends it with kSocketInterrupted.
    void SetStopTest(std::function<bool()> stopped) { m_stopped = std::move(stopped); }
    /// 30 seconds at first.
    void SetSilenceLimit(std::chrono::milliseconds limit) { m_silence = limit; }

    // False or -1 for a failure; LastError tells which.

    /// A host name or an address; every address of the name is tried. The time counts for each.
    bool Connect(const std::string& host, int port, std::chrono::milliseconds limit = std::chrono::seconds(5));
    bool IsConnected() const { return m_socket.Get() >= 0; }
    /// Everything. What the peer says meanwhile waits for Receive.
    bool Send(std::string_view bytes);
    /// Waits for at least one byte. 0: the peer will send nothing more.
    int64_t Receive(std::span<char> buffer);
    bool IsDataAvailable() const;
    /// In figures; empty when it isn't connected.
    std::string PeerAddress() const;
    /// Tells the peer that nothing more comes, and waits until it has received everything. Its answers are dropped.
    bool Finish();
    void Close() { m_socket.Close(); }
    int LastError() const { return m_error; }

private:
    bool Wait(short events, std::chrono::steady_clock::time_point until);
    bool Fail(int error);
    bool ConnectTo(const struct addrinfo& address, std::chrono::milliseconds limit);

    Descriptor m_socket;
    std::function<bool()> m_stopped;
    std::chrono::milliseconds m_silence = std::chrono::seconds(30);
    int m_error = kSocketNoError;
};

/// Takes connections on a port.
class TcpListener {
public:
    /// Port 0: any free one. Without localOnly on all IPv4 addresses of the machine.
    static Result<TcpListener> Listen(int port, bool localOnly, int backlog = 5, int* socketError = nullptr);
    int Port() const { return m_port; }
    /// Waits for the next one; nothing after a stop. A peer that is gone without a word counts as closed after two
    /// minutes.
    std::optional<TcpSocket> Accept(std::stop_token stop);

private:
    Descriptor m_socket;
    int m_port = 0;
};
