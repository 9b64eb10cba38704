#pragma once

#include <QDialog>

#include "windows/devices/scanning.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;
class QSpinBox;

/// "Scan Settings": where scans go, how their files are called, and which scanner makes them.
class CScanSettingsDlg : public QDialog {
public:
    CScanSettingsDlg(ApplicationServices& services, QWidget* parent);
    /// After "Scan". Who gets the files is the caller's to say.
    const _tagScanRequest& Request() const { return m_request; }
    void accept() override;

private:
    void Fill();
    void ReadCounter(const std::string& folder);
    void TakePreset();
    void ChooseKind(int kind);
    void ChooseKindOf(const std::string& deviceName);
    void OnKindChanged();
    void PickDevice();
    void Browse();
    std::string Extension() const;
    void ShowFirstFile();
    bool Check();
    bool MakeScanFolder();
    /// The location without the level that the counter added.
    std::string ScanFolder() const;

    ApplicationServices& m_services;
    _tagScanRequest m_request;
    std::string m_counter;  // eight digits; empty: scans aren't counted
    std::string m_address;  // what stood where "Twain" stands now
    QLineEdit *m_location, *m_prefix, *m_firstFile, *m_description, *m_scanner;
    QSpinBox *m_startIndex, *m_port;
    QComboBox *m_extension, *m_kind;
    QCheckBox *m_force, *m_delete, *m_preview, *m_color;
    QPushButton *m_pickDevice, *m_scan;
};
