#pragma once

#include <QProcess>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "platform/files.h"
#include "testing/reserved_port.h"

/// A print server of the test's own, on a port of its own. What its printers "raw" (takes everything as it is) and
/// "plotter" (with papers, rolls and margins) print lies in a file; "refusing" takes no jobs. "older" lacks one of the
/// plotter's papers and one of its rolls; both are in the class "plotters".
class CupsServer {
public:
    CupsServer() {
        namespace fs = std::filesystem;
        const std::string root = m_folder.path().toStdString() + "/";
        for (const char* folder : {"ppd", "spool", "cache", "state", "tmp", "bin/backend", "out"})
            fs::create_directories(root + folder);
        fs::permissions(root, fs::perms(0755));
        fs::permissions(root + "out", fs::perms(0777));  // root's server prints as another user
        for (const char* folder : {"filter", "daemon"})
            fs::create_directory_symlink(std::string("/usr/lib/cups/") + folder, root + "bin/" + folder);
        std::ofstream(root + "bin/backend/copy") << "#!/bin/sh\n[ $# -gt 0 ] || exit 0\nout=${DEVICE_URI#copy:}\n"
                                                    "while [ -e \"$out\" ]; do sleep 0.02; done\n"  // it will be taken
                                                    "printf '%s copies=%s' \"$5\" \"$4\" > \"$out.options\"\n"
                                                    "cat ${6:+\"$6\"} > \"$out.part\" && mv \"$out.part\" \"$out\"\n";
        fs::permissions(root + "bin/backend/copy", fs::perms(0755));
        std::ifstream driver(std::string(CUPS_TEST_FOLDER) + "/plotter.ppd");
        std::ofstream plotter(root + "ppd/plotter.ppd"), older(root + "ppd/older.ppd");
        for (std::string line; std::getline(driver, line);) {
            plotter << line << "\n";
            if (line.find(" A4/") == std::string::npos && line.find(" Roll2/") == std::string::npos)
                older << line << "\n";
        }
        plotter.close(), older.close();

        std::ofstream(root + "cupsd.conf")
            << "Listen " << Name() << "\nBrowsing Off\nWebInterface No\nDefaultAuthType None\n"
            << "<Location />\nOrder allow,deny\nAllow localhost\n</Location>\n"
            << "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n";
        std::ofstream(root + "cups-files.conf")
            << "ServerRoot " << root << "\nRequestRoot " << root << "spool\nCacheDir " << root << "cache\nStateDir "
            << root << "state\nTempDir " << root << "tmp\nServerBin " << root << "bin\nAccessLog " << root
            << "access_log\nErrorLog " << root << "error_log\nPageLog " << root << "page_log\n";
        std::ofstream printers(root + "printers.conf");
        const auto add = [&](const char* kind, const char* name, const char* accepting) {
            printers << "<" << kind << " " << name << ">\nInfo The " << name << " one\nDeviceURI copy:" << Output(name)
                     << "\nState Idle\nAccepting " << accepting << "\n</" << kind << ">\n";
        };
        add("DefaultPrinter", "raw", "Yes");
        add("Printer", "plotter", "Yes");
        add("Printer", "older", "Yes");
        add("Printer", "refusing", "No");
        printers.close();
        std::ofstream(root + "classes.conf")
            << "<Class plotters>\nState Idle\nAccepting Yes\nPrinter plotter\nPrinter older\n</Class>\n";
        m_process.start("/usr/sbin/cupsd", {"-f", "-c", QString::fromStdString(root + "cupsd.conf"), "-s",
                                            QString::fromStdString(root + "cups-files.conf")});
        QTcpSocket client;
        for (int i = 0; i < 200 && client.state() != QAbstractSocket::ConnectedState; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            client.connectToHost(QHostAddress::LocalHost, static_cast<quint16>(m_port.Number()));
            client.waitForConnected(1000);
        }
    }
    ~CupsServer() { Stop(); }
    void Stop() {
        m_process.terminate();
        if (!m_process.waitForFinished(10000)) m_process.kill();
    }

    std::string Name() const { return "127.0.0.1:" + std::to_string(m_port.Number()); }
    std::string Output(const std::string& printer) const { return m_folder.path().toStdString() + "/out/" + printer; }
    /// What the printer printed, empty when nothing came in time. Taken away, so that the next job can be waited for.
    std::string Take(const std::string& printer) const {
        const std::string path = Output(printer);
        for (int i = 0; i < 500 && !FileExists(path); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(20));
        const auto bytes = ReadWholeFile(path);
        if (const auto options = ReadWholeFile(path + ".options")) m_options = options.Value();
        std::filesystem::remove(path);  // now the next one may come
        return bytes ? bytes.Value() : std::string();
    }
    /// Those of the job that was taken last.
    const std::string& Options() const { return m_options; }

private:
    QTemporaryDir m_folder;
    const ReservedPort m_port;
    QProcess m_process;
    mutable std::string m_options;
};
