/*
 * Shows the client settings as a grid of rows and writes them back when the operator accepts.
 * LoadSettings fills the grid from ClientSettings() and the values in m_loaded, which are matched
 * by position. SaveSettings gathers the rows again and passes them on together with m_loaded. A
 * value left empty travels as kLeaveEmpty, which MakeItem and ShownValue translate to and from an
 * empty row.
 */
#include "windows/workorders/client_settings_editor.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/page_area.h"
#include "windows/controls/property_items.h"
#include "workorders/client_settings.h"

namespace {

constexpr char kNote[] =
    "Note:- Creation of the drop down list items require manual editing of DravikSettings.ini file.\n"
    "(Projects List, Reason List, Binding List, Shipping List).\n"
    "Use ITEM1 =value, ITEM2=value etc... to create list items";

std::unique_ptr<PropertyItem> MakeItem(const ClientSetting& setting, const std::string& shown) {
    const QString value = QString::fromStdString(shown);
    std::unique_ptr<PropertyItem> item;
    if (setting.kind == ClientSetting::kChoice) {
        // The empty choice comes first. removeDuplicates keeps the first of equal texts, so a
        // choice that is itself shown as kLeaveEmpty doesn't appear twice.
        QStringList choices{kLeaveEmpty};
        for (const auto& choice : setting.choices) choices << choice.shown;
        choices.removeDuplicates();
        return std::make_unique<PropertyItemList>(setting.key, choices, value);
    }
    if (setting.kind == ClientSetting::kFile || setting.kind == ClientSetting::kFolder)
        item = std::make_unique<CCustomItemFileBox>(setting.key, true, setting.kind == ClientSetting::kFile);
    else
        item = std::make_unique<PropertyItem>(setting.key);
    if (setting.kind == ClientSetting::kSecret) item->SetSecret();
    item->SetEmptyText(kLeaveEmpty);
    // The marker is given as the empty text and not as a value, so ShownValue finds the row empty
    // and gives the marker back.
    if (shown != kLeaveEmpty) item->SetValue(value);
    return item;
}

/// As LoadClientSettings gives it.
std::string ShownValue(const PropertyItem& item) {
    return item.Value().isEmpty() ? kLeaveEmpty : item.Value().toStdString();
}

}  // namespace

CClientSettingsEditor::CClientSettingsEditor(QWidget* parent)
    : QDialog(parent), m_path(ClientSettingsPath()), m_grid(new PropertyGrid) {
    setWindowTitle("Dravik Client Workstation Settings Editor");
    m_grid->ShowDescription(true);
    m_grid->SetDivider(30);
    m_grid->setMinimumSize(300, 100);
    auto* path = new QLabel(QString::fromStdString(m_path));
    path->setTextFormat(Qt::PlainText);
    path->setTextInteractionFlags(Qt::TextSelectableByMouse);
    path->setWordWrap(true);
    auto* note = new QLabel(kNote);
    note->setWordWrap(true);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(path);
    all->addWidget(m_grid, 1);
    all->addWidget(note);
    all->addWidget(buttons);
    GiveMnemonics(*this);
    LoadSettings(m_path);
    FitToScreen(*this, {680, 620});
}

void CClientSettingsEditor::LoadSettings(const std::string& path) {
    m_grid->Clear();
    m_loaded = LoadClientSettings(path);
    std::string category;
    int number = -1, row = 0;
    for (const ClientSetting& setting : ClientSettings()) {
        // A heading begins when the category changes, so settings of one category must stand
        // together: A, B, A would give three headings.
        if (category != setting.category)
            number = m_grid->AddCategory(QString::fromStdString(category = setting.category));
        // The increment turns row from an index into the number that GetRowDescription takes: the
        // first setting reads m_loaded[0] and then asks for row 1.
        const std::string& shown = m_loaded[static_cast<size_t>(row++)];
        m_grid->AddItem(number, MakeItem(setting, shown))
            ->SetDescription(QString::fromStdString(GetRowDescription(row)));
    }
}

bool CClientSettingsEditor::SaveSettings(const std::string& path) {
    std::vector<std::string> shown;
    // Relies on the grid giving its items in the order LoadSettings added them, since m_loaded is
    // in that order too.
    for (const PropertyItem* item : m_grid->Items()) shown.push_back(ShownValue(*item));
    const Status saved = SaveClientSettings(path, m_loaded, shown);
    if (!saved) AskOperator(kBoxOk | kBoxError, saved.Failure().text);
    return bool(saved);
}

std::string CClientSettingsEditor::GetItemValue(const std::string& key) const {
    const PropertyItem* item = m_grid->FindItem(QString::fromStdString(key));
    for (const ClientSetting& setting : ClientSettings())
        if (item && key == setting.key) return StoredClientValue(setting, ShownValue(*item));
    return {};
}

std::string CClientSettingsEditor::GetRowDescription(int row) {
    const auto settings = ClientSettings();
    // Rows count from 1, so row 1 is settings[0]; 0 or a number past the end gives an empty text.
    if (row < 1 || row > int(settings.size())) return {};
    return LoadResString(settings[static_cast<size_t>(row - 1)].description);
}

void CClientSettingsEditor::accept() {
    m_grid->View()->setFocus();  // ends the editing of a row
    // A failed save leaves the window open with what was entered.
    if (SaveSettings(m_path)) QDialog::accept();
}
