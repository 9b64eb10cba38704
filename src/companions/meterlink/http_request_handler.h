#pragma once

#include <string>

#include "companions/meterlink/http_input.h"
#include "companions/meterlink/http_server.h"

/// Reads one request and answers it; requests that nobody knows end without an answer.
class MeterHttpRequestHandler {
public:
    MeterHttpRequestHandler(TcpSocket& socket, const ConnectionServer::StopTest& stopped, ServiceLog& log,
                            const MeterHttpServer::Kind& kind)
        : m_socket(socket), m_stopped(stopped), m_log(log), m_kind(kind) {}
    void Run();

private:
    void Answer(const std::string& method, const std::string& path);
    void Simulate(const std::string& path, bool isGet);
    void SendXml(const std::string& body, const std::string& type);
    void SendRelayed(int status, const std::string& headers, BodyFile& body);
    void SendFile(const std::string& path, const std::string& type);
    /// True when the time is up, counted from now, or the service ends.
    ConnectionServer::StopTest Within(std::chrono::seconds time) const;

    TcpSocket& m_socket;
    const ConnectionServer::StopTest& m_stopped;
    ServiceLog& m_log;
    const MeterHttpServer::Kind& m_kind;
    HttpInput m_input{m_socket};
};
