#include "windows/sendto/queue_wizard_pages.h"

#include <unistd.h>

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include "core/strings.h"
#include "core/typed_path.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/print/spooler.h"
#include "platform/text.h"
#include "queues/queue_route.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"
#include "windows/sendto/send_to_page.h"

namespace {

constexpr int kTextQueue = 404, kTextInvalidPath = 347, kTextInvalidPassword = 539;

QString Text(const std::string& text) { return QString::fromStdString(text); }

QString DescribeDestination(const QueueOptions& options) {
    switch (options.destinationKind) {
        case kDispatchPrint: return "Send to Printer\n" + Text(options.printerName);
        case kDispatchQueue: return "Send to Queue\n" + Text(options.queueFile);
        case kDispatchKestrinFolder: return "Send to Third Party Queue\n" + Text(options.kestrinFolder);
        case kDispatchToFile: return "Send to File\n" + Text(options.outputFolder);
        case kDispatchFtp: return "Send to Ftp\n" + Text(options.ftpAddress);
        default: return "--Queue Destination Not Set--";
    }
}

/// The field can be used while the box is ticked, and is emptied with the tick.
template <class Field>
void Follow(QCheckBox* box, Field* field, QWidget* button = nullptr) {
    const auto enable = [field, button](bool on) {
        field->setEnabled(on);
        if (button) button->setEnabled(on);
    };
    enable(false);
    QObject::connect(box, &QCheckBox::toggled, field, enable);
    QObject::connect(box, &QCheckBox::clicked, field, [field](bool on) {
        if constexpr (std::is_same_v<Field, QLineEdit>) {
            if (!on) field->clear();
        } else {
            if (!on) field->setCurrentIndex(0);
        }
        if (on) field->setFocus();
    });
}

QPushButton* FolderButton(QWidget* page, QLineEdit* edit, const char* title) {
    auto* button = BrowseButton(title);
    QObject::connect(button, &QPushButton::clicked, edit, [page, edit, title] {
        std::string folder;
        if (BrowseForFolder(folder, title, page, edit->text().toStdString())) edit->setText(Text(folder));
    });
    return button;
}

}  // namespace

CQueueWizardSheet::CQueueWizardSheet(CQueueWizManager& wizard, QWidget* owner)
    : CDVTPropertySheet(Kind::Wizard, ResText(kTextQueue), owner), manager(wizard) {
    AddPage(new CQWizStartPage(*this));
    AddPage(new CQueuePermissionsPage(*this));
    AddPage(new CQueueActionPage(*this));
    AddPage(new CQueueWizFinishPage(*this));
}

QueueWizardPage::QueueWizardPage(CQueueWizardSheet& sheet, const char* subtitle, const char* icon)
    : CDVPropertyPage({}), m_sheet(sheet), m_queue(sheet.manager.Queue()), m_subtitle(subtitle), m_icon(icon) {}

void QueueWizardPage::OnSetActive() {
    const int page = m_sheet.ActivePage();
    m_sheet.SetWizardButtons(page > 0, true, false);
    m_sheet.SetHeader("Create New Queue", m_subtitle, HouseIcon(m_icon).pixmap(QSize(32, 32), devicePixelRatioF()));
    Load();
}

bool QueueWizardPage::OnWizardBack() {
    Store();
    return true;
}

bool QueueWizardPage::OnWizardNext() {
    if (!Check()) return false;
    Store();
    return true;
}

