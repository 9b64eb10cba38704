#pragma once

#include <netinet/in.h>
#include <sys/socket.h>

#include "platform/descriptor.h"

/// A port of this machine that no other test is given as a free one as long as the object lives. It refuses connections
/// until a server is started there by its number.
class ReservedPort {
public:
    ReservedPort() : m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        const int on = 1;
        setsockopt(m_socket.Get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* const generic = reinterpret_cast<sockaddr*>(&address);
        if (bind(m_socket.Get(), generic, size) == 0 && getsockname(m_socket.Get(), generic, &size) == 0)
            m_number = ntohs(address.sin_port);
    }
    int Number() const { return m_number; }

private:
    const Descriptor m_socket;
    int m_number = 0;
};
