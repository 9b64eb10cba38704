/*
 * Shows the accounting settings as a form and hands them back to the manager as one whole. The
 * constructor builds the form and, given a manager, fills it from a copy of its settings; the
 * manager hears of nothing until accept() has found both server fields filled. Settings are texts,
 * so the TextOf() overloads turn a control into the text to be stored, and ShowSettings() goes the
 * other way.
 */
#include "companions/tallytrack/settings_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include "companions/tallytrack/manager.h"
#include "core/operator.h"
#include "windows/controls/dialog_parts.h"

namespace {

constexpr char kVersion[] = "3. 5. 1. 1";

// Blanks at both ends are cut, so an entry of blanks alone counts as empty in accept().
std::string TextOf(const QLineEdit& edit) { return edit.text().trimmed().toStdString(); }
std::string TextOf(const QCheckBox& box) { return box.isChecked() ? "1" : "0"; }

// The controls come without a parent; the layout hands them to the group box, which then owns
// them.
QGroupBox* Group(const QString& title, std::initializer_list<QWidget*> controls) {
    auto* group = new QGroupBox(title);
    auto* layout = new QVBoxLayout(group);
    for (QWidget* control : controls) layout->addWidget(control);
    return group;
}

}  // namespace

CTelloxSettingsDlg::CTelloxSettingsDlg(std::shared_ptr<CTelloxSTManager> manager, QWidget* parent)
    : QDialog(parent),
      m_manager(std::move(manager)),
      m_server(new QLineEdit),
      m_port(new QLineEdit),
      m_job(new QRadioButton("Job")),
      m_file(new QRadioButton("File")),
      m_prints(new QCheckBox("PRINT Jobs")),
      m_rips(new QCheckBox("RIP Jobs")),
      m_scans(new QCheckBox("SCAN Jobs")),
      m_popup(new QCheckBox("If Project Information is missing")) {
    setWindowTitle("Tellox Dravik Integration Settings");
    auto* server = new QGroupBox("Tellox Communication server details");
    auto* fields = new QFormLayout(server);
    m_server->setMinimumWidth(220);
    m_port->setFixedWidth(90);
    fields->addRow("Server Address", m_server);
    fields->addRow("Server Port", m_port);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    // accept() is virtual, so this connection reaches the override below and its checks.
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    buttons->button(QDialogButtonBox::Save)->setDefault(true);

    auto* all = new QVBoxLayout(this);
    all->addWidget(new QLabel(m_manager ? QString("Version  ") + kVersion : "Version"));
    all->addWidget(server);
    // Radio buttons with the same parent exclude each other, so sharing this group box is what
    // makes the two alternatives.
    all->addWidget(Group("Build Activity for each", {m_job, m_file}));
    all->addWidget(Group("Track the following jobs", {m_prints, m_rips, m_scans}));
    all->addWidget(Group("Send Billing Popup", {m_popup}));
    all->addWidget(buttons);
    GiveMnemonics(*this);
    if (m_manager) ShowSettings();
}

void CTelloxSettingsDlg::ShowSettings() {
    const TelloxSettings settings = m_manager->Settings();
    m_server->setText(QString::fromStdString(settings.server));
    // With the old address selected, the first key typed replaces it.
    m_server->selectAll();
    m_port->setText(QString::fromStdString(settings.port));
    (settings.ForEachFile() ? m_file : m_job)->setChecked(true);
    // Only the exact text "1" is shown as on. Another text, such as "yes", appears unchecked and
    // becomes "0" with the next save.
    m_prints->setChecked(settings.trackPrints == "1");
    m_rips->setChecked(settings.trackRips == "1");
    m_scans->setChecked(settings.trackScans == "1");
    m_popup->setChecked(settings.popup == "1");
}

void CTelloxSettingsDlg::accept() {
    // Returns without QDialog::accept(), so the dialog stays open and can only be cancelled.
    if (!m_manager) {
        AskOperator(kBoxOk | kBoxError, "Unexpected error occured");
        return;
    }
    // The address is looked at first, and only the first empty field is reported. The dialog stays
    // open with the cursor in that field.
    for (const auto& [edit, fault] : {std::pair(m_server, "Invalid Server Address"), {m_port, "Invalid Server Port"}}) {
        if (!TextOf(*edit).empty()) continue;
        AskOperator(kBoxOk | kBoxWarning, fault);
        edit->selectAll();
        return edit->setFocus();
    }
    // A stored grain of "0" comes up as "Job" and is saved as "1". Both mean one activity for each
    // job, since ForEachFile() asks for "2".
    if (m_manager->SaveAppSettings({.server = TextOf(*m_server),
                                    .port = TextOf(*m_port),
                                    .grain = m_job->isChecked() ? "1" : m_file->isChecked() ? "2" : "0",
                                    .trackPrints = TextOf(*m_prints),
                                    .trackRips = TextOf(*m_rips),
                                    .trackScans = TextOf(*m_scans),
                                    .popup = TextOf(*m_popup)}))
        AskOperator(kBoxOk | kBoxInformation, "Updated Successfully");
    // Reached after a failed save too, because the manager uses the new settings even then.
    QDialog::accept();
}
