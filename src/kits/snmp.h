#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/result.h"

/// One value of an SNMP agent.
struct OutputOID {
    enum Kind { kNone = 0, kInteger = 2, kText = 4, kIdentifier = 6 };
    std::string name;  // "1.3.6.1.2.1.43.8.2.1.2.1.1"
    Kind kind = kNone;
    int32_t integer = 0;
    std::string text;  // of identifiers too
};

/// Reads the tables of an SNMP agent, version 1. Used by one thread at a time.
class CSnmpManager {
public:
    CSnmpManager();
    virtual ~CSnmpManager();

    /// Asked during every wait, on the calling thread; true ends it.
    void SetStopTest(std::function<bool()> stopped) { m_stopped = std::move(stopped); }
    /// The agent is a host, with ":port" where it isn't 161. Nothing is sent yet, so a silent one opens too. Ends an
    /// earlier session.
    Status Open(const std::string& agent, const std::string& community);
    void Close();
    bool IsOpen() const;

    /// What lies below the identifier (".1.3.6.1.2.1.43"), in the agent's order. A failure keeps what came before it.
    /// An agent gets four tries of 2 seconds for each value.
    Status Walk(const std::string& root, std::vector<OutputOID>& values, size_t most = kMostValues);
    static constexpr size_t kMostValues = 10000;

private:
    struct Session;
    std::function<bool()> m_stopped;
    std::unique_ptr<Session> m_session;
};