CQWizStartPage::CQWizStartPage(CQueueWizardSheet& sheet) : QueueWizardPage(sheet, "Create New Queue", "queue-add") {
    m_name = new QLineEdit;
    m_path = new QLineEdit;
    auto* browse = FolderButton(this, m_path, "Select Queue Path");
    // The queue's folder bears its name, and jobs may be waiting there.
    m_name->setReadOnly(!sheet.manager.IsNew());
    m_path->setReadOnly(!sheet.manager.IsNew());
    browse->setEnabled(sheet.manager.IsNew());
    m_type = new QButtonGroup(this);
    auto* types = new QGroupBox("Queue Type");
    auto* column = new QVBoxLayout(types);
    for (const auto& [type, name] : {std::pair{kQueueDirect, "Direct"}, {kQueueAcknowledge, "Acknowledge"}}) {
        auto* button = new QRadioButton(name);
        m_type->addButton(button, type);
        column->addWidget(button);
    }
    m_choose = new QPushButton("Set Destination");
    m_choose->setAutoDefault(false);
    m_destination = new QLabel;
    m_destination->setTextFormat(Qt::PlainText);
    m_destination->setWordWrap(true);
    connect(m_choose, &QPushButton::clicked, this, [this] { SetDestination(); });

    auto* grid = new QGridLayout(this);
    grid->addWidget(FieldLabel("Queue Name", m_name), 0, 0);
    grid->addWidget(m_name, 0, 1, 1, 2);
    grid->addWidget(FieldLabel("Queue Path", m_path), 1, 0);
    grid->addWidget(m_path, 1, 1);
    grid->addWidget(browse, 1, 2);
    grid->addWidget(types, 2, 0, 1, 3);
    grid->addWidget(m_choose, 3, 0);
    grid->addWidget(m_destination, 3, 1, 1, 2);
    grid->setColumnStretch(1, 1);
    grid->setColumnMinimumWidth(1, 320);
    grid->setRowStretch(4, 1);
}

void CQWizStartPage::Load() {
    m_name->setText(Text(m_queue.GetQueuName()));
    m_path->setText(Text(m_queue.GetQueuePath()));
    // A new queue's type is the operator's to choose.
    QAbstractButton* type = m_type->button(m_queue.descriptor.type);
    if (type && (!m_sheet.manager.IsNew() || m_stored)) type->setChecked(true);
    m_destination->setText(DescribeDestination(m_queue.options));
}

bool CQWizStartPage::Check() {
    const std::string name = m_name->text().trimmed().toStdString();
    const auto typed = ReadTypedFolder(m_path->text().toStdString());
    if (name.empty() || name.starts_with('.') || SafeComponent(name) != name)
        return Refuse(m_name, "Invalid Queue Name, Please Enter a Valid Queue Name");
    const std::string path = typed ? typed.Value() : "";
    if (path.empty() || !IsDirectory(path) || access(path.c_str(), R_OK | X_OK) != 0)
        return Refuse(m_path, LoadResString(kTextInvalidPath));
    if (m_sheet.manager.IsNew() && FileExists(JoinPath({path, name, name + ".dvq"})))
        return Refuse(m_name, JoinPath({path, name}) + ": this queue exists already.");
    if (!m_type->checkedButton() && m_queue.descriptor.type != kQueueSmart)
        return Refuse(m_type->buttons().first(), "Invalid queue type, Please select queue type");
    CQueueInfo queue = m_queue;
    queue.SetQueueName(name);
    queue.SetQueuePath(path);
    queue.options.moveJob = false;  // the page that asks for it checks it
    const Status route = CheckRoute(queue, queue.options);
    return route || Refuse(m_choose, route.Failure().text);
}

void CQWizStartPage::Store() {
    m_queue.SetQueueName(m_name->text().trimmed().toStdString());
    m_queue.SetQueuePath(ToNativePath(m_path->text().trimmed().toStdString()));
    if (m_type->checkedButton()) m_queue.descriptor.type = m_type->checkedId();
    m_stored = true;
}

void CQWizStartPage::SetDestination() {
    QueueOptions& options = m_queue.options;
    SendToRequest request;
    request.caption = "Queue Destination Options";
    request.save = true;
    request.preset = options;
    if (request.HasPreset()) request.kind = options.destinationKind;
    const auto choice = AskSendTo(m_sheet.manager.Services(), request, this);
    if (!choice) return;
    const bool accounting = options.accounting;  // the queue's own, set on the next page
    options = choice->options;
    options.accounting = accounting;
    m_destination->setText(DescribeDestination(options));
}

