#pragma once

#include <string>
#include <vector>

#include "windows/controls/property_page.h"

class QBoxLayout;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QGroupBox;
class QLineEdit;
struct ChoiceSetting;
struct FlagSetting;
struct TextSetting;

/// A page whose boxes and fields mostly stand for one setting each. Only what the operator changed is stored.
class SettingsPage : public CDVPropertyPage {
public:
    using CDVPropertyPage::CDVPropertyPage;
    void OnInitDialog() override;
    /// False when the store refused one of them.
    bool ApplyPage() override;
    QString Failure() const override;

protected:
    QCheckBox* AddFlag(const FlagSetting& setting);
    QLineEdit* AddText(const TextSetting& setting);
    void AddList(QComboBox* list, const ChoiceSetting& setting);
    /// Radio buttons.
    void AddChoice(QBoxLayout* box, const ChoiceSetting& setting, const QStringList& texts, bool marksChanged);

private:
    template <class Control, class Setting, class Value>
    struct Bound {
        Control* control;
        const Setting* setting;
        Value shown{};  // when the page was filled
    };
    std::vector<Bound<QCheckBox, FlagSetting, bool>> m_flags;
    std::vector<Bound<QLineEdit, TextSetting, std::string>> m_texts;
    std::vector<Bound<QButtonGroup, ChoiceSetting, int>> m_choices;
    std::vector<Bound<QComboBox, ChoiceSetting, int>> m_lists;
    std::string m_refused;  // their names, a line each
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
    std::string m_shownFolder;
    QWidget* m_browse;
};

class CDefaultsJobPrefDlg : public SettingsPage {
public:
    CDefaultsJobPrefDlg();
};

class CDefaultPathsPrefDlg : public SettingsPage {
public:
    CDefaultPathsPrefDlg();
};

class CFileProcessingPreferencesDlg : public SettingsPage {
public:
    CFileProcessingPreferencesDlg();
};
