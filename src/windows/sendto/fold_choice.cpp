#include "windows/sendto/fold_choice.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>

#include "records/job_records.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"
#include "windows/sendto/delivery.h"

namespace {
constexpr double kLongest = 1000;  // in the unit shown
}

FoldChoice::FoldChoice(bool metric) : QGroupBox("Folding"), m_metric(metric) {
    const auto check = [](const char* text) { return new QCheckBox(text); };
    m_fold = check("Fold Job");
    m_punch = check("Punch");
    m_reinforce = check("Reinforce");
    m_firstOnly = check("First Fold Only");
    m_custom = check("Custom Fold");
    m_binding = check("Binding Edge");
    m_available = new QLabel("none");
    m_available->setTextFormat(Qt::PlainText);
    m_pattern = new QComboBox;
    m_automatic = new QRadioButton("Auto");
    m_portrait = new QRadioButton("Portrait");
    m_automatic->setChecked(true);
    m_orientation = new QWidget;
    auto* ways = new QHBoxLayout(m_orientation);
    ways->setContentsMargins(0, 0, 0, 0);
    ways->addWidget(m_automatic);
    ways->addWidget(m_portrait);
    ways->addStretch();
    const auto length = [&] {
        auto* edit = new LengthEdit;
        edit->SetInches(0, metric);
        edit->setSuffix(metric ? " mm" : " in");
        return edit;
    };
    m_width = length();
    m_length = length();
    m_bindingWidth = length();
    m_bindingWidth->setAccessibleName("Binding Edge");

    auto* grid = new QGridLayout(this);
    grid->addWidget(m_fold, 0, 0);
    grid->addWidget(m_available, 0, 1, 1, 3);
    grid->addWidget(FieldLabel("Fold Pattern / Method", m_pattern), 1, 0);
    grid->addWidget(m_pattern, 1, 1, 1, 3);
    grid->addWidget(m_punch, 2, 0);
    grid->addWidget(m_reinforce, 2, 1);
    grid->addWidget(m_firstOnly, 2, 2, 1, 2);
    grid->addWidget(m_custom, 3, 0);
    grid->addWidget(FieldLabel("Width", m_width), 3, 1, Qt::AlignRight);
    grid->addWidget(m_width, 3, 2, 1, 2);
    grid->addWidget(FieldLabel("Length", m_length), 4, 1, Qt::AlignRight);
    grid->addWidget(m_length, 4, 2, 1, 2);
    grid->addWidget(m_binding, 5, 0);
    grid->addWidget(m_bindingWidth, 5, 2, 1, 2);
    grid->addWidget(new QLabel("Fold Orientation"), 6, 0);
    grid->addWidget(m_orientation, 6, 1, 1, 3);
    grid->setColumnStretch(3, 1);
    for (QCheckBox* box : {m_fold, m_custom, m_binding, m_firstOnly})
        connect(box, &QCheckBox::toggled, this, [this] { EnableControls(); });
    connect(m_pattern, &QComboBox::activated, this, [this] {
        m_wantedPattern = m_pattern->currentData().toInt();  // also after a look at another printer
        m_wantedName = m_pattern->currentText().toStdString();
    });
    EnableControls();
}

void FoldChoice::SetAlways(bool always) {
    m_always = always;
    m_fold->setToolTip(always ? "The queue folds all its jobs" : "");
    EnableControls();
}

void FoldChoice::EnableControls() {
    m_fold->setEnabled(!m_always);
    const bool fold = m_fold->isChecked(), whole = fold && !m_firstOnly->isChecked();
    for (QWidget* control :
         {static_cast<QWidget*>(m_pattern), static_cast<QWidget*>(m_punch), static_cast<QWidget*>(m_reinforce),
          static_cast<QWidget*>(m_firstOnly), static_cast<QWidget*>(m_custom), static_cast<QWidget*>(m_binding),
          static_cast<QWidget*>(m_automatic), static_cast<QWidget*>(m_portrait)})
        control->setEnabled(fold);
    m_width->setEnabled(fold && m_custom->isChecked());
    m_length->setEnabled(whole && m_custom->isChecked());
    m_bindingWidth->setEnabled(whole && m_binding->isChecked());
}

