#pragma once

#include <string>
#include <utility>
#include <vector>

#include "companions/meterlink/body_file.h"
#include "companions/meterlink/connection_server.h"
#include "platform/result.h"

/// Names and values without the colon and the blanks around; of lines with the same name the last one counts.
using HeaderMap = std::vector<std::pair<std::string, std::string>>;
HeaderMap ParseHeaderBlock(const std::string& headers);

/// What the web server behind the service answered, unpacked.
struct RelayAnswer {
    int status = 0;
    std::string headers;  // whole lines, without those about the connection and the body's length
    BodyFile body;
};

/// Passes one request on to the web server that the settings name.
class HttpRelay {
public:
    HttpRelay();
    std::string BuildRelayUrl(const std::string& path) const;
    Result<RelayAnswer> Relay(const std::string& method, const std::string& path, const std::string& headers,
                              BodyFile& body, const ConnectionServer::StopTest& stopped) const;

private:
    std::string m_server, m_port;
    bool m_secure = false;
};
