#pragma once

#include <memory>
#include <thread>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "dispatch/dispatch_manager.h"
#include "platform/instance_link.h"
#include "platform/log_file.h"
#include "platform/threads.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/operator_windows.h"
#include "windows/frame/command_line.h"
#include "workorders/people.h"

class CDVMainFrame;

/// What the rooms below put into the main window of this program.
FrameParts MakeFrameParts();

/// The program from its start to its end: hands its files to a running instance, or opens the main window at once and
/// does in the background what may have to wait for the database, a share or a device.
class CDravikApp {
public:
    CDravikApp();
    ~CDravikApp();
    /// Needs the QApplication. Returns the exit code.
    int Run(const CommandLine& line);

private:
    /// Nothing when this process is to go on; else its exit code.
    std::optional<int> GiveToRunningInstance(const CommandLine& line);
    void MakeLog();
    void StartWorker();
    void StartDispatcher();
    /// Tells the operator why not, who may try again.
    bool ConnectDatabase();
    void OpenFiles(const std::vector<std::string>& files);
    /// Waits with a living window.
    void WaitForDevices(std::chrono::milliseconds time);
    void Shutdown();

    ApplicationDatabase m_database;
    CFtpLocationList m_ftpLocations{m_database};
    CSheetSizeManager m_sheetSizes{m_database};
    CDeviceManager m_devices;
    CDispatchManager m_dispatcher{{.updateDevice = [this](CDeviceInfo& device) { return m_devices.Renew(device); }}};
    CUserData m_users{m_database};
    CContactsData m_contacts{m_database};
    ApplicationServices m_services{m_database, m_ftpLocations, m_sheetSizes, m_devices, {}, false, false, &m_dispatcher,
                                   &m_users, &m_contacts};
    std::unique_ptr<CLogFile> m_log;
    std::unique_ptr<DesktopOperatorWindows> m_operatorWindows;
    std::unique_ptr<InstanceLink> m_instance;
    std::vector<std::vector<std::string>> m_handedOver;  // while the window isn't there yet
    std::unique_ptr<CDVMainFrame> m_frame;
    WaitEvent m_logReady{true}, m_listsReady{true}, m_devicesReady{true};
    std::jthread m_logOpener, m_worker, m_memoryKeeper;
};
