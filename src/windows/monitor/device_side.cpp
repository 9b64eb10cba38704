/*
 * Joins the monitor view to one printer at a time and lets go of it again. Connecting takes the
 * device it is given or asks the operator for one, then builds a DeviceConnection whose callback
 * hands reports to ShowDevice. That method fills the panel and the printer's job list, which
 * disconnecting empties.
 */
#include <QPointer>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/devices/device_list.h"
#include "windows/monitor/device_panel.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"

namespace {

constexpr int kTextNotConnected = 405;
constexpr int kBoxMilliseconds = 5000;

}  // namespace

void CPrintMonitorView::ConnectDevice(DevicePtr device) {
    CDeviceManager& devices = m_frame.Services().devices;
    const bool isChosen = !device;
    if (isChosen) {
        const QPointer<CPrintMonitorView> self(this);
        device = devices.FindDeviceByName(ChooseDevice(m_frame.Services(), this));
        // While the operator chooses, the view may be destroyed or get a device in another way.
        // The guard is tested before m_device, since a member of a destroyed view must not be
        // read.
        if (!device || !self || m_device) return;
    }
    m_device = device;
    if (m_watch) m_watch->waitsForPrinter = false;
    const std::string printerFile = m_watch ? QueuePrinterFile(m_watch->work->Queue()) : std::string();
    m_connection = std::make_unique<DeviceConnection>(devices, *device, printerFile,
                                                      [this](const DeviceReport& report) { ShowDevice(report); });
    ShowTitles();
    if (m_connection->IsConnected()) return;
    const std::string text = LoadResString(kTextNotConnected) + " " + device->DeviceName;
    // A queue's jobs go on without an answer.
    if (isChosen) TimedMessageBox(kBoxOk | kBoxError, text, "Dravik", kBoxMilliseconds);
    else if (device->IsController) Tell(text);
}

bool CPrintMonitorView::DisconnectDevice() {
    if (!m_device) return false;
    // Goes before the lists are cleared, because its callback is what fills them.
    m_connection.reset();
    m_device.reset();
    m_printerJobs->DeleteAllItems();
    m_panel->Clear();
    ShowTitles();
    return true;
}

void CPrintMonitorView::ShowDevice(const DeviceReport& report) {
    // A part that is missing from the report leaves what is shown as it was. Inks are refreshed
    // together with the media.
    if (report.media) {
        m_panel->ShowRolls(RollLines(m_connection->Device(), *report.media));
        m_panel->ShowInks(InkText(report.inks));
    }
    if (report.states) m_panel->ShowStates(report.states->first, report.states->second);
    if (report.jobs) m_printerJobs->ShowJobs(*report.jobs);
}
