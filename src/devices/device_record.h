#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// Selects a device's interface and its dispatcher. Codes that aren't listed have no family either.
enum PrinterType : int32_t {
    kPrinterGeneric = 0, kPrinterOce = 1, kPrinterRoz = 2, kPrinterXerox = 3, kPrinterHp = 4, kPrinterNoFamily = 5,
    kPrinterSnmp = 6, kPrinterRicoh = 7, kPrinterXeroxFuji = 8, kPrinterCanonIpf = 9, kPrinterHpDesignJet = 10,
    kPrinterSeiko = 11, kPrinterDroplet = 12, kPrinterHpPageWide = 13
};

/// A preset of a folding unit.
struct FoldPresetInfo {
    int32_t PresetNumber = 0;
    std::string PresetName;
};

/// A printer, scanner or controller: one row of the device table, its fields named after the columns, and the folding
/// unit that its controller told of.
struct CDeviceInfo {
    virtual ~CDeviceInfo() = default;
    CDeviceInfo() = default;
    CDeviceInfo(const CDeviceInfo&) = default;
    CDeviceInfo& operator=(const CDeviceInfo&) = default;

    int32_t DeviceID = 0;  // 0: not stored yet
    std::string DeviceName;  // unique; an update never changes it
    std::string Manufacturer;
    std::string DeviceModel;
    bool Enabled = true;
    bool IsPrinterDevice = false;
    bool IsScannerDevice = false;
    bool IsSmallFormatDevice = false;
    bool IsLargeFormatDevice = false;
    bool IsColorDevice = false;
    bool IsController = true;  // has a controller to connect to and to monitor
    bool UseSNMPMonitoring = false;
    bool UseLPR = false;
    bool UseWindowsDriver = false;     // jobs go through the printer's driver, to the queue WindowsSharedPrinter
    std::string WindowsSharedPrinter;
    bool UseTwainScanDriver = false;
    std::string IPAddress;
    std::string Port;
    int32_t MaxPrintWidth = 36;  // inches
    int16_t Rolls = 1;
    int16_t Trays = 1;
    int16_t JobSubmitHeaders = 1;
    int32_t MaxResolution = 400;  // dots per inch
    bool IsProgrammedScanner = false;  // the column holds "Front to Back printing"
    std::string ProgrammedScannerLocation;
    std::string UserName;
    std::string Pasword;  // sealed in the table; never log or show it
    std::string Domain;
    std::string SupportedPrintFormats;
    bool PassThruSubmit = false;  // files go unchanged
    int32_t PrinterType = kPrinterGeneric;

    // Not stored: see IDeviceInterface::LoadFoldPresets.
    bool HasFolder = false;
    int16_t FolderType = 0;  // 0: none
    std::string FolderName;
    std::vector<FoldPresetInfo> FoldPresets;
};

/// A record as it was when it was asked for; it stays valid when the device is changed or removed.
using DevicePtr = std::shared_ptr<const CDeviceInfo>;
