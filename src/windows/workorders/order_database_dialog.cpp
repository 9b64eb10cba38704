/*
 * Shows the four database texts in line edits, checks on Save that none is empty, and lets the
 * caller read them back with Entered(). The constructor only copies the texts into the edits, and
 * nothing is stored here.
 */
#include "windows/workorders/order_database_dialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>

#include "core/strings.h"
#include "windows/controls/dialog_parts.h"

CRaveloOptionsDlg::CRaveloOptionsDlg(const _tagDVRVLibInitInfo& database, QWidget* parent) : QDialog(parent) {
    setWindowTitle("Ravelo Database Settings");
    auto* group = new QGroupBox("Ravelo settings");
    auto* form = new QFormLayout(group);
    const auto add = [&](const char* label, const std::string& text) {
        auto* edit = new QLineEdit(QString::fromStdString(text));
        edit->setMinimumWidth(260);
        form->addRow(label, edit);
        return edit;
    };
    m_name = add("Database Name", database.strDatabase);
    m_server = add("Database Server", database.strServer);
    m_password = add("Database Password", database.strPassword);
    m_password->setEchoMode(QLineEdit::Password);
    m_user = add("Database User", database.strUser);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { accept(); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(group);
    all->addWidget(buttons);
    GiveMnemonics(*this);
}

_tagDVRVLibInitInfo CRaveloOptionsDlg::Entered() const {
    const auto text = [](const QLineEdit* edit) { return edit->text().toStdString(); };
    // The braces fill by position: name, user, password, server, which isn't the order of the
    // form. Two swapped entries would still compile, since all four are strings.
    return {text(m_name), text(m_user), text(m_password), text(m_server)};
}

void CRaveloOptionsDlg::accept() {
    // The order decides which gap is reported, one for each Save: with server and password both
    // empty, 521 for the password comes first, though the server stands above it on the form.
    const std::pair<QLineEdit*, int> needed[] = {{m_name, 520}, {m_password, 521}, {m_server, 522}, {m_user, 523}};
    for (const auto& [edit, text] : needed)
        if (edit->text().isEmpty()) {
            Refuse(edit, LoadResString(text));
            return;
        }
    QDialog::accept();
}
