#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "platform/tcp.h"

/// Takes connections from everywhere on a port and serves each on a thread of its own. Every address has the same
/// share, so that one that never ends its connections leaves the others theirs. When the server ends, those that are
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
        explicit Connection(std::string from) : address(std::move(from)) {}
        const std::string address;
        std::atomic<bool> ended = false;
        std::jthread thread;
    };
    void Accept(TcpListener listener, std::stop_token stop);
    void Begin(TcpSocket socket, const std::string& address);
    size_t CountRunning();
    /// Waits for a place among those of the address; false when the server gives up first.
    bool TakePlace(const std::string& address);
    void GivePlaceBack(const std::string& address);

    Serve m_serve;
    int m_port = 0;
    std::atomic<bool> m_givesUp = false;
    std::list<Connection> m_connections;  // of the accepting thread
    std::mutex m_mutex;
    std::condition_variable m_placeFree;
    std::map<std::string, int> m_served;  // by address
    std::jthread m_accepting;
};
