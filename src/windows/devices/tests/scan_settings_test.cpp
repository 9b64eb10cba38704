#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTemporaryDir>
#include <fstream>

#include "core/settings.h"
#include "platform/files.h"
#include "windows/devices/scan_counter.h"
#include "windows/devices/scan_settings_dialog.h"
#include "windows/devices/tests/device_windows.h"

namespace {

struct ScanSettings : DeviceWindows {
    ScanSettings() {
        settings.SetLastScanPath(Folder());
        settings.SetLastScannerSource("3");
        settings.SetLastScannerAddress("10.0.0.9");
        settings.SetLastScanFilePattern("");
    }
    std::string Folder() const { return folder.path().toStdString(); }
    CScanSettingsDlg& Open() {
        dialog = std::make_unique<CScanSettingsDlg>(services, nullptr);
        BringUp(*dialog);
        auto* scan = Find<QAbstractButton>(*dialog, "Scan");  // waits for the counter
        EXPECT_TRUE(QTest::qWaitFor([&] { return scan->isEnabled(); }));
        return *dialog;
    }
    std::string Shown(const QString& name) { return Find<QLineEdit>(*dialog, name)->text().toStdString(); }

    CSettingsManager settings;
    QTemporaryDir folder;
    std::unique_ptr<CScanSettingsDlg> dialog;
};

}  // namespace

TEST_F(ScanSettings, EveryScanGetsAFolderOfItsOwn) {
    Open();
    EXPECT_EQ(Shown("Location"), Folder() + "/00000000");
    EXPECT_EQ(ReadWholeFile(Folder() + "/SCAN.NUM").Value(), "");
    // Another station begins a scan meanwhile.
    ASSERT_EQ(ClaimScanFolder(Folder(), "00000000"), "00000000");
    Find<QComboBox>(*dialog, "Extension")->setCurrentText("PDF");
    Press(Qt::Key_Return);
    ASSERT_EQ(dialog->result(), QDialog::Accepted);
    const _tagScanRequest& request = dialog->Request();
    EXPECT_EQ(request.folder, Folder() + "/00000001");
    EXPECT_TRUE(IsDirectory(request.folder));
    EXPECT_EQ(request.filePattern, "SCAN####.pdf");
    EXPECT_EQ(request.kind, kScannerRoz);
    EXPECT_EQ(ReadWholeFile(Folder() + "/SCAN.NUM").Value(), std::string("00000002\0\0\0\0", 12));
    Open();
    EXPECT_EQ(Shown("Location"), Folder() + "/00000002");
}

TEST_F(ScanSettings, ADamagedCounterStopsNoScan) {
    ASSERT_TRUE(SaveWholeFile(Folder() + "/SCAN.NUM", "999999999999"));
    Open();
    Press(Qt::Key_Return);
    ASSERT_EQ(dialog->result(), QDialog::Accepted);
    EXPECT_EQ(dialog->Request().folder, Folder() + "/99999999");
}

TEST_F(ScanSettings, AChosenFolderKeepsItsName) {
    Open();
    const std::string chosen = Folder() + "/Scans2000";
    Find<QLineEdit>(*dialog, "Location")->setText(QString::fromStdString(chosen));
    Press(Qt::Key_Return);
    EXPECT_EQ(dialog->Request().folder, chosen);
    EXPECT_TRUE(IsDirectory(chosen));
    EXPECT_EQ(settings.GetLastScanPath(), chosen);
    EXPECT_EQ(dialog->Request().startIndex, 1);

    // Its files stay: the next scan begins after them.
    for (const char* name : {"SCAN0009.tif", "scan0012.pdf", "SCAN77.tif", "other0099.tif"})
        ASSERT_TRUE(SaveWholeFile(chosen + "/" + name, "scanned"));
    Open();
    Find<QLineEdit>(*dialog, "Location")->setText(QString::fromStdString(chosen));
    Press(Qt::Key_Return);
    EXPECT_EQ(dialog->Request().startIndex, 13);
}

TEST_F(ScanSettings, ControlsFollowTheScanner) {
    CDeviceInfo device;
    device.DeviceName = "Front desk";
    device.PrinterType = kPrinterXerox;
    device.UserName = "anna";
    device.Pasword = "secret";
    devices.AddDevice(device);
    settings.SetLastScannerAddress("front DESK");
    Open();
    auto* kind = Find<QComboBox>(*dialog, "Scan Using");
    EXPECT_EQ(kind->currentText(), "Xerox FTP Scanning");
    struct Case {
        const char* kind;
        const char* name;
        int port;
        bool portEnabled, force, pick;
    };
    for (const Case& c : {Case{"ROWE Scanner", "front DESK", 8889, true, true, true},
                          {"eCopy Scanner", "front DESK", 8040, false, true, false},
                          {"Twain Scanner", "Twain", 8040, false, false, false},
                          {"Oce TDS Scanner", "front DESK", 8040, false, false, true},
                          {"Xerox FTP Scanning", "front DESK", 8040, false, true, true}}) {
        SCOPED_TRACE(c.kind);
        kind->setCurrentText(c.kind);
        auto* port = Find<QSpinBox>(*dialog, "Port");
        EXPECT_EQ(Shown("Scanner Name/IP"), c.name);
        EXPECT_EQ(port->value(), c.port);
        EXPECT_EQ(port->isEnabled(), c.portEnabled);
        EXPECT_EQ(Find<QAbstractButton>(*dialog, "Force Scan Session")->isEnabled(), c.force);
        EXPECT_EQ(Find<QAbstractButton>(*dialog, "Select a device")->isEnabled(), c.pick);
    }
    Press(Qt::Key_Return);
    EXPECT_EQ(dialog->Request().userName, "anna");
    EXPECT_EQ(dialog->Request().password, "secret");
}

TEST_F(ScanSettings, TheCommandLineGoesBeforeWhatWasKept) {
    QTemporaryDir other;
    for (const ScanPreset& preset : {ScanPreset{"ROWE", "", "10.0.0.1", "PDF", other.path().toStdString()},
                                     ScanPreset{"1", "rowe", "10.0.0.1", "pdf", other.path().toStdString()}}) {
        services.scanPreset = preset;
        Open();
        EXPECT_EQ(Find<QComboBox>(*dialog, "Scan Using")->currentText(), "ROWE Scanner");
        EXPECT_EQ(Find<QComboBox>(*dialog, "Extension")->currentText(), "PDF");
        EXPECT_EQ(Shown("Scanner Name/IP"), "10.0.0.1");
        EXPECT_EQ(Shown("Location"), other.path().toStdString() + "/00000000");
    }
}

TEST_F(ScanSettings, WhatCannotBeUsedKeepsTheWindowOpen) {
    std::ofstream(Folder() + "/file") << "x";
    for (const auto& [field, text, told] : {std::tuple{"Location", Folder() + "/file/sub", "Invalid Scan directory"},
                                            {"Location", std::string(), "Invalid Scan directory"},
                                            {"File Prefix", std::string(" "), "Invalid File PreFix"},
                                            {"Scanner Name/IP", std::string(), "Invalid scanner name"}}) {
        SCOPED_TRACE(told);
        Open();
        Find<QLineEdit>(*dialog, field)->setText(QString::fromStdString(text));
        Press(Qt::Key_Return);
        EXPECT_TRUE(dialog->isVisible());
        ASSERT_FALSE(asked.asked.empty());
        EXPECT_EQ(asked.asked.back().rfind(told, 0), 0u);
    }
}
