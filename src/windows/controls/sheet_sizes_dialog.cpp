/*
 * Lets the operator manage sheet sizes in one dialog and enter a pair of lengths in another. In
 * CSheetSizes the category boxes decide what FillLists shows, and an activated custom entry goes
 * through Edit into the form, from where Save hands it to the size manager. m_edited links these
 * steps: null means that Save creates a size, otherwise it updates that one. Saving and removing
 * take effect at once, while the choice of categories is written only on OK. CCustomSheetSizeDlg
 * stores nothing itself; its caller reads both values back in inches.
 */
#include "windows/controls/sheet_sizes_dialog.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>
#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"

namespace {

constexpr int kTextCreate = 355, kTextSave = 359;
// Four pairs of captions, for offsets or sizes in millimetres or inches; CCustomSheetSizeDlg picks
// one pair.
constexpr int kTextOffsetsTitle = 267, kTextOffsetXMm = 268, kTextOffsetYMm = 269, kTextOffsetXInches = 270,
              kTextOffsetYInches = 271, kTextWidthMm = 272, kTextHeightMm = 273, kTextWidthInches = 274,
              kTextHeightInches = 275;

/// Any number can be typed, as the message says what is wrong with it; the arrows keep to what is allowed.
class SizeEdit : public LengthEdit {
public:
    void stepBy(int steps) override {
        // One step is one whole unit. The sum is clamped, not the typed value, so an arrow pressed
        // on a number outside the limits always lands within them.
        setValue(std::clamp(value() + steps, double{kSmallestSpinSize}, double{kLargestCustomSize}));
        selectAll();
    }
};

/// Enter opens the entry and does no more: a dialog would also press its default button.
class OpeningList : public QListWidget {
protected:
    void keyPressEvent(QKeyEvent* event) override {
        // The base class has to go first: it activates the current entry on Enter but leaves the
        // event ignored, so accepting it earlier would be undone and the key would still reach the
        // dialog.
        QListWidget::keyPressEvent(event);
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) event->accept();
    }
};

}  // namespace

