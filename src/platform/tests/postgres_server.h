#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "platform/database.h"

/// A PostgreSQL server of the test's own: a new cluster in a temporary folder, reached by a socket there. It refuses to
/// run as root, so root starts it as the user that its package made.
class PostgresServer {
public:
    PostgresServer() {
        char name[] = "/tmp/pgtestXXXXXX";
        m_folder = mkdtemp(name);
        std::string bin;
        for (const auto& version : std::filesystem::directory_iterator("/usr/lib/postgresql"))
            bin = version.path().string() + "/bin/";
        std::ofstream(m_folder + "/password") << kPassword << "\n";
        if (geteuid() == 0) {
            m_prefix = "cd / && runuser -u postgres -- ";
            Run("chown -R postgres " + m_folder);
        }
        m_stop = m_prefix + bin + "pg_ctl -D " + m_folder + "/data -m immediate -w stop";
        started =
            Run(m_prefix + bin + "initdb -D " + m_folder + "/data -U keeper -A scram-sha-256 -E UTF8 --locale=C.UTF-8" +
                " --no-sync --pwfile=" + m_folder + "/password") &&
            Run(m_prefix + bin + "pg_ctl -D " + m_folder + "/data -l " + m_folder + "/log -w -o \"-k " + m_folder +
                " -h '' -F\" start");
        // Debian's entry of the driver has it write a log into /tmp for each process.
        Run("sed 's/CommLog=1/CommLog=0/' /etc/odbcinst.ini > " + m_folder + "/odbcinst.ini");
        setenv("ODBCSYSINI", m_folder.c_str(), 1);
    }
    ~PostgresServer() {
        Run(m_stop);
        std::filesystem::remove_all(m_folder);
    }
    PostgresServer(const PostgresServer&) = delete;
    PostgresServer& operator=(const PostgresServer&) = delete;

    std::string ConnectionText(const std::string& password = kPassword) const {
        return "Driver={PostgreSQL Unicode};Server=" + m_folder +
               ";Port=5432;Database=postgres;CommLog=0;UID=keeper;PWD=" + QuoteConnectionValue(password) + ";";
    }

    /// Its socket lies there, for port 5432.
    const std::string& Folder() const { return m_folder; }

    static constexpr char kPassword[] = "p;w'%20 {x}=ü";
    bool started = false;

private:
    static bool Run(const std::string& command) {
        return std::system(("(" + command + ") >/dev/null 2>&1").c_str()) == 0;
    }
    std::string m_folder, m_prefix, m_stop;
};
