/*
 * Asks for the name of a set and writes it straight into the caller's set, which must outlive the
 * dialog. OK reaches the accept() below because QDialog::accept is virtual; it either shows what
 * is missing and stays open, or stores the name and closes.
 */
#include "windows/workorders/set_info_dialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "core/operator.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"

CSetInfoDlg::CSetInfoDlg(_tagMOSectionInfo& set, QWidget* parent) : QDialog(parent), m_set(set) {
    setWindowTitle("New SetInfo");
    m_name = new QLineEdit(QString::fromStdString(set.Name));
    m_name->setMinimumWidth(320);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText("Save Set");
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* form = new QFormLayout(this);
    form->addRow(FieldLabel("Set Name", m_name), m_name);
    form->addRow(buttons);
    GiveMnemonics(*this);
}

void CSetInfoDlg::accept() {
    const std::string name = TrimBlanks(m_name->text().toStdString());
    // The dialog has no field for the media, so they must be chosen before it opens; with one out
    // of range, OK can't succeed.
    const auto isMedia = [](int media) { return media >= kJobMediaBond && media <= kJobMediaFilm; };
    const char* missing = name.empty()               ? "Please enter set name"
                          : !isMedia(m_set.LargeMedia) ? "Please select Large Media"
                          : !isMedia(m_set.SmallMedia) ? "Please small Large Media"
                                                       : nullptr;
    if (missing) {
        AskOperator(kBoxOk | kBoxWarning, missing);
        return;
    }
    // Stored after the checks, so Cancel or a refused name leaves the old one.
    m_set.Name = CutText(name, kSetNameLength);
    QDialog::accept();
}
