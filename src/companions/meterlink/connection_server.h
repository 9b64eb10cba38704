#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <thread>

#include "platform/tcp.h"

/// Takes connections from everywhere on a port and serves each on a thread of its own. When it ends, those that are
/// being served get a few seconds to finish.
class ConnectionServer {
public:
    /// The test tells when to give up; the socket asks it too.
    using StopTest = std::function<bool()>;
    using Serve = std::function<void(TcpSocket&, const StopTest& stopped)>;
    ~ConnectionServer() { Stop(); }
    /// 0 or the socket error.
    int Start(int port, Serve serve);
    int Port() const { return m_port; }
    void Stop();

private:
    struct Connection {
        std::atomic<bool> ended = false;
        std::jthread thread;
    };
    void Accept(TcpListener listener, std::stop_token stop);
    void Begin(TcpSocket socket);
    size_t CountRunning();

    Serve m_serve;
    int m_port = 0;
    std::atomic<bool> m_givesUp = false;
    std::list<Connection> m_connections;  // of the accepting thread
    std::jthread m_accepting;
};