CQueuePermissionsPage::CQueuePermissionsPage(CQueueWizardSheet& sheet)
    : QueueWizardPage(sheet, "Set Queue Permission & Type", "lock") {
    m_usePassword = new QCheckBox("Use password to monitor queue");
    m_password = new QLineEdit;
    m_password->setEchoMode(QLineEdit::Password);
    m_password->setAccessibleName("Password");
    m_every = new QRadioButton("Every");
    m_seconds = new QLineEdit;
    m_seconds->setAccessibleName("Seconds");
    m_seconds->setMaximumWidth(80);
    m_instant = new QRadioButton("Instant");
    m_skipAccounting = new QCheckBox("Skip Accounting on this Queue");
    Follow(m_usePassword, m_password);
    connect(m_every, &QRadioButton::toggled, m_seconds, &QWidget::setEnabled);

    auto* interval = new QGroupBox("Look for new jobs");
    auto* row = new QGridLayout(interval);
    row->addWidget(m_every, 0, 0);
    row->addWidget(m_seconds, 0, 1);
    row->addWidget(new QLabel("seconds"), 0, 2);
    row->addWidget(m_instant, 1, 0);
    row->setColumnStretch(3, 1);
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_usePassword, 0, 0);
    grid->addWidget(m_password, 0, 1);
    grid->addWidget(interval, 1, 0, 1, 2);
    grid->addWidget(m_skipAccounting, 2, 0, 1, 2);
    grid->setRowStretch(3, 1);
}

void CQueuePermissionsPage::Load() {
    const QueueDescriptor& descriptor = m_queue.descriptor;
    m_usePassword->setChecked(descriptor.usePassword);
    // What is stored can't be shown; it stays when nothing is typed.
    m_password->clear();
    m_password->setPlaceholderText(descriptor.usePassword && !descriptor.password.empty() ? "unchanged" : "");
    (m_queue.options.instantMonitoring ? m_instant : m_every)->setChecked(true);
    m_seconds->setText(QString::number(m_queue.options.pollSeconds));
    m_seconds->setEnabled(m_every->isChecked());
    m_skipAccounting->setChecked(!m_queue.options.accounting);
}

bool CQueuePermissionsPage::Check() {
    const bool kept = m_queue.descriptor.usePassword && !m_queue.descriptor.password.empty();
    return !m_usePassword->isChecked() || !m_password->text().isEmpty() || kept ||
           Refuse(m_password, LoadResString(kTextInvalidPassword));
}

void CQueuePermissionsPage::Store() {
    QueueDescriptor& descriptor = m_queue.descriptor;
    descriptor.usePassword = m_usePassword->isChecked();
    if (!descriptor.usePassword || !m_password->text().isEmpty())
        descriptor.password = m_password->text().toStdString();
    descriptor.settingsFile = QueueSettingsFile(m_queue);
    m_queue.options.instantMonitoring = m_instant->isChecked();
    if (m_every->isChecked()) m_queue.options.pollSeconds = ToInt(m_seconds->text().toStdString());
    m_queue.options.accounting = !m_skipAccounting->isChecked();
}

CQueueActionPage::CQueueActionPage(CQueueWizardSheet& sheet) : QueueWizardPage(sheet, "Set Queue Action", "queue") {
    m_showDetails = new QCheckBox("Show Job Details  (do not check this option for window flashing only)");
    m_sendEmail = new QCheckBox("Send Email to");
    m_printOrder = new QCheckBox("Print Work Order (Prints to default printer if nothing is selected)");
    m_deleteJob = new QCheckBox("Delete Job From Queue");
    m_moveJob = new QCheckBox("Move Job to Folder");
    m_address = new QLineEdit;
    m_address->setAccessibleName("Email address");
    m_printer = new QComboBox;
    m_printer->setAccessibleName("Work order printer");
    m_folder = new QLineEdit;
    m_folder->setAccessibleName("Folder");
    auto* browse = FolderButton(this, m_folder, "Select queue job move folder");
    Follow(m_sendEmail, m_address);
    Follow(m_printOrder, m_printer);
    Follow(m_moveJob, m_folder, browse);

    auto* arrival = new QGroupBox("When a new job arrives in the Queue");
    auto* first = new QGridLayout(arrival);
    first->addWidget(m_showDetails, 0, 0, 1, 2);
    first->addWidget(m_sendEmail, 1, 0);
    first->addWidget(m_address, 1, 1);
    first->addWidget(m_printOrder, 2, 0, 1, 2);
    first->addWidget(m_printer, 3, 1);
    first->setColumnStretch(1, 1);
    auto* delivered = new QGroupBox("After the job is delivered");
    auto* second = new QGridLayout(delivered);
    second->addWidget(m_deleteJob, 0, 0, 1, 3);
    second->addWidget(m_moveJob, 1, 0);
    second->addWidget(m_folder, 1, 1);
    second->addWidget(browse, 1, 2);
    auto* all = new QVBoxLayout(this);
    all->addWidget(arrival);
    all->addWidget(delivered);
    all->addStretch();
}