CSheetSizes::CSheetSizes(CSheetSizeManager& sizes, QWidget* parent) : QDialog(parent), m_sizes(sizes) {
    setWindowTitle("Configure Sheet Sizes");
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton* const ok = buttons->button(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* grid = new QGridLayout;
    // The three Make functions create the widgets that FillLists and the focus handler use, so
    // they have to run before both.
    QWidget* const editor = MakeEditor();
    grid->addWidget(editor, 0, 0);
    grid->addWidget(MakeStandardList(), 0, 1);
    grid->addWidget(MakeCustomList(), 1, 0, 1, 2);
    grid->setColumnStretch(1, 1);
    auto* all = new QVBoxLayout(this);
    all->addLayout(grid, 1);
    all->addWidget(buttons);
    GiveMnemonics(*this);

    // Enter in the fields of a size saves the size, elsewhere it closes the dialog.
    connect(qApp, &QApplication::focusChanged, this, [this, editor, ok](QWidget*, QWidget* now) {
        // The signal comes for the whole application, with null when no widget has the focus,
        // hence the test for this window. Making one button the default takes that role from the
        // other.
        if (now && now->window() == this) (editor->isAncestorOf(now) ? m_save : ok)->setDefault(true);
    });
    FillLists();
    m_width->selectAll();
}

QWidget* CSheetSizes::MakeEditor() {
    auto* group = new QGroupBox("Create New Sheet Size");
    auto* grid = new QGridLayout(group);
    grid->setHorizontalSpacing(12);
    const auto place = [&](const QString& label, QWidget* field, int row, int column) {
        auto* cell = new QVBoxLayout;
        cell->setSpacing(2);
        cell->addWidget(FieldLabel(label, field));
        cell->addWidget(field);
        grid->addLayout(cell, row, column);
    };
    m_width = new SizeEdit;
    m_height = new SizeEdit;
    m_sizeName = new QLineEdit;
    m_shortName = new QLineEdit;
    m_sizeMm = new QLineEdit;
    for (QLineEdit* computed : {m_sizeName, m_sizeMm}) {
        computed->setReadOnly(true);
        // Tab skips the computed fields, but a click still reaches them so that their text can be
        // copied.
        computed->setFocusPolicy(Qt::ClickFocus);
        QPalette flat = computed->palette();
        flat.setColor(QPalette::Base, flat.color(QPalette::Window));
        computed->setPalette(flat);
    }
    m_category = new QComboBox;
    // The order is fixed: an entry's position plus one is the category number. "ISO A " at
    // position 2 is saved as category 3, and Edit subtracts the one again.
    m_category->addItems({"ANSI ", "ARCH ", "ISO A ", "ISO B ", "ISO C ", "CUSTOM "});
    m_category->setCurrentIndex(kSheetCategories - 1);
    m_save = new QPushButton(ResText(kTextCreate));
    place("Width (in)", m_width, 0, 0);
    place("Height (in)", m_height, 0, 1);
    place("Short Size/Display Name", m_shortName, 1, 0);
    place("Category", m_category, 1, 1);
    place("Size Name", m_sizeName, 2, 0);
    place("Size in MM", m_sizeMm, 2, 1);
    grid->addWidget(m_save, 3, 0, 1, 2, Qt::AlignRight);
    grid->setRowStretch(4, 1);
    // Also runs when Edit fills the fields by code, not just when the operator types.
    for (LengthEdit* edit : {m_width, m_height})
        connect(edit, &QDoubleSpinBox::valueChanged, this, [this] { ShowSizeNames(); });
    connect(m_save, &QPushButton::clicked, this, [this] { Save(); });
    return group;
}

QWidget* CSheetSizes::MakeCustomList() {
    auto* group = new QGroupBox("Custom Sheet Sizes");
    m_custom = new OpeningList;
    m_custom->setAccessibleName(group->title());
    m_custom->setSortingEnabled(true);
    m_custom->setMinimumHeight(150);
    auto* remove = new QPushButton("Remove Sheet Size");
    // Otherwise the button would become the default one while it has the focus, and Enter would
    // remove a size instead of closing the dialog.
    remove->setAutoDefault(false);
    auto* boxes = new QGroupBox("Display Sizes In The Following Categories");
    auto* column = new QVBoxLayout(boxes);
    const SheetCategoryFlags flags = ParseSheetOptions(CSettingsManager().GetSheetOptions());
    constexpr const char* kNames[kSheetCategories] = {"Ansi",  "Architectural", "ISO A",
                                                      "ISO B", "ISO C",         "Custom Sizes"};
    // The boxes follow the category numbers too: box 0 stands for category 1. FillLists and
    // OfferedCategories depend on this.
    for (size_t i = 0; i < flags.size(); ++i) {
        m_offered[i] = new QCheckBox(kNames[i]);
        m_offered[i]->setChecked(flags[i]);
        column->addWidget(m_offered[i]);
        connect(m_offered[i], &QCheckBox::clicked, this, [this] { FillLists(); });
    }
    m_others = new QCheckBox("with SUPER-B, LEGAL, PHOTO");
    SheetCategoryFlags withCustom = flags;
    // The question is asked as if custom sizes were offered, so the box shows its own setting even
    // while the custom category is off and the box is disabled.
    withCustom.back() = true;
    m_others->setChecked(OffersOtherSizes(withCustom));
    m_others->setEnabled(flags.back());
    column->addWidget(m_others);
    connect(m_others, &QCheckBox::clicked, this, [this] { FillLists(); });
    connect(m_offered.back(), &QCheckBox::toggled, m_others, &QWidget::setEnabled);
    column->addStretch();
    auto* left = new QVBoxLayout;
    left->addWidget(m_custom, 1);
    left->addWidget(remove, 0, Qt::AlignLeft);
    auto* row = new QHBoxLayout(group);
    row->addLayout(left, 1);
    row->addWidget(boxes);
    connect(m_custom, &QListWidget::itemActivated, this, [this] { Edit(SelectedSheet()); });
    connect(remove, &QPushButton::clicked, this, [this] { Remove(); });
    // Works only while the list itself has the focus, so Delete keeps its usual meaning in the
    // text fields.
    connect(new QShortcut(QKeySequence::Delete, m_custom, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { Remove(); });
    return group;
}

QWidget* CSheetSizes::MakeStandardList() {
    auto* group = new QGroupBox("Standard Sheet Sizes");
    m_standard = new QListWidget;
    m_standard->setAccessibleName(group->title());
    m_standard->setSortingEnabled(true);
    m_standard->setMinimumWidth(300);
    // These sizes are for display only; there is nothing to edit or remove here.
    m_standard->setSelectionMode(QAbstractItemView::NoSelection);
    auto* column = new QVBoxLayout(group);
    column->addWidget(m_standard);
    return group;
}

SheetCategoryFlags CSheetSizes::OfferedCategories() const {
    SheetCategoryFlags flags{};
    for (size_t i = 0; i < flags.size(); ++i) flags[i] = m_offered[i]->isChecked();
    return flags;
}

// Rebuilds both lists from the manager. This drops the selection, so callers have to fetch the
// selected sheet beforehand.
void CSheetSizes::FillLists() {
    m_custom->clear();
    m_standard->clear();
    // Entries carry indexes into m_listed, so it must be emptied together with the list.
    m_listed.clear();
    const SheetCategoryFlags offered = OfferedCategories();
    for (int category = 1; category <= kSheetCategories; ++category) {
        if (!offered[static_cast<size_t>(category - 1)]) continue;
        std::vector<SheetInfoPtr> sheets;
        m_sizes.GetCustomSheetSizes(category, sheets);
        for (const SheetInfoPtr& sheet : sheets) {
            auto* item = new QListWidgetItem(QString::fromStdString(CustomSheetEntry(*sheet, false)));
            // The list sorts itself, so an entry's row says nothing about its sheet. The index is
            // taken before the push: the first sheet gets 0, the second 1.
            item->setData(Qt::UserRole, static_cast<int>(m_listed.size()));
            m_listed.push_back(sheet);
            m_custom->addItem(item);
        }
        // The other sizes are the built-in ones of the last category. Its custom sizes are already
        // listed at this point and don't depend on that box.
        if (category == kSheetCategories && !m_others->isChecked()) continue;
        m_sizes.GetBuiltInSheetSizes(category, sheets);
        for (const SheetInfoPtr& sheet : sheets)
            m_standard->addItem(QString::fromStdString(StandardSheetEntry(*sheet)));
    }
}

SheetInfoPtr CSheetSizes::SelectedSheet() const {
    const auto items = m_custom->selectedItems();
    // Null when nothing is selected; Edit takes that as a new size and Remove does nothing.
    return items.isEmpty() ? nullptr : m_listed[items[0]->data(Qt::UserRole).toUInt()];
}

void CSheetSizes::ShowSizeNames() {
    const std::string name =
        FormatSheetSizeName(static_cast<float>(m_width->Inches()), static_cast<float>(m_height->Inches()));
    m_sizeName->setText(QString::fromStdString(name));
    // Made from the inch name rather than from the fields, so the two names can't disagree.
    m_sizeMm->setText(QString::fromStdString(FormatMetricSheetSizeName(name)));
}

// Loads a size into the form, or empties the form for a new one when the sheet is null. In that
// case the category stays as the operator last chose it.
void CSheetSizes::Edit(const SheetInfoPtr& sheet) {
    m_edited = sheet;
    const _tagSheetInfo shown = sheet ? *sheet : _tagSheetInfo{};
    m_width->SetInches(shown.SheetSizeX, false);
    m_height->SetInches(shown.SheetSizeY, false);
    // The stored names have to come after the lengths, because a changed length makes
    // ShowSizeNames overwrite both fields.
    m_sizeName->setText(QString::fromStdString(shown.SheetSize));
    m_sizeMm->setText(QString::fromStdString(shown.SheetSizeMM));
    m_shortName->setText(QString::fromStdString(shown.ShortName));
    // Saving stores the category of the list, so it has to be the size's own.
    if (sheet) m_category->setCurrentIndex(shown.SheetCategory - 1);
    m_save->setText(ResText(sheet ? kTextSave : kTextCreate));
    // The new caption replaced the button's text together with its mnemonic, so they are handed
    // out again.
    GiveMnemonics(*this);
    m_width->setFocus();
    m_width->selectAll();
}

// Checks the form, stores the size and returns to creating. On either failure the form and
// m_edited stay as they are, so the operator can correct the entry and save again.
void CSheetSizes::Save() {
    const auto made =
        MakeCustomSheet(static_cast<float>(m_width->Inches()), static_cast<float>(m_height->Inches()),
                        m_category->currentIndex() + 1, m_shortName->text().toStdString(), m_edited.get());
    if (!made) {
        AskOperator(kBoxOk | kBoxWarning, made.Failure().text);
        (m_category->currentIndex() < 0 ? static_cast<QWidget*>(m_category) : m_width)->setFocus();
        return;
    }
    _tagSheetInfo sheet = made.Value();
    // An update gets the former size along with the new one, as the short name may have changed as
    // well.
    const Status stored =
        m_edited ? m_sizes.UpdateCustomSheetSize(sheet, m_edited.get()) : m_sizes.AddCustomSheetSize(sheet);
    if (!stored) {
        AskOperator(kBoxOk | kBoxError, stored.Failure().text);
        m_shortName->setFocus();
        return;
    }
    FillLists();
    // Clears m_edited, without which the next Save would update the same size instead of adding
    // another.
    Edit(nullptr);
}

void CSheetSizes::Remove() {
    const SheetInfoPtr sheet = SelectedSheet();
    if (!sheet) return;
    if (!m_sizes.DeleteCustomSheetSize(sheet->ShortName)) {
        AskOperator(kBoxOk | kBoxError, "The sheet size could not be removed from the database.");
        return;
    }
    // If the removed size is still in the form, the form starts afresh; otherwise Save would try
    // to update a size that is gone.
    if (m_edited && m_edited->SheetSizeID == sheet->SheetSizeID) Edit(nullptr);
    FillLists();
    // Comes last because Edit moves the focus to the width; back in the list, the operator can go
    // on removing.
    m_custom->setFocus();
}

void CSheetSizes::accept() {
    const CSettingsManager settings;
    // The box for the other sizes is stored as 1 for on and 2 for off, and skipped while disabled,
    // which leaves its former setting alone. The categories are written only if that step
    // succeeded.
    if ((!m_others->isEnabled() || settings.SetOtherSheetSizes(m_others->isChecked() ? 1 : 2)) &&
        settings.SetSheetOptions(FormatSheetOptions(OfferedCategories())))
        return QDialog::accept();
    // Reached only when a write failed; the dialog stays open with the choices intact.
    AskOperator(kBoxOk | kBoxError, "The choice of categories could not be saved.");
}

CCustomSheetSizeDlg::CCustomSheetSizeDlg(bool offsets, bool metric, QWidget* parent)
    : QDialog(parent), m_metric(metric) {
    setWindowTitle(offsets ? ResText(kTextOffsetsTitle) : "Enter Custom Sheet Size");
    // For example, offsets in inches take texts 270 and 271, a size in millimetres 272 and 273.
    const int firstText =
        offsets ? (metric ? kTextOffsetXMm : kTextOffsetXInches) : (metric ? kTextWidthMm : kTextWidthInches);
    const int secondText =
        offsets ? (metric ? kTextOffsetYMm : kTextOffsetYInches) : (metric ? kTextHeightMm : kTextHeightInches);
    m_first = new LengthEdit;
    m_second = new LengthEdit;
    // An offset may go either way, so the lower limit mirrors the upper one; sizes keep the
    // field's own minimum.
    if (offsets)
        for (LengthEdit* edit : {m_first, m_second}) edit->setMinimum(-edit->maximum());
    auto* grid = new QGridLayout;
    grid->addWidget(FieldLabel(ResText(firstText), m_first), 0, 0);
    grid->addWidget(FieldLabel(ResText(secondText), m_second), 0, 2);
    grid->addWidget(m_first, 1, 0);
    grid->addWidget(new QLabel("X"), 1, 1);
    grid->addWidget(m_second, 1, 2);
    grid->setColumnStretch(0, 1);
    grid->setColumnStretch(2, 1);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addLayout(grid);
    all->addStretch();
    all->addWidget(buttons);
    setMinimumWidth(320);
    GiveMnemonics(*this);
    m_first->setFocus();
    SetSize(0, 0);
}

// Both values are in inches, also in a metric dialog; m_metric is only passed along to the fields.
void CCustomSheetSizeDlg::SetSize(double first, double second) {
    m_first->SetInches(first, m_metric);
    m_second->SetInches(second, m_metric);
}

// Inches again, whatever unit the captions name, so a value from SetSize and one read here can be
// compared directly.
double CCustomSheetSizeDlg::First() const { return m_first->Inches(); }
double CCustomSheetSizeDlg::Second() const { return m_second->Inches(); }
