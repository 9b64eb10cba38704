#pragma once

#include <chrono>
#include <string>

#include "companions/meterlink/connection_server.h"

class ServiceLog;

/// In the job store of the accounting tracker.
std::string MeterJobFolder();

/// Stores what each connection sends as one file in the job store of the accounting tracker. A job gets its name there
/// ("<number>.tmp") when it is whole.
class TcpJobReceiver {
public:
    explicit TcpJobReceiver(ServiceLog& log) : m_log(log) {}
    /// -1: the port of line printers, 515.
    bool Start(int port);
    int Port() const { return m_server.Port(); }

private:
    void SaveIncomingJob(TcpSocket& socket, const ConnectionServer::StopTest& stopped);

    ServiceLog& m_log;
    const std::chrono::steady_clock::time_point m_begin = std::chrono::steady_clock::now();
    ConnectionServer m_server;
};
