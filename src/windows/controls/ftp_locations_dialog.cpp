/*
 * Lists the stored FTP locations and lets the operator add, change or delete them, using a second
 * dialog to edit a single location. The rows hold only texts and an id, so Modify and Delete first
 * fetch the selected location from m_locations again, and Fill rebuilds the rows after a change.
 * The edit dialog knows nothing of the list: it passes what was entered to the store function it
 * was given and closes with OK only when that returns true. After a failed store the entries
 * therefore stay on screen for another try.
 */
#include "windows/controls/ftp_locations_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "windows/controls/dialog_parts.h"

namespace {

constexpr int kTextAddress = 290, kTextUser = 291, kTextFolder = 292, kTextSelectToModify = 293,
              kTextAskDelete = 294, kTextSelectToDelete = 295, kTextModifyTitle = 326, kTextAddTitle = 327,
              kTextSave = 32858, kTextAdd = 32859, kTextMenuNew = 882, kTextMenuModify = 883, kTextMenuDelete = 884;

}  // namespace

CFtpLocationsDlg::CFtpLocationsDlg(CFtpLocationList& locations, QWidget* parent)
    : QDialog(parent), m_locations(locations) {
    setWindowTitle("Configure FTP Locations");
    m_list = new QTreeWidget;
    m_list->setHeaderLabels({ResText(kTextName), ResText(kTextAddress), ResText(kTextUser), ResText(kTextFolder)});
    m_list->setRootIsDecorated(false);
    m_list->setAlternatingRowColors(true);
    m_list->setAllColumnsShowFocus(true);
    m_list->setUniformRowHeights(true);
    m_list->setMinimumSize(600, 220);
    m_list->setColumnWidth(0, 140);
    m_list->setColumnWidth(1, 180);
    m_list->setColumnWidth(2, 110);
    m_list->setContextMenuPolicy(Qt::CustomContextMenu);

    auto* column = new QVBoxLayout;
    // The buttons stand in the order of these calls. The captured references serve only while the
    // constructor runs; each click handler is copied into its connection.
    const auto add = [&](const QString& text, auto run) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);  // Enter belongs to the list
        connect(button, &QPushButton::clicked, this, run);
        column->addWidget(button);
    };
    add("&New...", [this] { New(); });
    add("&Modify...", [this] { Modify(); });
    add("&Delete", [this] { Delete(); });
    column->addStretch();
    add("&Close", [this] { accept(); });
    auto* all = new QHBoxLayout(this);
    all->addWidget(m_list, 1);
    all->addLayout(column);

    connect(m_list, &QTreeWidget::itemActivated, this, [this] { Modify(); });
    // WidgetShortcut limits the Delete key to the time when the list itself has the focus.
    connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { Delete(); });
    connect(m_list, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        QMenu menu;
        menu.addAction(ResText(kTextMenuNew), this, [this] { New(); });
        menu.addAction(ResText(kTextMenuModify), this, [this] { Modify(); });
        menu.addAction(ResText(kTextMenuDelete), this, [this] { Delete(); });
        // The position comes in viewport coordinates, which begin below the header; mapped from
        // m_list itself, the menu would open too high.
        menu.exec(m_list->viewport()->mapToGlobal(at));
    });
    Fill(0);
}

// Clearing the rows also drops the selection, so callers name the id to select again. They pass 0
// when no row is to be selected.
void CFtpLocationsDlg::Fill(int selectedId) {
    m_list->clear();
    for (const FtpLocationPtr& location : m_locations.GetLocations()) {
        auto* row = new QTreeWidgetItem(m_list);
        int column = 0;
        // These texts must keep the order of the header labels set in the constructor.
        for (const std::string& text :
             {location->LocationName, location->FtpAddress, location->FtpUserName, location->FtpFolder})
            row->setText(column++, QString::fromStdString(text));
        // Selected() reads the id back from this same column and role; change them together.
        row->setData(0, Qt::UserRole, location->LocationID);
        if (location->LocationID == selectedId) m_list->setCurrentItem(row);
    }
}

FtpLocationPtr CFtpLocationsDlg::Selected() const {
    const auto rows = m_list->selectedItems();
    return rows.isEmpty() ? nullptr : m_locations.FindById(rows[0]->data(0, Qt::UserRole).toInt());
}

