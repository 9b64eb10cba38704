/*
 * Shows the entries of JobProperties as rows of a grid and passes on what the operator does with
 * them. UpdateFromJob takes over the records, rebuilds the rows only when another set of them is
 * needed, and lets ShowValues read the values anew. A changed value goes through the entry's set
 * function into the record, then Ask tells the job's editor, then ShowValues reads it back. m_rows
 * leads from a grid item to its entry, so it has to be filled and emptied together with the grid.
 */
#include "windows/jobsettings/property_pane.h"

#include <QActionGroup>
#include <QMenu>
#include <QToolBar>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/settings.h"
#include "core/window_messages.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/property_items.h"
#include "windows/jobsettings/job_editor_link.h"

namespace {

// Indexed by the value of PropertyCategory, so both have to keep the same order.
const char* const kCategories[] = {"Job Settings", "File Settings", "Input Strip", "Output Add"};

std::unique_ptr<PropertyItem> MakeItem(const JobProperty& property, bool metric) {
    const QString caption = QString::fromStdString(property.Caption(metric));
    QStringList choices;
    // Read once, when the row is made: choices that change later show only after the next
    // BuildCategories.
    if (property.choices)
        for (const std::string& text : property.choices()) choices << QString::fromStdString(text);
    switch (property.editor) {
        case PropertyEditor::Date: return std::make_unique<CCustomItemDateTime>(caption);
        case PropertyEditor::Order: return std::make_unique<CCustomItemUpperCase>(caption);
        case PropertyEditor::Switch: return std::make_unique<PropertyItemBool>(caption, false);
        case PropertyEditor::List:
        case PropertyEditor::FreeList:
            return std::make_unique<PropertyItemList>(caption, choices, QString(),
                                                      property.editor == PropertyEditor::FreeList);
        default: return std::make_unique<PropertyItem>(caption);
    }
}

}  // namespace

CPanePropertyGrid::CPanePropertyGrid(IMainFrame& frame) : m_frame(frame), m_grid(new PropertyGrid) {
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    auto* orders = new QActionGroup(this);
    const auto add = [&](const char* icon, const char* text, PropertyGrid::SortOrder order) {
        QAction* action = bar->addAction(HouseIcon(icon), text, this, [this, order] { m_grid->SetSortOrder(order); });
        action->setCheckable(true);
        action->setChecked(order == m_grid->GetSortOrder());
        orders->addAction(action);
    };
    add("categories", "Categorized", PropertyGrid::SortOrder::Categorized);
    add("sort-az", "Alphabetical", PropertyGrid::SortOrder::Alphabetical);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(bar);
    all->addWidget(m_grid, 1);
    m_grid->SetDivider(55);  // the captions are longer than most values
    connect(m_grid, &PropertyGrid::ValueChanged, this, &CPanePropertyGrid::OnItemValueChanged);
    // Enter sends the text to the editor as a request to rename and writes no record here.
    // ShowValues then puts the stored value back if the new one hasn't been taken.
    connect(m_grid, &PropertyGrid::EnterPressed, this, [this](PropertyItem* item) {
        Ask(kRequestRename, *m_rows.at(item), item->Value().toStdString());
        ShowValues();
    });
    connect(m_grid, &PropertyGrid::RightClicked, this, [this](PropertyItem* item, const QPoint& position) {
        // The pane is the menu's parent and would keep it until its own end; the pointer deletes
        // it once exec returns.
        const std::unique_ptr<QMenu> menu(MakeApplyMenu(item));
        if (menu) menu->exec(position);
    });
    BuildCategories();
    ShowValues();
}

