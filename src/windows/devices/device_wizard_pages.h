#pragma once

#include <optional>

#include "devices/device_record.h"
#include "windows/controls/property_sheet.h"
#include "windows/devices/roz_printers.h"

class ApplicationDatabase;
class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;

class CDVDeviceWiz : public CDVTPropertySheet {
public:
    /// Null: a new device.
    CDVDeviceWiz(ApplicationDatabase& database, const CDeviceInfo* device, QWidget* owner);
    /// False when the device table refused it; the operator has been told.
    bool SaveDevice();

    CDeviceInfo device;  // as far as the pages have filled it
    const bool isNew;
    std::string resolutions;  // of the chosen model, separated by commas

private:
    ApplicationDatabase& m_database;
    const CDeviceInfo m_before;  // as it was when the wizard opened
};

/// A page of the wizard: it shows the device and writes what was entered back into it.
class DeviceWizardPage : public CDVPropertyPage {
public:
    explicit DeviceWizardPage(CDVDeviceWiz& wizard);
    void OnSetActive() override;

protected:
    virtual void Load() {}
    CDVDeviceWiz& m_wizard;
    CDeviceInfo& m_device;
};

/// Maker, model and name.
class CDeviceStartPage : public DeviceWizardPage {
public:
    explicit CDeviceStartPage(CDVDeviceWiz& wizard);
    void OnInitDialog() override;
    bool OnWizardNext() override;

private:
    void FillModels();
    void OnModelChanged();
    void ShowWhetherItTakesJobs();
    void FindRozPrinters();
    bool ApplySelection();
    std::string Maker() const;

    QComboBox *m_maker, *m_model;
    QLineEdit* m_name;
    QPushButton* m_find;
    QLabel* m_note;
    std::optional<KDevice> m_found;  // on the network
    int m_appliedModel = -1;
};

/// How the device is reached, and what it is.
class CDeviceConnectInfoPage : public DeviceWizardPage {
public:
    explicit CDeviceConnectInfoPage(CDVDeviceWiz& wizard);
    bool OnWizardBack() override;
    bool OnWizardNext() override;

protected:
    void Load() override;

private:
    struct Flag {
        QCheckBox* box;
        bool CDeviceInfo::*field;
    };
    struct Field {
        QLineEdit* edit;
        std::string CDeviceInfo::*field;
    };
    QCheckBox* AddFlag(const char* text, bool CDeviceInfo::*field);
    QLineEdit* AddField(std::string CDeviceInfo::*field);
    QLayout* MakeFlags();
    void FillWindowsPrinters();
    void Store();

    std::vector<Flag> m_flags;
    std::vector<Field> m_fields;
    QGroupBox* m_network;
    QLineEdit* m_address;
    QCheckBox* m_useDriver;
    QComboBox* m_printers;
};

/// Sizes, resolution and formats.
class CDeviceDefaultsPage : public DeviceWizardPage {
public:
    explicit CDeviceDefaultsPage(CDVDeviceWiz& wizard);
    bool OnWizardBack() override;
    bool OnWizardFinish() override;

protected:
    void Load() override;

private:
    void Store();
    QComboBox *m_width, *m_rolls, *m_trays, *m_resolution, *m_headers;
    QListWidget* m_formats;
};

/// The formats that a device may take, separated by commas.
std::string AllPrintFormats();