void CFtpLocationsDlg::New() {
    const auto store = [this](const _tagFTPLocation& location) {
        // The result decides whether the edit dialog closes: false, after the message, keeps it
        // open.
        if (m_locations.Add(location, false)) return true;
        AskOperator(kBoxOk | kBoxError, "failed to add ftp location");
        return false;
    };
    if (CNewFtpLocationDlg(nullptr, store, this).exec() != QDialog::Accepted) return;
    const auto all = m_locations.GetLocations();
    // The last location is taken for the one just added, which relies on Add putting it at the
    // end. The test for empty is needed because back() on an empty container is undefined.
    Fill(all.empty() ? 0 : all.back()->LocationID);
}

void CFtpLocationsDlg::Modify() {
    const FtpLocationPtr edited = Selected();
    if (!edited) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextSelectToModify));
        return;
    }
    const auto store = [this](const _tagFTPLocation& location) {
        if (m_locations.Update(location, false)) return true;
        AskOperator(kBoxOk | kBoxError, "failed to modify ftp location");
        return false;
    };
    // The dialog edits its own copy, and edited is held until it has closed, so that the id is at
    // hand to select the same row again.
    if (CNewFtpLocationDlg(edited.get(), store, this).exec() == QDialog::Accepted) Fill(edited->LocationID);
}

void CFtpLocationsDlg::Delete() {
    const FtpLocationPtr location = Selected();
    if (!location) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextSelectToDelete));
        return;
    }
    // Any answer but Yes leaves the location and the rows as they are.
    if (AskOperator(kBoxYesNo | kBoxDefault2 | kBoxInformation, LoadResString(kTextAskDelete)) != kAnswerYes) return;
    if (!m_locations.Delete(*location)) AskOperator(kBoxOk | kBoxError, "failed to delete ftp location");
    // Runs after a failed deletion too, so the rows show again what m_locations holds.
    Fill(0);
}

CNewFtpLocationDlg::CNewFtpLocationDlg(const _tagFTPLocation* edited, Store store, QWidget* parent)
    : QDialog(parent), m_location(edited ? *edited : _tagFTPLocation{}), m_store(std::move(store)) {
    setWindowTitle(ResText(edited ? kTextModifyTitle : kTextAddTitle));
    auto* group = new QGroupBox("FTP Profile");
    auto* form = new QFormLayout(group);
    const auto add = [&](const QString& label, const std::string& text) {
        auto* edit = new QLineEdit(QString::fromStdString(text));
        edit->setMinimumWidth(280);
        form->addRow(label, edit);
        return edit;
    };
    m_name = add("Location Name", m_location.LocationName);
    m_address = add("Ftp/Http(s) Address", m_location.FtpAddress);
    m_user = add("User Name", m_location.FtpUserName);
    m_password = add("Password", m_location.FtpPassword);
    m_password->setEchoMode(QLineEdit::Password);
    m_folder = add("FTP Folder", m_location.FtpFolder);
    m_passive = new QCheckBox("Use Passive Mode");
    // Only exactly 1 ticks the box. A stored 2 would show as unticked and go to the store as 0 on
    // OK.
    m_passive->setChecked(m_location.IsPassive == 1);
    form->addRow(QString(), m_passive);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText(ResText(edited ? kTextSave : kTextAdd));
    // accept is virtual, so OK reaches the override below although QDialog is named here.
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(group);
    all->addWidget(buttons);
    GiveMnemonics(*this);
    m_name->selectAll();
}

void CNewFtpLocationDlg::accept() {
    // Starting from m_location carries along the LocationID and whatever else the form has no
    // field for.
    _tagFTPLocation entered = m_location;
    entered.LocationName = m_name->text().toStdString();
    entered.FtpAddress = m_address->text().toStdString();
    entered.FtpUserName = m_user->text().toStdString();
    entered.FtpPassword = m_password->text().toStdString();
    entered.FtpFolder = m_folder->text().toStdString();
    entered.IsPassive = m_passive->isChecked() ? 1 : 0;
    if (m_store(entered)) QDialog::accept();
}