void CPanePropertyGrid::UpdateFromJob(_tagJobSettings* settings, CJobFileDef* file, JobFileList*, int,
                                      const std::string&) {
    _tagJobFileInfo* record = file ? file->record.get() : nullptr;
    const bool metric = CSettingsManager().GetUnits() == 1;
    // Only whether a record is there counts, not which one: going from one job with a file to
    // another leaves the rows and changes their values.
    const bool sameRows = !settings == !m_records.job && !record == !m_records.file && metric == m_records.metric;
    const uint64_t fileId = record ? file->runtimeId : 0;
    const bool sameFile = settings == m_records.job && fileId == m_file;
    // What is being typed belongs to the records shown until now.
    if (!sameFile || !sameRows) m_grid->View()->setCurrentIndex({});
    // Not before the current index is cleared above: a value committed there still belongs to the
    // old m_records and is told to the old m_editor under the old m_file.
    if (settings != m_records.job) m_editor = {};
    m_records = {settings, record, metric};
    m_file = fileId;
    // The job stays here while another window is in front of its editor.
    if (const WindowHandle editor = FindJobEditor(m_frame, settings); editor.IsWindow()) m_editor = editor;
    if (!sameRows) BuildCategories();
    ShowValues();
    // Done for a new file or new rows only; on each refresh it would take the selection from the
    // row in use.
    if (record && (!sameFile || !sameRows))
        for (const auto& [item, property] : m_rows)
            if (property->editor == PropertyEditor::Order) m_grid->SelectItem(item);
}

/// Without a job the empty rows of everything.
bool CPanePropertyGrid::HasRow(const JobProperty& property) const {
    if (!m_records.job && !m_records.file) return property.withoutJob != nullptr;
    // A row of a file thus exists only while m_records.file does, and its get function finds a
    // record to read.
    return property.category == PropertyCategory::JobSettings ? m_records.job != nullptr : m_records.file != nullptr;
}

void CPanePropertyGrid::BuildCategories() {
    m_rows.clear();
    m_grid->Clear();
    std::map<PropertyCategory, int> categories;
    for (const JobProperty& property : JobProperties()) {
        if (!HasRow(property)) continue;
        // try_emplace finds the category or adds it with 0, which the result of AddCategory
        // replaces at once; a category comes where its first property does.
        const auto [category, isNew] = categories.try_emplace(property.category);
        const bool expanded =
            m_records.job || m_records.file ? property.category <= PropertyCategory::FileSettings : false;
        if (isNew) category->second = m_grid->AddCategory(kCategories[static_cast<int>(property.category)], expanded);
        m_rows[m_grid->AddItem(category->second, MakeItem(property, m_records.metric))] = &property;
    }
}

void CPanePropertyGrid::ShowValues() {
    const bool empty = !m_records.job && !m_records.file;
    for (const auto& [item, property] : m_rows) {
        // withoutJob isn't null here, as HasRow leaves such entries out while there is no record.
        const QString value = QString::fromStdString(empty ? property->withoutJob : property->get(m_records));
        // Without an editor to tell of it, no value can be changed.
        const bool readOnly = empty || property->IsReadOnly() || !m_editor.IsWindow();
        if (value != item->Value()) item->SetValue(value);
        if (readOnly != item->IsReadOnly()) item->SetReadOnly(readOnly);
    }
}

void CPanePropertyGrid::OnItemValueChanged(PropertyItem* item) {
    const JobProperty& property = *m_rows.at(item);
    if (property.set) {
        const Status set = property.set(m_records, item->Value().toStdString());
        Ask(kRequestSettingChanged, property);
        if (!set) AskOperator(kBoxOk | kBoxWarning, property.Caption(m_records.metric) + "\n" + set.Failure().text);
    }
    ShowValues();  // as they are stored
}

void CPanePropertyGrid::Ask(int request, const JobProperty& property, const std::string& value) {
    const uint64_t file = property.category == PropertyCategory::JobSettings ? 0 : m_file;
    SendMessage(m_editor, WindowMessage::With(WM_WORKORDER_SUBMITTED,
                                              JobSettingRequest{file, std::string(property.name), value}, request));
}

QMenu* CPanePropertyGrid::MakeApplyMenu(PropertyItem* item) {
    const JobProperty& property = *m_rows.at(item);
    if (!property.copy || item->IsReadOnly() || item->Value().isEmpty()) return nullptr;
    auto* menu = new QMenu(this);
    // The actions refer to the table entry and not to the grid item, so they don't depend on the
    // row still being there.
    menu->addAction(ResText(498), this, [this, &property] { Ask(kRequestApplyAll, property); });
    menu->addAction(ResText(kCmdApplyDown), this, [this, &property] { Ask(kRequestApplyDown, property); });
    return menu;
}
