/*
 * Lets the operator define fold patterns for the chosen printer's folder, load stored ones into
 * the same fields and save them. ShowPattern writes a pattern into the fields and Entered reads
 * one back; SavePattern, LoadPattern and MayLeave are built on these two. m_shown holds the fields
 * as ShowPattern left them, and a difference from Entered counts as unsaved work on Back or
 * Finish. The sheet's device must be set before the page becomes active, since Entered takes the
 * folder's name from it.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QShortcut>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/fold_patterns.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"
#include "windows/devices/folder_config_pages.h"

namespace {

constexpr int kTextTitle = 419, kTextSubtitle = 420, kTextPresets = 421, kTextNoName = 423, kTextNoMethod = 424,
              kTextSaved = 425;
// The list shows a pattern's bare file name, so each item carries its full path under this role
// for LoadPattern.
constexpr int kPathRole = Qt::UserRole;

// Starts disabled, in step with the tick boxes "Custom Fold" and "Binding Edge", which start
// unticked and switch these fields on.
DecimalEdit* Millimetres() {
    auto* edit = new DecimalEdit;
    edit->setRange(0, 9999);
    edit->setDecimals(2);
    edit->setSuffix(" mm");
    edit->setEnabled(false);
    return edit;
}

class CFolderConfigOcePresetsPage : public FolderConfigPage {
public:
    explicit CFolderConfigOcePresetsPage(CFolderConfigSheet& sheet);
    void OnSetActive() override;
    // MayLeave is asked first: the base class changes the page at once, and after a refused save
    // the entries must stay in view.
    bool OnWizardBack() override { return MayLeave() && FolderConfigPage::OnWizardBack(); }
    bool OnWizardFinish() override { return MayLeave(); }

private:
    void FillPatternList();
    void ShowPattern(const FoldPattern& pattern);
    FoldPattern Entered() const;
    bool SavePattern();
    void LoadPattern();
    bool MayLeave();

    FoldPattern m_shown;  // as it was before the operator's changes
    QListWidget* m_list;
    QComboBox* m_method;
    QLineEdit* m_name;
    QCheckBox *m_binding, *m_custom, *m_firstOnly, *m_punch, *m_reinforce, *m_onlyOce;
    QRadioButton *m_auto, *m_portrait;
    DecimalEdit *m_width, *m_length, *m_strip;
    QPushButton* m_save;
};

CFolderConfigOcePresetsPage::CFolderConfigOcePresetsPage(CFolderConfigSheet& sheet)
    : FolderConfigPage(sheet, {kTextTitle, kTextSubtitle, "fold"}) {
    m_list = new QListWidget;
    m_onlyOce = new QCheckBox("Show Oce Fold Patterns only");
    m_name = new QLineEdit;
    m_method = new QComboBox;
    m_method->addItems({"Standard", "Afnor", "Ericsson"});
    m_firstOnly = new QCheckBox("First Fold Only");
    m_punch = new QCheckBox("Punch");
    m_reinforce = new QCheckBox("Reinforce");
    m_custom = new QCheckBox("Custom Fold");
    m_binding = new QCheckBox("Binding Edge");
    m_width = Millimetres();
    m_length = Millimetres();
    m_strip = Millimetres();
    // The strip's caption is its tick box and not a FieldLabel, so it gets its accessible name
    // here.
    m_strip->setAccessibleName("Binding Edge");
    m_auto = new QRadioButton("Auto");
    m_portrait = new QRadioButton("Portrait");
    m_save = new QPushButton("Save Fold Pattern");

    auto* pattern = new QGroupBox("Fold Pattern");
    auto* grid = new QGridLayout(pattern);
    grid->addWidget(FieldLabel("Name", m_name), 0, 0);
    grid->addWidget(m_name, 0, 1, 1, 3);
    grid->addWidget(FieldLabel("Fold Method", m_method), 1, 0);
    grid->addWidget(m_method, 1, 1, 1, 3);
    grid->addWidget(m_custom, 2, 0);
    grid->addWidget(FieldLabel("Width", m_width), 2, 2);
    grid->addWidget(m_width, 2, 3);
    grid->addWidget(FieldLabel("Length", m_length), 3, 2);
    grid->addWidget(m_length, 3, 3);
    grid->addWidget(m_binding, 4, 0);
    grid->addWidget(m_strip, 4, 3);
    grid->addWidget(m_firstOnly, 5, 0);
    grid->addWidget(m_punch, 5, 2);
    grid->addWidget(m_reinforce, 5, 3);
    grid->addWidget(new QLabel("Fold Orientation"), 6, 0);
    grid->addWidget(m_auto, 6, 2);
    grid->addWidget(m_portrait, 6, 3);
    grid->addWidget(m_save, 7, 2, 1, 2);
    grid->setColumnStretch(3, 1);
    grid->setRowStretch(8, 1);
    auto* all = new QGridLayout(this);
    all->addWidget(pattern, 0, 1, 3, 1);  // first, since typing starts here
    all->addWidget(FieldLabel(ResText(kTextPresets), m_list), 0, 0);
    all->addWidget(m_list, 1, 0);
    all->addWidget(m_onlyOce, 2, 0);
    all->setColumnStretch(0, 1);

    // toggled fires also when ShowPattern ticks the box from code, so loading a custom pattern
    // opens both fields; clicked would miss that.
    connect(m_custom, &QCheckBox::toggled, this, [this](bool on) {
        m_width->setEnabled(on);
        m_length->setEnabled(on);
    });
    connect(m_binding, &QCheckBox::toggled, m_strip, &QWidget::setEnabled);
    connect(m_onlyOce, &QCheckBox::clicked, this, [this] { FillPatternList(); });
    connect(m_save, &QPushButton::clicked, this, [this] { SavePattern(); });
    connect(m_list, &QListWidget::itemDoubleClicked, this, [this] { LoadPattern(); });
    // Enter would else end the wizard.
    for (const int key : {Qt::Key_Return, Qt::Key_Enter})
        connect(new QShortcut(key, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
                [this] { LoadPattern(); });
}

void CFolderConfigOcePresetsPage::OnSetActive() {
    FolderConfigPage::OnSetActive();
    m_sheet.SetFinishText("&Finish");
    m_save->setDefault(true);  // not Finish: Enter in a field keeps the pattern
    FillPatternList();
    // Needed at each visit, not just the first: the operator may have gone Back and chosen another
    // printer. Entered then gives another finisher, and without a new m_shown that alone would
    // look like an unsaved change.
    ShowPattern({});
}

void CFolderConfigOcePresetsPage::FillPatternList() {
    m_list->clear();
    for (const std::string& path : FindFoldPatterns(m_onlyOce->isChecked())) {
        auto* item = new QListWidgetItem(QString::fromStdString(GetFilePart(path, FilePart::BareName)), m_list);
        item->setData(kPathRole, QString::fromStdString(path));
    }
}

void CFolderConfigOcePresetsPage::ShowPattern(const FoldPattern& pattern) {
    m_name->setText(QString::fromStdString(pattern.name));
    // The case of the letters doesn't matter. A method that the box doesn't offer gives index -1,
    // which leaves nothing chosen; Entered then returns an empty method and SavePattern asks for
    // one.
    m_method->setCurrentIndex(m_method->findText(QString::fromStdString(pattern.method), Qt::MatchFixedString));
    m_firstOnly->setChecked(pattern.firstFoldOnly);
    m_punch->setChecked(pattern.punch);
    m_reinforce->setChecked(pattern.reinforce);
    m_custom->setChecked(pattern.isCustom);
    // The tick isn't stored: a strip of 15 mm ticks the box, a strip of 0 clears it. Likewise
    // Entered returns 0 for an unticked box, whatever the disabled field still shows.
    m_binding->setChecked(pattern.bindingStrip != 0);
    (pattern.portrait ? m_portrait : m_auto)->setChecked(true);
    m_width->setValue(pattern.width);
    m_length->setValue(pattern.length);
    m_strip->setValue(pattern.bindingStrip);
    // Read back from the fields instead of copied from the pattern, because the way through them
    // can change it: " A1 " comes back as "A1", and the finisher becomes this device's folder.
    // Compared with the pattern itself, an untouched form could count as changed.
    m_shown = Entered();
}

// Width and length are returned even when "Custom Fold" is off, so a loaded pattern keeps them
// when it is saved again.
FoldPattern CFolderConfigOcePresetsPage::Entered() const {
    return {.name = m_name->text().trimmed().toStdString(),
            .finisher = m_sheet.device->FolderName,
            .method = m_method->currentText().toStdString(),
            .firstFoldOnly = m_firstOnly->isChecked(),
            .punch = m_punch->isChecked(),
            .reinforce = m_reinforce->isChecked(),
            .portrait = m_portrait->isChecked(),
            .isCustom = m_custom->isChecked(),
            .width = m_width->value(),
            .length = m_length->value(),
            .bindingStrip = m_binding->isChecked() ? m_strip->value() : 0};
}

// True only when the pattern was stored. A missing name or method, or a failed save, goes through
// Refuse with the field concerned and leaves the entries as they are.
bool CFolderConfigOcePresetsPage::SavePattern() {
    const FoldPattern pattern = Entered();
    if (pattern.name.empty()) return Refuse(m_name, LoadResString(kTextNoName));
    if (pattern.method.empty()) return Refuse(m_method, LoadResString(kTextNoMethod));
    const auto saved = SaveFoldPattern(pattern);
    if (!saved) return Refuse(m_name, saved.Failure().text);
    FillPatternList();
    AskOperator(kBoxOk | kBoxInformation, Format(LoadResString(kTextSaved).c_str(), pattern.name.c_str()));
    // Empties the fields for the next pattern and renews m_shown, so MayLeave doesn't ask again
    // about what was just saved.
    ShowPattern({});
    return true;
}

void CFolderConfigOcePresetsPage::LoadPattern() {
    const QListWidgetItem* item = m_list->currentItem();
    if (!item) return;
    // A pattern that can't be read leaves the fields and m_shown untouched.
    if (const auto pattern = LoadFoldPattern(item->data(kPathRole).toString().toStdString())) ShowPattern(*pattern);
}

/// What was entered and not saved isn't simply dropped.
bool CFolderConfigOcePresetsPage::MayLeave() {
    if (Entered() == m_shown) return true;
    const int save = AskOperator(kBoxYesNo | kBoxQuestion, "The fold pattern is not saved yet. Save it now?");
    // An answer other than Yes leaves and drops the entries. After Yes the page is left only if
    // the save succeeds; with an empty name, for example, the operator stays here.
    return save != kAnswerYes || SavePattern();
}

}  // namespace

CDVPropertyPage* MakeFoldPatternPage(CFolderConfigSheet& sheet) { return new CFolderConfigOcePresetsPage(sheet); }
