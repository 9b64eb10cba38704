#pragma once

#include <functional>
#include <string>

#include "companions/meterlink/connection_server.h"

class ServiceLog;

/// Answers accounting clients, one request to a connection: with the meter counts and with what the web server behind
/// it says, or as a simulator with the prepared replies of the settings.
class MeterHttpServer {
public:
    struct Kind {
        bool simulator = false;
        std::function<std::string()> readCounters;  // the meter document; called from any thread
    };
    MeterHttpServer(ServiceLog& log, Kind kind) : m_log(log), m_kind(std::move(kind)) {}
    bool Start(int port);
    int Port() const { return m_server.Port(); }

private:
    ServiceLog& m_log;
    const Kind m_kind;
    ConnectionServer m_server;
};
