#include "windows/devices/device_list_dialog.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "devices/device_table.h"
#include "devices/sending.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/printer_icon.h"
#include "windows/devices/device_list.h"
#include "windows/devices/device_wizard.h"

namespace {

constexpr int kTextTitleList = 284, kTextSelectDevice = 285, kTextWatchedModify = 286, kTextAskDelete = 287,
              kTextWatchedDelete = 288, kTextWatchedDisconnect = 289, kTextConnect = 1016, kTextDisconnect = 1017;
constexpr int kLprColumn = 1;
constexpr int kClockMilliseconds = 200;

std::string YesNo(bool yes) { return yes ? "Yes" : "No"; }

struct Column {
    int title, width;
    std::string (*text)(const CDeviceInfo& device);
};
constexpr Column kColumns[] = {
    {276, 190, [](const CDeviceInfo& d) { return d.DeviceName; }},
    {0, 45, [](const CDeviceInfo& d) { return YesNo(d.UseLPR); }},
    {277, 110, [](const CDeviceInfo& d) { return d.IPAddress; }},
    {280, 110, [](const CDeviceInfo& d) { return d.WindowsSharedPrinter; }},
    {281, 110, [](const CDeviceInfo& d) { return d.DeviceModel; }},
    {282, 70, [](const CDeviceInfo& d) { return YesNo(d.IsController); }},
};

/// C and D belong to other buttons.
QString ConnectText(int text) { return ResText(text).replace("nn", "&nn"); }

void TellToSelect() { AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextSelectDevice)); }

}  // namespace

CDeviceList::CDeviceList(ApplicationServices& services, Mode mode, QWidget* parent)
    : QDialog(parent), m_services(services), m_mode(mode) {
    setWindowTitle(ResText(kTextTitleList));
    m_list = new QTreeWidget;
    m_list->setAccessibleName(windowTitle());
    QStringList titles;
    for (const Column& column : kColumns) titles << (column.title ? ResText(column.title) : "LPR");
    m_list->setHeaderLabels(titles);
    for (int i = 0; i < titles.size(); ++i)
        m_list->setColumnWidth(i, std::max(kColumns[i].width, m_list->header()->sectionSizeHint(i)));
    m_list->header()->setMinimumSectionSize(kColumns[kLprColumn].width);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setAllColumnsShowFocus(true);
    m_list->setIconSize({24, 24});
    m_list->setMinimumSize(680, 260);
    m_news = new QLabel;

    auto* left = new QVBoxLayout;
    left->addWidget(m_list, 1);
    left->addWidget(m_news);
    auto* column = new QVBoxLayout;
    AddButtons(*column);
    auto* all = new QHBoxLayout(this);
    all->addLayout(left, 1);
    all->addLayout(column);

    connect(m_list, &QTreeWidget::itemActivated, this, [this] { Activate(); });
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, [this] { ShowConnection(); });
    connect(&m_clock, &QTimer::timeout, this, [this] {
        Refresh();
        ShowConnection();
    });
    m_clock.start(kClockMilliseconds);
    Refresh();
    ShowConnection();
}

void CDeviceList::AddButtons(QBoxLayout& column) {
    const auto add = [&](const QString& text, auto run) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);  // Enter belongs to the list
        connect(button, &QPushButton::clicked, this, run);
        column.addWidget(button);
        return button;
    };
    if (m_mode == kManage) {
        add("&Add New", [this] { AddNew(); });
        add("&Modify", [this] { Modify(); });
        add("&Delete", [this] { Delete(); });
        m_connect = add(ConnectText(kTextDisconnect), [this] { Connect(); });
        m_connect->setMinimumWidth(m_connect->sizeHint().width());
        connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut),
                &QShortcut::activated, this, [this] { Delete(); });
    }
    column.addStretch();
    add(m_mode == kManage ? "&Close" : "Cancel", [this] { reject(); });
}

