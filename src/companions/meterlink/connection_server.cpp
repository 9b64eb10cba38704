#include "companions/meterlink/connection_server.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <system_error>

#include "platform/threads.h"

namespace {

using namespace std::chrono_literals;

constexpr int kWaiting = 128;       // connections that come at once
constexpr size_t kMostOpen = 1000;  // the others wait
constexpr int kMostServed = 50;     // of one address; its others wait too
constexpr int kMostOfAddress = 250;  // with those that wait; further ones are closed
constexpr auto kGlance = 20ms;
constexpr auto kTimeToFinish = 5s;

}  // namespace

int ConnectionServer::Start(int port, Serve serve) {
    int error = kSocketNoError;
    auto listener = TcpListener::Listen(port, false, kWaiting, &error);
    if (!listener) return error;
    m_port = listener.Value().Port();
    m_serve = std::move(serve);
    m_accepting = std::jthread(
        [this, own = std::move(listener.Value())](std::stop_token stop) mutable { Accept(std::move(own), stop); });
    return kSocketNoError;
}

void ConnectionServer::Accept(TcpListener listener, std::stop_token stop) {
    while (auto socket = listener.Accept(stop)) {
        while (CountRunning() >= kMostOpen && SleepFor(kGlance, stop)) {}
        const std::string address = socket->PeerAddress();
        if (std::ranges::count(m_connections, address, &Connection::address) < kMostOfAddress)
            Begin(std::move(*socket), address);
    }
    { const TcpListener closed = std::move(listener); }  // who comes now must not believe that he is served
    const auto end = std::chrono::steady_clock::now() + kTimeToFinish;
    while (CountRunning() > 0 && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(kGlance);
    {
        const std::lock_guard lock(m_mutex);
        m_givesUp = true;
    }
    m_placeFree.notify_all();
    m_connections.clear();
}

void ConnectionServer::Begin(TcpSocket socket, const std::string& address) {
    Connection& connection = m_connections.emplace_back(address);
    try {
        connection.thread =
            std::jthread([this, &connection, own = std::make_unique<TcpSocket>(std::move(socket))]() mutable {
                const StopTest stopped = [this] { return m_givesUp.load(); };
                own->SetStopTest(stopped);
                if (TakePlace(connection.address)) {
                    try {
                        m_serve(*own, stopped);
                    } catch (...) {  // one connection never ends the service
                    }
                    GivePlaceBack(connection.address);
                }
                own.reset();
                connection.ended = true;
            });
    } catch (const std::system_error&) {  // no thread for it: the connection is closed
        m_connections.pop_back();
    }
}

bool ConnectionServer::TakePlace(const std::string& address) {
    std::unique_lock lock(m_mutex);
    m_placeFree.wait(lock, [&] { return m_givesUp || m_served[address] < kMostServed; });
    if (m_givesUp) return false;
    ++m_served[address];
    return true;
}

void ConnectionServer::GivePlaceBack(const std::string& address) {
    {
        const std::lock_guard lock(m_mutex);
        if (--m_served[address] == 0) m_served.erase(address);
    }
    m_placeFree.notify_all();
}

size_t ConnectionServer::CountRunning() {
    m_connections.remove_if([](const Connection& connection) { return connection.ended.load(); });
    return m_connections.size();
}

void ConnectionServer::Stop() { m_accepting = {}; }
