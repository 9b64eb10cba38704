/*
 * Runs a real snmpd on a loopback port and feeds it from a text file of rows, so that tests talk
 * to a live agent. The constructor writes rows and settings into a temporary folder, starts the
 * daemon on a thread and probes it until it answers. The destructor ends that run through an event
 * shared with the thread. Serve may replace the rows while the daemon runs.
 */
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>

#include <fstream>
#include <string>
#include <thread>

#include "kits/snmp.h"
#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/process.h"

/// A UDP port of this machine.
class UdpPort {
public:
    // Binding to port 0 makes the system choose a free port, and getsockname tells which one.
    // After a failure the address stays empty.
    UdpPort() : m_socket(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof place;
        auto* const generic = reinterpret_cast<sockaddr*>(&place);
        if (bind(m_socket.Get(), generic, size) != 0 || getsockname(m_socket.Get(), generic, &size) != 0) return;
        address = "127.0.0.1:" + std::to_string(ntohs(place.sin_port));
    }
    int Handle() const { return m_socket.Get(); }
    std::string address;

private:
    Descriptor m_socket;
};

/// A real SNMP agent that serves rows "identifier type value" (types as "integer", "string"), in the order of their
/// names.
class SnmpAgent {
public:
    explicit SnmpAgent(const std::string& rows, const std::string& community = "public") {
        m_folder = MakeTempFolder("/tmp", "agent").Value();
        Serve(rows);
        const std::string settings = m_folder + "/snmpd.conf";
        std::ofstream file(settings);
        file << "rocommunity " << community << " 127.0.0.1\n";
        for (const char* table : {".1.3.6.1.2.1.43", ".1.3.6.1.2.1.25.3", ".1.3.6.1.4.1.253"})
            file << "pass_persist -p 1 " << table
                 << " /usr/bin/python3 " SAMPLES_FOLDER "/../src/kits/tests/snmp_rows.py " << m_folder << "/rows "
                 << table << "\n";
        file.close();
        // The temporary socket closes at the end of this statement, which frees the port number
        // for the daemon to bind.
        address = UdpPort().address;
        m_thread = std::jthread([this, settings] {
            ProcessRequest request;
            request.arguments = {"/usr/sbin/snmpd", "-f", "-r", "-Lf", m_folder + "/log", "-C", "-c", settings,
                                 "udp:" + address};
            request.environment = {{"SNMP_PERSISTENT_DIR", m_folder}, {"MIBS", ""}};
            request.cancel = m_end;
            request.endsWithCaller = true;
            static_cast<void>(RunToEnd(request));
        });
        CSnmpManager probe;  // until it is up, what it is asked is lost
        std::vector<OutputOID> values;
        for (int i = 0; i < 100 && values.empty(); ++i) {
            // Each try counts its looks from zero and gives up at the fourth, so a lost request
            // costs little before the next one.
            probe.SetStopTest([looks = 0]() mutable { return ++looks > 3; });
            if (probe.Open(address, community)) static_cast<void>(probe.Walk(".1.3.6.1.2.1.1", values, 1));
        }
    }
    ~SnmpAgent() {
        // The order matters: the event ends the run, the join waits for it, and only then may the
        // folder with the daemon's files go.
        m_end->Set();
        m_thread.join();
        DeleteFolder(m_folder);
    }
    SnmpAgent(const SnmpAgent&) = delete;
    SnmpAgent& operator=(const SnmpAgent&) = delete;

    /// From the next request on.
    void Serve(const std::string& rows) { static_cast<void>(SaveWholeFile(m_folder + "/rows", rows)); }
    std::string address;

private:
    std::string m_folder;
    const std::shared_ptr<WaitEvent> m_end = std::make_shared<WaitEvent>(true);
    std::jthread m_thread;
};
