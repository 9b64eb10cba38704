#pragma once

#include <QWidget>
#include <functional>
#include <span>
#include <vector>

#include "devices/device_interface.h"
#include "windows/controls/frame_parts.h"
#include "windows/jobsettings/color_rules.h"

class QAction;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QSlider;

/// "Color Properties": how the selected file of the job is printed in colours. Every change is stored at once, in the
/// job's colour-set file; printer and media also in the job.
class CColorPropertiesPane : public QWidget, public IFramePane {
public:
    explicit CColorPropertiesPane(IMainFrame& frame);

    QWidget* Widget() override { return this; }
    void UpdateFromJob(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                       const std::string& path) override;

private:
    using Settings = _tagColorPrintSettings;
    /// The two sides of the conversion look alike.
    struct Side {
        ColorControl typeControl, profileControl;
        int Settings::*type;
        std::string Settings::*profile;
        QComboBox* types = nullptr;
        QLineEdit* path = nullptr;
    };

    QWidget* MakeBar();
    QWidget* MakeControls();
    /// A row, with the menu that gives its value to other files.
    void AddRow(QFormLayout& rows, const char* caption, QWidget* field, const char* group = nullptr);
    QComboBox* AddList(ColorControl control, std::span<const char* const> texts, std::function<void(int)> choose);
    void AddSide(QFormLayout& rows, Side& side, const char* typeCaption, const char* profileCaption, const char* group);
    QWidget* ApplyButton(const char* caption, const char* group);

    void ShowSettings();
    void FillPrinters();
    void FillMedia();
    void RefreshPrinters();
    /// Changes what is stored, as it is at that moment.
    void Change(const std::function<void(Settings&)>& change);
    void ChoosePrinter();
    void StoreTyped(Side& side);
    void ChooseProfile(Side& side, bool justTurnedOn);
    void SwitchJobColor(bool on);
    bool eventFilter(QObject* object, QEvent* event) override;

    IMainFrame& m_frame;
    _tagJobSettings* m_job = nullptr;
    uint64_t m_file = 0;  // the runtimeId of its node; 0: none
    std::string m_section, m_path;
    bool m_besideJob = false;  // else the colours reach the job's folder when it is saved
    Settings m_settings;
    WindowHandle m_editor;  // of the job
    bool m_filling = false;
    std::vector<_tagMediaInfo> m_media;  // of the printer

    std::vector<std::pair<ColorControl, QWidget*>> m_controls;
    QAction *m_save, *m_refresh;
    QLabel* m_name;  // of the file that is shown: several may be selected
    QCheckBox *m_jobColor, *m_management;
    QComboBox *m_printers, *m_mediaList, *m_quality, *m_preset, *m_intent;
    Side m_output{ColorControl::OutputType, ColorControl::OutputProfile, &Settings::outType, &Settings::outputProfile};
    Side m_input{ColorControl::InputType, ColorControl::InputProfile, &Settings::inType, &Settings::inputProfile};
    std::vector<QSlider*> m_sliders;
};
