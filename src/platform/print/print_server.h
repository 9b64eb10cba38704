#pragma once

#include <cups/cups.h>

#include <memory>
#include <string>
#include <vector>

#include "platform/result.h"

/// One connection to a print server, for one thread. Never asks for a password.
class PrintServer {
public:
    /// Gives up after some seconds, and at once when *cancel is set.
    static Result<std::unique_ptr<PrintServer>> Connect(const std::string& server, int* cancel = nullptr);
    ~PrintServer() { httpClose(m_http); }
    PrintServer(const PrintServer&) = delete;
    PrintServer& operator=(const PrintServer&) = delete;

    http_t* Http() const { return m_http; }
    /// To be called before each step of a long exchange: the server may be silent for so long in each.
    void RestartPatience() { m_waits = 0; }

    /// Why the last step failed.
    Error Failure() const;

    /// From another thread: ends the wait of the one that uses the connection.
    void Interrupt();

    using Answer = std::unique_ptr<ipp_t, decltype(&ippDelete)>;
    /// Sends the request, which is used up.
    Result<Answer> Ask(ipp_t* request);
    /// A request to a printer, or to the server itself with an empty name.
    static ipp_t* Request(ipp_op_t operation, const std::string& printer, const std::vector<const char*>& wanted = {});

private:
    PrintServer() = default;
    http_t* m_http = nullptr;
    int* m_cancel = nullptr;
    int m_waits = 0;
};

/// The first value as a text; empty when the attribute is missing or no text.
std::string TextOf(ipp_attribute_t* attribute);
std::vector<std::string> TextsOf(ipp_attribute_t* attribute);
