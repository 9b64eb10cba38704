#pragma once

#include <array>
#include <vector>

#include "windows/controls/property_page.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QGroupBox;
class QLineEdit;
struct FlagSetting;
struct TextSetting;

/// A page whose boxes and fields mostly stand for one setting each.
class SettingsPage : public CDVPropertyPage {
public:
    using CDVPropertyPage::CDVPropertyPage;
    void OnInitDialog() override;
    /// False when the store refused one of them.
    bool ApplyPage() override;

protected:
    QCheckBox* AddFlag(const FlagSetting& setting);
    QLineEdit* AddText(const TextSetting& setting);

private:
    template <class Control, class Setting>
    struct Bound {
        Control* control;
        const Setting* setting;
    };
    std::vector<Bound<QCheckBox, FlagSetting>> m_flags;
    std::vector<Bound<QLineEdit, TextSetting>> m_texts;
};

class CGeneralPreferencesDlg : public SettingsPage {
public:
    CGeneralPreferencesDlg();
    bool ApplyPage() override;
};

class CLoggingPreferencesDlg : public SettingsPage {
public:
    CLoggingPreferencesDlg();
    void OnInitDialog() override;
    bool ApplyPage() override;

private:
    void ShowFolder();
    QCheckBox* m_debug;
    QLineEdit* m_folder;
    QWidget* m_browse;
};

class CDefaultsJobPrefDlg : public SettingsPage {
public:
    CDefaultsJobPrefDlg();
    void OnInitDialog() override;
    bool ApplyPage() override;

private:
    QButtonGroup *m_units, *m_media;
    QComboBox* m_dateFormat;
};

class CDefaultPathsPrefDlg : public SettingsPage {
public:
    CDefaultPathsPrefDlg();
    void OnInitDialog() override;
    bool ApplyPage() override;

private:
    QLineEdit* m_debug = nullptr;
};

class CFileProcessingPreferencesDlg : public SettingsPage {
public:
    CFileProcessingPreferencesDlg();
    void OnInitDialog() override;
    bool ApplyPage() override;

private:
    QButtonGroup *m_engine, *m_scaling;
};
