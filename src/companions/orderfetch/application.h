#pragma once

#include <filesystem>
#include <memory>

#include "orderfetch/command_line.h"
#include "orderfetch/package.h"
#include "platform/log_file.h"
#include "windows/controls/operator_windows.h"

class CDnldDlg;

/// The program from its start to its end. A package is deleted, unless it is to be kept, when the run has ended
/// and all documents are there: an order that misses some can be opened again.
class CDnldApp {
public:
    CDnldApp();
    ~CDnldApp();
    /// Needs the QApplication. Returns the exit code: 0 when all documents came.
    int Run(const DownloadCommandLine& line);

private:
    struct ReadPackage {
        std::string path;
        std::filesystem::file_time_type time;
    };
    /// Queues the documents of the command line's package; tells why not.
    bool Load(const DownloadCommandLine& line);
    void DeleteAtEnd(const std::string& path);
    int64_t OnHandedOver(uint32_t number, std::string_view path);

    CLogFile m_log;
    DesktopOperatorWindows m_operatorWindows{false};
    CFolderPackage m_package;
    std::vector<ReadPackage> m_read;
    std::unique_ptr<CDnldDlg> m_window;
};