void CQueueActionPage::Load() {
    const QueueDescriptor& descriptor = m_queue.descriptor;
    const QueueOptions& options = m_queue.options;
    m_showDetails->setChecked(options.showJobDetails);
    m_sendEmail->setChecked(descriptor.sendEmail);
    m_address->setText(Text(descriptor.emailAddress));
    m_printOrder->setChecked(options.printWorkOrder);
    m_printer->clear();
    m_printer->addItem({});
    const PicturePtr picture = SystemSpooler().Printers();
    for (const PrinterQueue& printer : picture->printers) m_printer->addItem(Text(printer.name));
    m_printer->setToolTip(Text(picture->failure));
    // One that isn't known just now stays chosen.
    const QString chosen = Text(options.workOrderPrinter);
    if (m_printer->findText(chosen) < 0) m_printer->addItem(chosen);
    m_printer->setCurrentIndex(m_printer->findText(chosen));
    m_deleteJob->setChecked(options.deleteJob);
    m_moveJob->setChecked(options.moveJob);
    m_folder->setText(Text(options.moveFolder));
}

bool CQueueActionPage::Check() {
    if (m_sendEmail->isChecked() && m_address->text().trimmed().isEmpty())
        return Refuse(m_address, "Please enter a valid email address");
    // A job moved within the queue would arrive there again.
    const auto typed = ReadTypedFolder(m_folder->text().toStdString());
    const std::string folder = typed ? typed.Value() : "", own = QueueFolder(m_queue);
    if (m_moveJob->isChecked() && (!IsDirectory(folder) || (folder + '/').starts_with(own + '/')))
        return Refuse(m_folder, "Please enter a valid destination folder");
    QueueOptions options = m_queue.options;
    options.moveJob = m_moveJob->isChecked();
    options.moveFolder = folder;
    const Status route = CheckRoute(m_queue, options);
    return route || Refuse(m_folder, route.Failure().text);
}

void CQueueActionPage::Store() {
    QueueDescriptor& descriptor = m_queue.descriptor;
    QueueOptions& options = m_queue.options;
    options.showJobDetails = m_showDetails->isChecked();
    descriptor.sendEmail = m_sendEmail->isChecked();
    descriptor.emailAddress = m_address->text().trimmed().toStdString();
    options.printWorkOrder = m_printOrder->isChecked();
    options.workOrderPrinter = m_printer->currentText().toStdString();
    options.deleteJob = m_deleteJob->isChecked();
    options.moveJob = m_moveJob->isChecked();
    options.moveFolder = ToNativePath(m_folder->text().trimmed().toStdString());
}

CQueueWizFinishPage::CQueueWizFinishPage(CQueueWizardSheet& sheet)
    : QueueWizardPage(sheet, "Click Finish to Create Queue", "done") {
    auto* column = new QVBoxLayout(this);
    column->addWidget(new QLabel(sheet.manager.IsNew() ? "Create New Queue" : "Modify Queue"));
    column->addStretch();
}

void CQueueWizFinishPage::OnSetActive() {
    QueueWizardPage::OnSetActive();
    m_sheet.SetWizardButtons(true, false, true);
}
