#pragma once

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/descriptor.h"

/// A real FTP or web server on this machine, for tests; see servers.py. It ends with the object or with the test's
/// process.
class TestServer {
public:
    TestServer(const char* kind, const std::string& folder) {
        int input[2], output[2];
        if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) return;
        m_process = fork();
        if (m_process == 0) {
            dup2(input[0], STDIN_FILENO);
            dup2(output[1], STDOUT_FILENO);
            execl("/usr/bin/python3", "python3", SAMPLES_FOLDER "/../src/kits/tests/servers.py", kind, folder.c_str(),
                  nullptr);
            _exit(127);
        }
        m_alive = Descriptor(input[1]);
        close(input[0]);
        close(output[1]);
        char text[16] = {};
        if (read(output[0], text, sizeof(text) - 1) > 0) std::sscanf(text, "%d", &port);
        close(output[0]);
    }
    ~TestServer() { Stop(); }
    TestServer(const TestServer&) = delete;
    TestServer& operator=(const TestServer&) = delete;

    void Stop() {
        if (m_process <= 0) return;
        kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
        m_process = 0;
    }
    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }

    int port = 0;

private:
    pid_t m_process = 0;
    Descriptor m_alive;
};

/// While it lives, connections trust the certificate of the encrypting server of this folder.
class TrustedServer {
public:
    explicit TrustedServer(const std::string& folder) {
        setenv("SSL_CERT_FILE", (folder + "/certificate.pem").c_str(), 1);
    }
    ~TrustedServer() { unsetenv("SSL_CERT_FILE"); }
    TrustedServer(const TrustedServer&) = delete;
    TrustedServer& operator=(const TrustedServer&) = delete;
};
