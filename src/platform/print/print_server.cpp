/*
 * Opens a connection to a print server, builds requests for it and reads texts from the answers.
 * Connect sets up a look every 0.1 seconds, in which the connection's count of waits and the
 * caller's cancel flag decide whether a silent server is waited for any longer. Ask sets the count
 * back before it sends, and Failure reads it afterwards to tell silence from an error that was
 * reported.
 */
#include "platform/print/print_server.h"

#include <sys/socket.h>

#include <atomic>
#include <cstring>

#include "platform/text.h"

namespace {

constexpr int kConnectTime = 5000;  // milliseconds
constexpr double kWait = 0.1;       // seconds between two looks at the stop
constexpr int kMostWaits = 300;

}  // namespace

Result<std::unique_ptr<PrintServer>> PrintServer::Connect(const std::string& server, int* cancel) {
    // The library would ask for a password on the terminal.
    cupsSetPasswordCB2([](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
                       nullptr);
    std::string host = server.empty() ? cupsServer() : server;
    int port = ippPort();
    // Splits off a port: "box:8631" becomes "box" and 8631. The path of a local socket begins with
    // "/" and stays whole, and so does "[::1]", whose colons belong to the address.
    if (const size_t colon = host.rfind(':'); host[0] != '/' && colon != std::string::npos && host.back() != ']') {
        port = ToInt(host.substr(colon + 1));
        host.resize(colon);
    }
    std::unique_ptr<PrintServer> connection(new PrintServer);
    connection->m_cancel = cancel;
    connection->m_http =
        httpConnect2(host.c_str(), port, nullptr, AF_UNSPEC, cupsEncryption(), 1, kConnectTime, cancel);
    if (!connection->m_http) return Error{"The print server " + host + " does not answer."};
    httpSetTimeout(
        connection->m_http, kWait,
        [](http_t*, void* self) {
            auto& server = *static_cast<PrintServer*>(self);
            const bool stopped = server.m_cancel && std::atomic_ref(*server.m_cancel).load() != 0;
            // Zero gives the step up. The 300th look since RestartPatience does so, after about 30
            // seconds; a stop isn't counted, so Failure doesn't take it for silence.
            return int{!stopped && ++server.m_waits < kMostWaits};
        },
        connection.get());
    return connection;
}

// Shuts the socket down without closing it: the descriptor belongs to m_http until the destructor,
// so the waiting thread doesn't lose it under its hands.
void PrintServer::Interrupt() { shutdown(httpGetFd(m_http), SHUT_RDWR); }

Result<PrintServer::Answer> PrintServer::Ask(ipp_t* request) {
    RestartPatience();
    Answer answer(cupsDoRequest(m_http, request, "/"), ippDelete);
    // Statuses up to this one are successes, some with ignored or conflicting attributes.
    if (cupsLastError() > IPP_STATUS_OK_CONFLICTING) return Failure();
    return answer;
}

Error PrintServer::Failure() const {
    if (m_waits >= kMostWaits) return Error{"The print server does not answer any more."};
    // Without an answer of the server the library tells whatever the system complained of last.
    if (cupsLastError() != IPP_STATUS_ERROR_INTERNAL) return Error{cupsLastErrorString()};
    const int broken = httpError(m_http);
    return Error{std::string("The print server gave no usable answer") +
                 (broken ? std::string(": ") + std::strerror(broken) : ".")};
}

ipp_t* PrintServer::Request(ipp_op_t operation, const std::string& printer, const std::vector<const char*>& wanted) {
    ipp_t* request = ippNewRequest(operation);
    char uri[HTTP_MAX_URI] = "ipp://localhost/";
    if (!printer.empty())
        httpAssembleURIf(HTTP_URI_CODING_ALL, uri, sizeof uri, "ipp", nullptr, "localhost", 0, "/printers/%s",
                         printer.c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, uri);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    if (!wanted.empty())
        ippAddStrings(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes",
                      static_cast<int>(wanted.size()), nullptr, wanted.data());
    return request;
}

std::string TextOf(ipp_attribute_t* attribute) {
    const char* text = ippGetString(attribute, 0, nullptr);
    return text ? text : "";
}

std::vector<std::string> TextsOf(ipp_attribute_t* attribute) {
    std::vector<std::string> texts;
    // A missing attribute has a count of 0; values that are no text are left out.
    for (int i = 0; i < ippGetCount(attribute); ++i)
        if (const char* text = ippGetString(attribute, i, nullptr)) texts.emplace_back(text);
    return texts;
}
