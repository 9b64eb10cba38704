#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/tcp.h"

/// A printer of the test's own on a port of its own. Keeps the bytes of every connection.
class NetworkPrinter {
public:
    /// Talks with one caller and appends what it reads.
    using Talk = std::function<void(TcpSocket& caller, std::string& got)>;

    /// Reads all and says nothing.
    static void Listen(TcpSocket& caller, std::string& got) {
        char buffer[65536];
        for (int64_t count; (count = caller.Receive(buffer)) > 0;) got.append(buffer, static_cast<size_t>(count));
    }
    /// Answers to everything that arrives, in turn; then listens.
    static Talk Answer(std::string answers) {
        return [answers](TcpSocket& caller, std::string& got) {
            char buffer[65536];
            for (const char answer : answers) {
                const int64_t count = caller.Receive(buffer);
                if (count <= 0) return;
                got.append(buffer, static_cast<size_t>(count));
                caller.Send({&answer, 1});
                if (answer != 0) return;
            }
            Listen(caller, got);
        };
    }

    explicit NetworkPrinter(Talk talk = Listen, int port = 0)
        : m_listener(std::move(TcpListener::Listen(port, true).Value())), m_thread([this, talk](std::stop_token stop) {
              while (auto caller = m_listener.Accept(stop)) {
                  if (stop.stop_requested()) return;
                  caller->SetStopTest([stop] { return stop.stop_requested(); });
                  std::string got;
                  talk(*caller, got);
                  const std::lock_guard lock(m_mutex);
                  m_jobs.push_back(std::move(got));
              }
          }) {}

    ~NetworkPrinter() {
        m_thread.request_stop();
        TcpSocket().Connect("127.0.0.1", m_listener.Port());  // else it would notice with the next glance only
    }

    std::string Port() const { return std::to_string(m_listener.Port()); }
    std::string Address() const { return "127.0.0.1:" + Port(); }
    /// Waits for so many.
    std::vector<std::string> Jobs(size_t count) {
        for (int i = 0; i < 1000; ++i) {
            {
                const std::lock_guard lock(m_mutex);
                if (m_jobs.size() >= count) return m_jobs;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return {};
    }

private:
    TcpListener m_listener;
    std::mutex m_mutex;
    std::vector<std::string> m_jobs;
    std::jthread m_thread;
};