void FoldChoice::ShowPrinter(const CDeviceInfo* device) {
    m_pattern->clear();
    const bool folds = device && device->HasFolder;
    m_available->setText(
        folds && !device->FolderName.empty() ? "Available: " + QString::fromStdString(device->FolderName) : "none");
    if (folds && device->PrinterType == kPrinterRoz) {
        for (const FoldPresetInfo& preset : device->FoldPresets)
            m_pattern->addItem(QString::fromStdString(preset.PresetName), preset.PresetNumber);
    } else if (folds) {
        m_pattern->addItem("Standard", kJobFoldStandard);
        m_pattern->addItem("Ericsson", kJobFoldEricsson);
        m_pattern->addItem("Afnor", kJobFoldAfnor);
    }
    SelectPattern();
}

/// The job's own, which a printer that tells of none leaves as it is.
void FoldChoice::SelectPattern() {
    if (m_wantedPattern <= 0) return;
    const QString name = QString::fromStdString(m_wantedName);
    if (m_pattern->count() == 0) m_pattern->addItem(name, m_wantedPattern);
    m_pattern->setPlaceholderText(name + " (missing)");
    m_pattern->setCurrentIndex(m_pattern->findData(m_wantedPattern));
}

void FoldChoice::Load(const QueueOptions& options) {
    m_fold->setChecked(Folds(options.foldMode));
    m_custom->setChecked(options.foldMode == kJobFoldCustom);
    m_wantedPattern = options.foldPattern;
    m_wantedName = options.foldPatternName;
    SelectPattern();
    m_firstOnly->setChecked(options.firstFoldOnly);
    m_punch->setChecked(options.punch);
    m_reinforce->setChecked(options.reinforce);
    m_binding->setChecked(options.bindingEdge > 0);
    m_width->SetInches(options.customFoldWidth, m_metric);
    m_length->SetInches(options.customFoldLength, m_metric);
    m_bindingWidth->SetInches(options.bindingEdge, m_metric);
    m_portrait->setChecked(options.portraitFold);
}

QWidget* FoldChoice::FindMissingPattern() const {
    return m_pattern->isEnabled() && m_pattern->count() > 0 && m_pattern->currentIndex() < 0 ? m_pattern : nullptr;
}

QWidget* FoldChoice::FindMissingSize() const {
    return m_width->isEnabled() && m_width->value() == 0 && m_length->value() == 0 ? m_width : nullptr;
}

QWidget* FoldChoice::FindWrongLength() const {
    for (LengthEdit* edit : {m_width, m_length, m_bindingWidth})
        if (edit->isEnabled() && edit->value() > kLongest) return edit;
    return nullptr;
}

void FoldChoice::Take(QueueOptions& options) const {
    const bool fold = m_fold->isChecked();
    options.foldMode = !fold ? kJobFoldOff : m_custom->isChecked() ? kJobFoldCustom : kJobFoldOn;
    options.foldPattern = options.foldPatternCopy = m_pattern->currentData().toInt();
    options.foldPatternName = m_pattern->currentText().toStdString();
    options.firstFoldOnly = m_firstOnly->isChecked();
    options.customFoldWidth = static_cast<float>(m_width->Inches());
    options.customFoldLength = static_cast<float>(m_length->Inches());
    options.punch = fold && m_punch->isChecked();
    options.reinforce = fold && m_reinforce->isChecked();
    options.bindingEdge = fold && m_binding->isChecked() ? static_cast<float>(m_bindingWidth->Inches()) : 0;
    options.portraitFold = m_portrait->isChecked();
}
