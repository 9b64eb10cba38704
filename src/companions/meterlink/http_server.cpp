/*
 * Opens the port and gives each connection a request handler of its own, which borrows the log and
 * the kind from this object; the outcome is logged and returned.
 */
#include "companions/meterlink/http_server.h"

#include "companions/meterlink/http_request_handler.h"
#include "companions/meterlink/service_log.h"

bool MeterHttpServer::Start(int port) {
    const int error = m_server.Start(port, [this](TcpSocket& socket, const ConnectionServer::StopTest& stopped) {
        MeterHttpRequestHandler(socket, stopped, m_log, m_kind).Run();
    });
    if (error == kSocketNoError) {
        m_log.LogLine("Started HTTP server Successfully on Port %d", Port());
    } else {
        m_log.LogLine("FAILED to Start Http Server On Port =%d HTTPERROR=%d, WINSOCKERR=%d", port, error, error);
    }
    return error == kSocketNoError;
}
