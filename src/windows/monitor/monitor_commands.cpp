/*
 * Keeps the toolbar's commands and those on the printer's selected job in one table, so each
 * action stands beside the test that allows it. GetCommandState looks a number up and runs its
 * test; OnCommand takes the same way and runs the action only when the test passes. The printer's
 * job menu sends its choices through OnCommand too, so a connection or selection lost while the
 * menu stood is noticed before anything runs. Commands on a printer job end in RunOnPrinterJob,
 * which relies on that test.
 */
#include <QMenu>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_families.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/device_texts.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"

struct CPrintMonitorView::Command {
    using View = CPrintMonitorView;
    int id;
    void (*run)(View& view);
    // The failure's text becomes the reason that GetCommandState gives for a disabled command.
    Status (*ready)(const View& view) = nullptr;  // null: always
};

namespace {

/// The menu of a job on the printer. The family says how many of them its printers know.
constexpr struct {
    int id, text;
} kPrinterJobMenu[] = {{kCmdAbortPrinting, 875}, {kCmdResumePrinting, 876}, {kCmdPausePrinting, 877}};

}  // namespace

std::span<const CPrintMonitorView::Command> CPrintMonitorView::Commands() {
    using V = CPrintMonitorView;
    // The connection is tested first, so without a printer the operator reads that rather than a
    // request to choose a job.
    static constexpr auto kHasPrinterJob = [](const V& v) {
        return !v.m_connection                               ? Error{"No printer is connected"}
               : v.m_printerJobs->GetFirstSelectedItem() < 0 ? Error{"Choose a job of the printer first"}
                                                             : Status();
    };
    // Static, because Commands() returns a span over it and FindCommand hands out pointers into
    // it.
    static constexpr Command kCommands[] = {
        {kCmdConnect, [](V& v) { v.ConnectDevice(nullptr); },
         [](const V& v) { return v.m_device || v.m_watch ? Error{"This window has its printer"} : Status(); }},
        {kCmdDisconnect, [](V& v) { v.DisconnectDevice(); },
         [](const V& v) { return v.m_device ? Status() : Error{"No printer is connected"}; }},
        {kCmdMonitor, [](V& v) { v.StartQueueMonitoring({}); },
         [](const V& v) { return v.m_watch ? Error{"This window has its queue"} : Status(); }},
        {kCmdStopMonitor, [](V& v) { v.StopQueueMonitoring(); },
         [](const V& v) { return v.m_watch ? Status() : Error{"No queue is monitored"}; }},
        {kCmdAbortPrinting,
         [](V& v) {
             // The row is coloured before the command is handed to the connection.
             v.m_printerJobs->SetItemTextColor(v.m_printerJobs->GetFirstSelectedItem(), -1, Qt::red);
             v.RunOnPrinterJob(&IDeviceInterface::DeleteJob, 413);
         },
         kHasPrinterJob},
        {kCmdResumePrinting, [](V& v) { v.RunOnPrinterJob(&IDeviceInterface::ReleaseJob, 415); }, kHasPrinterJob},
        {kCmdPausePrinting, [](V& v) { v.RunOnPrinterJob(&IDeviceInterface::HoldJob, 414); }, kHasPrinterJob},
    };
    // FindCommand stops at the first match, so a second entry with the same number would never
    // run.
    static_assert(HasEachNumberOnce(kCommands));
    return kCommands;
}

const CPrintMonitorView::Command* CPrintMonitorView::FindCommand(int id) {
    const auto commands = Commands();
    const auto found = std::ranges::find(commands, id, &Command::id);
    return found == commands.end() ? nullptr : &*found;
}

// No value means the number isn't in the table. A known command that can't run now gives enabled =
// false and the reason: kCmdDisconnect without a device gives "No printer is connected".
std::optional<CommandState> CPrintMonitorView::GetCommandState(int id) const {
    const Command* const command = FindCommand(id);
    if (!command) return std::nullopt;
    const Status ready = command->ready ? command->ready(*this) : Status();
    return CommandState{.enabled = static_cast<bool>(ready), .needs = ready ? "" : ready.Failure().text};
}

bool CPrintMonitorView::OnCommand(int id) {
    const auto state = GetCommandState(id);
    if (state && state->enabled) FindCommand(id)->run(*this);
    // True for a known command even when it was disabled and nothing ran.
    return state.has_value();
}

void CPrintMonitorView::ShowPrinterJobMenu(const QPoint& place, int) {
    if (!m_connection) return;
    // Relies on m_device being set whenever m_connection is.
    const int commands = FindDeviceFamily(m_device->PrinterType).jobCommands;
    QMenu menu(this);
    // The order of the table counts: jobCommands = 2 offers abort and resume but not pause. The
    // number must lie between 0 and the table's size, as first() doesn't allow more.
    for (const auto& entry : std::span(kPrinterJobMenu).first(commands))
        menu.addAction(ResText(entry.text), this, [this, id = entry.id] { OnCommand(id); });
    GiveMnemonics(menu);
    if (!menu.isEmpty()) menu.exec(place);
}

void CPrintMonitorView::RunOnPrinterJob(DeviceConnection::JobCommand command, int failureText) {
    const int row = m_printerJobs->GetFirstSelectedItem();
    // Needs a connection and a selected row, which kHasPrinterJob has tested. The failure callback
    // captures just the text's number, so it doesn't depend on this view.
    m_connection->Run(command, m_printerJobs->GetCellText(row, kPrinterJobName).toStdString(),
                      static_cast<int>(m_printerJobs->GetItemData(row)),
                      [failureText] { AskOperator(kBoxOk | kBoxError, LoadResString(failureText)); });
}