void CDeviceList::Refresh(const std::string& select) {
    std::vector<DevicePtr> devices = m_services.devices.GetDeviceList();
    if (devices == m_shown && select.empty()) return;
    const DevicePtr before = Selected();
    const int place = m_list->indexOfTopLevelItem(m_list->currentItem());
    const std::string selected = !select.empty() ? select : before ? before->DeviceName : std::string();
    m_shown = std::move(devices);
    m_list->clear();
    for (const DevicePtr& device : m_shown) {
        auto* row = new QTreeWidgetItem(m_list);
        row->setIcon(0, PrinterIcon(device->PrinterType));
        int column = 0;
        for (const Column& each : kColumns) row->setText(column++, QString::fromStdString(each.text(*device)));
        row->setToolTip(0, row->text(0));  // long names may differ at their end
        if (device->DeviceName == selected) m_list->setCurrentItem(row);
    }
    // The next one after a deleted one. A list with the focus marks a row, which has to be selected then.
    if (m_list->selectedItems().isEmpty())
        m_list->setCurrentItem(
            m_list->topLevelItem(std::clamp(place, 0, std::max(m_list->topLevelItemCount() - 1, 0))));
}

DevicePtr CDeviceList::Selected() const {
    const auto rows = m_list->selectedItems();
    return rows.isEmpty() ? nullptr : m_shown.at(static_cast<size_t>(m_list->indexOfTopLevelItem(rows[0])));
}

bool CDeviceList::IsConnected(const CDeviceInfo& device) const {
    const auto controller = m_services.devices.GetDeviceInterface(device.DeviceName);
    return controller && controller->IsMonitoring() != 0;
}

bool CDeviceList::IsWatched(const CDeviceInfo& device, int text) const {
    const auto controller = m_services.devices.GetDeviceInterface(device.DeviceName);
    if (!controller || controller->GetOption() == 0) return false;
    AskOperator(kBoxOk | kBoxError, Format(LoadResString(text).c_str(), device.DeviceName.c_str()));
    return true;
}

void CDeviceList::ShowConnection() {
    const DevicePtr device = Selected();
    const bool connecting = device && m_services.devices.IsConnecting(device->DeviceName);
    std::string news = device ? m_services.devices.GetConnectionFailure(device->DeviceName) : "";
    if (connecting) news = "Connecting to " + device->DeviceName + "...";
    else if (const Status takesJobs = device ? TakesJobs(*device, *SystemSpooler().Printers()) : Status(); !takesJobs)
        news = takesJobs.Failure().text + (news.empty() ? "" : "\n") + news;
    m_news->setText(QString::fromStdString(news));
    if (!m_connect) return;
    const bool enabled = device && device->IsController && device->Enabled;
    m_connect->setEnabled(enabled);
    m_connect->setText(ConnectText(enabled && (connecting || IsConnected(*device)) ? kTextDisconnect : kTextConnect));
}

void CDeviceList::Activate() {
    if (m_mode == kManage) return Modify();
    const DevicePtr device = Selected();
    if (!device) return;
    m_chosen = device->DeviceName;
    accept();
}

void CDeviceList::AddNew() {
    if (const std::string name = AddNewDevice(m_services, this); !name.empty()) Refresh(name);
}

void CDeviceList::Modify() {
    const DevicePtr device = Selected();
    if (!device) return TellToSelect();
    if (IsWatched(*device, kTextWatchedModify)) return;
    const auto changed = RunDeviceWizard(m_services.database, device.get(), this);
    if (!changed || !m_services.devices.UpdateDevice(*changed)) return;
    m_services.devices.Reconnect(changed->DeviceName, changed->Enabled);
    Refresh(changed->DeviceName);
}

void CDeviceList::Delete() {
    const DevicePtr device = Selected();
    if (!device) return TellToSelect();
    if (AskOperator(kBoxYesNo | kBoxQuestion | kBoxDefault2,
                    LoadResString(kTextAskDelete) + "\n" + device->DeviceName) != kAnswerYes)
        return;
    if (IsWatched(*device, kTextWatchedDelete)) return;
    if (const Status deleted = DeleteDeviceRecord(m_services.database, *device); !deleted) {
        AskOperator(kBoxOk | kBoxError,
                    device->DeviceName + " could not be deleted from the database.\n" + deleted.Failure().text);
        return;
    }
    m_services.devices.RemoveDevice(device->DeviceName);
    m_services.devices.Reconnect(device->DeviceName, false);
    Refresh();
}

void CDeviceList::Connect() {
    const DevicePtr device = Selected();
    if (!device || !device->Enabled) return;
    const bool connected = IsConnected(*device) || m_services.devices.IsConnecting(device->DeviceName);
    if (connected && IsWatched(*device, kTextWatchedDisconnect)) return;
    m_services.devices.Reconnect(device->DeviceName, !connected);
    m_connect->setEnabled(false);  // until the clock finds out how it goes
}
