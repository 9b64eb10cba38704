#pragma once

#include <optional>
#include <string>

#include "companions/meterlink/body_file.h"

/// Reads one request from a connection, with limits for what never ends.
class HttpInput {
public:
    explicit HttpInput(TcpSocket& socket) : m_socket(socket) {}

    /// Without its line break. What the client sent before its end counts as a line; nothing when there was none or it
    /// is longer.
    std::optional<std::string> ReadLine(size_t longest);
    /// The lines up to the empty one, each with CR LF.
    std::optional<std::string> ReadHeaderBlock();
    /// By its length or in chunks. A body without either ends with the first pause of the client; only a POST has one.
    bool ReadBody(const std::string& headers, bool isPost, BodyFile& body);
    uint64_t Received() const { return m_received; }

private:
    bool Receive();
    /// So many bytes at most; fails when the client ends before.
    bool Take(uint64_t count, BodyFile& body);
    bool TakeChunks(BodyFile& body);

    TcpSocket& m_socket;
    std::string m_waiting;
    uint64_t m_received = 0;
    bool m_ended = false;  // by the client
};

/// The value of a header line, without blanks around it; empty when it is missing. Names count without regard to case.
std::string FindHeader(const std::string& headers, const std::string& name);
