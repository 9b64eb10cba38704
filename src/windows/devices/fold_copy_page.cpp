#include <QCheckBox>
#include <QLabel>
#include <QListWidget>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/fold_patterns.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/devices/folder_config_pages.h"

namespace {

constexpr int kTextCreate = 426, kTextTitle = 427, kTextSubtitle = 428, kTextCreated = 429, kTextName = 430;

class CFolderConfigPresetsPage : public FolderConfigPage {
public:
    explicit CFolderConfigPresetsPage(CFolderConfigSheet& sheet)
        : FolderConfigPage(sheet, {kTextTitle, kTextSubtitle, "copy"}),
          m_list(new QListWidget),
          m_all(new QCheckBox("Select All")) {
        auto* column = new QVBoxLayout(this);
        column->addWidget(FieldLabel(ResText(kTextName), m_list));
        column->addWidget(m_list, 1);
        column->addWidget(m_all);
        connect(m_all, &QCheckBox::clicked, this, [this](bool on) {
            for (int i = 0; i < m_list->count(); ++i) m_list->item(i)->setCheckState(on ? Qt::Checked : Qt::Unchecked);
        });
    }

    void OnSetActive() override {
        FolderConfigPage::OnSetActive();
        m_sheet.SetFinishText(ResText(kTextCreate));
        m_list->clear();
        m_all->setChecked(false);
        for (const FoldPresetInfo& preset : m_sheet.device->FoldPresets)
            (new QListWidgetItem(QString::fromStdString(preset.PresetName), m_list))->setCheckState(Qt::Unchecked);
    }

    bool OnWizardFinish() override {
        int written = 0;
        for (int i = 0; i < m_list->count(); ++i) {
            if (m_list->item(i)->checkState() != Qt::Checked) continue;
            const auto saved = SaveFoldPreset(*m_sheet.device, m_sheet.device->FoldPresets.at(static_cast<size_t>(i)));
            if (!saved) {
                AskOperator(kBoxOk | kBoxError, saved.Failure().text);
                return false;
            }
            ++written;
        }
        if (written > 0)
            AskOperator(kBoxOk | kBoxInformation,
                        Format(LoadResString(kTextCreated).c_str(), written, FoldPatternFolder().Value().c_str()));
        return true;
    }

private:
    QListWidget* m_list;
    QCheckBox* m_all;
};

}  // namespace

CDVPropertyPage* MakeFoldCopyPage(CFolderConfigSheet& sheet) { return new CFolderConfigPresetsPage(sheet); }
