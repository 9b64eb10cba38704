#include "windows/monitor/queue_selection_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/text.h"
#include "queues/queue_library.h"
#include "windows/controls/combo_box.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/printer_icon.h"
#include "windows/monitor/dispatch_item.h"
#include "windows/sendto/history_combo.h"
#include "windows/sendto/queue_commands.h"

namespace {

constexpr int kTextInvalidQueue = 345, kTextForce = 346, kTextInvalidPath = 347, kTextNeedsDevice = 348;

}  // namespace

DevicePtr FindQueuePrinter(const CQueueInfo& queue, const std::vector<DevicePtr>& devices) {
    const std::string& address = queue.descriptor.directPrinter;
    const auto fits = [&](const DevicePtr& device) {
        return address.empty() ? device->DeviceName == queue.options.printerName : device->IPAddress == address;
    };
    const auto found = std::find_if(devices.rbegin(), devices.rend(), fits);
    return found == devices.rend() ? nullptr : *found;
}

CQueueSelectionDlg::CQueueSelectionDlg(CQueueInfo& queue, std::vector<DevicePtr> devices, QWidget* parent)
    : QDialog(parent), m_queue(queue), m_devices(std::move(devices)) {
    setWindowTitle("Select Queue for Monitoring");
    m_files = new CHistoryWideCombo(kQueueHistory);
    m_files->setMinimumWidth(fontMetrics().horizontalAdvance('0') * 50);
    auto* browse = BrowseButton("Choose a queue file");
    m_printers = new CComboBoxBold;
    for (const DevicePtr& device : m_devices) {
        m_printers->addItem(QString::fromStdString(device->DeviceName));
        m_printers->SetItemIcon(m_printers->count() - 1, PrinterIcon(device->PrinterType));
    }
    m_printers->setCurrentIndex(-1);
    m_forceBox = new QCheckBox("Force Monitoring");
    auto* buttons = new QDialogButtonBox;
    buttons->addButton("Monitor Queue", QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(QDialogButtonBox::Cancel);

    auto* grid = new QGridLayout(this);
    grid->addWidget(FieldLabel("Queue File Path", m_files), 0, 0);
    grid->addWidget(m_files, 0, 1);
    grid->addWidget(browse, 0, 2);
    grid->addWidget(FieldLabel("Select Print Device", m_printers), 1, 0);
    grid->addWidget(m_printers, 1, 1);
    grid->addWidget(m_forceBox, 2, 1);
    grid->addWidget(buttons, 3, 0, 1, 3);
    grid->setColumnStretch(1, 1);
    GiveMnemonics(*this);

    connect(browse, &QPushButton::clicked, this, [this] {
        const std::string file = ChooseQueueFile(this);
        if (file.empty()) return;
        m_files->Choose(file);
        m_operatorChose = false;
        LoadQueue();
    });
    connect(m_files, &QComboBox::activated, this, [this] {  // the printer was that of another queue
        m_operatorChose = false;
        m_printers->setCurrentIndex(-1);
    });
    connect(m_printers, &QComboBox::activated, this, [this] { m_operatorChose = true; });
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

std::string CQueueSelectionDlg::GetSelectedQueue() const { return m_files->Text(); }

DevicePtr CQueueSelectionDlg::ChosenDevice() const {
    const int at = m_printers->currentIndex();
    return at < 0 ? nullptr : m_devices[static_cast<size_t>(at)];
}

bool CQueueSelectionDlg::LoadQueue() {
    if (GetSelectedQueue().empty()) return Refuse(m_files, LoadResString(kTextInvalidPath));
    if (!GetQueueInfo(GetSelectedQueue(), m_queue))
        return Refuse(m_files, Format(LoadResString(kTextInvalidQueue).c_str(), GetLastQueueError().c_str()));
    if (m_operatorChose) return true;
    const auto printer = std::ranges::find(m_devices, FindQueuePrinter(m_queue, m_devices));
    // That of a queue which was looked at before doesn't stay.
    m_printers->setCurrentIndex(printer == m_devices.end() ? -1 : static_cast<int>(printer - m_devices.begin()));
    return true;
}

bool CQueueSelectionDlg::ValidateQueue() {
    if (m_queue.descriptor.type == kQueueDirect && GoesToPrinter(m_queue.options) && !ChosenDevice())
        return Refuse(m_printers, LoadResString(kTextNeedsDevice));
    m_force = m_forceBox->isChecked();
    std::string monitor;
    if (m_force || !DoesQueueIsMonitoringByAnyOne(GetSelectedQueue(), monitor)) return true;
    m_force = AskOperator(kBoxYesNo | kBoxQuestion, monitor + LoadResString(kTextForce)) == kAnswerYes;
    return m_force;
}

void CQueueSelectionDlg::accept() {
    // A typed path counts as chosen once its box was left, and that clears the printer.
    if (QWidget* keyboard = focusWidget()) {
        keyboard->clearFocus();
        keyboard->setFocus();
    }
    if (!LoadQueue() || !ValidateQueue()) return;
    m_files->Remember();
    QDialog::accept();
}
